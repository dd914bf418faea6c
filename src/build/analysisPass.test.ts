import { chmodSync, existsSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { wavFile } from "../../test/audioFiles.ts";
import { assignStem } from "../../test/stemAssignments.ts";
import { projectOf } from "../../test/stemRows.ts";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { createSongModel, createStemMeasurement, type StemAssignment } from "../core/project/songModel.ts";
import { runBuildAnalysis } from "./analysisPass.ts";
import { placeStemAssets } from "./project/stemAssetManager.ts";
import { createTelemetrySession } from "./telemetry.ts";

const root = temporaryFolder(afterAll);
const interpreter = join(root, "interpreter");
const log = `${interpreter}.log`;

/** Stands in for Python and the engine: it hears 98 BPM in a song's first file, and dies of the song "Broken". */
const INTERPRETER = `#!/bin/sh
echo "$3" >> "$0.log"
case "$3" in *Broken*) exit 1;; esac
printf '{"ok":true,"results":{"%s":{"ok":true,"tempoBpm":98,"tempoConfidence":0.9}}}' "$3"
`;

beforeAll(() => {
	writeFileSync(interpreter, INTERPRETER);
	chmodSync(interpreter, 0o755);
	vi.stubEnv("GIGLOOM_PYTHON", interpreter);
});
afterAll(() => vi.unstubAllEnvs());

function stem(id: string, values: Partial<StemAssignment> = {}): StemAssignment {
	const filePath = join(root, `${id}.wav`);
	writeFileSync(filePath, wavFile({ data: new Uint8Array(96_000 * 30) }));
	return assignStem(filePath, { id, ...values });
}

test("the show is planned from its copied stems; the engine hears what nobody has analysed, and its failure costs one song its results", () => {
	const songs = [
		createSongModel({
			id: "home",
			name: "Home",
			stemAssignments: [
				stem("Kick"),
				stem("Gone", { filePath: join(root, "missing.wav") }),
				stem("Muted", { assignedStemSlot: "Ignore" }),
			],
		}),
		createSongModel({ id: "broken", name: "Broken", stemAssignments: [stem("Snare")] }),
		createSongModel({ id: "away", name: "Away", stemAssignments: [stem("Tom")] }),
		{
			...createSongModel({
				id: "analysed",
				name: "Analysed",
				bpm: 140,
				stemAssignments: [stem("Hat", { measured: createStemMeasurement({ tempoBpm: 70 }) })],
			}),
			analysisSource: "audio" as const,
		},
	];
	const project = projectOf(songs);
	const telemetry = createTelemetrySession(project, { id: "build" });
	const shares: number[] = [];
	const analysis = runBuildAnalysis({
		projectPath: join(root, "Tour"),
		project,
		placement: placeStemAssets(join(root, "Tour"), songs),
		telemetry,
		useAudioEngine: true,
		onProgress: (share) => shares.push(share),
	});

	const stems = "Samples/Imported/Stems";
	expect(analysis.stemDeepAnalysis.stems).toMatchObject([
		{ stemId: "Kick", relativePath: `${stems}/01_Home/kick.wav`, bpmHint: 98, durationSeconds: 30 },
		{ stemId: "Snare", filePath: join(root, "Tour", stems, "02_Broken/snare.wav"), bpmHint: null },
		{ stemId: "Tom", relativePath: `${stems}/03_Away/tom.wav`, bpmHint: 98 },
		{ stemId: "Hat", durationSeconds: 30, audioAnalysis: { tempoBpm: 70 } },
	]);
	expect(analysis.timelinePlan.songs.map(({ bpm }) => bpm)).toEqual([98, 120, 98, 140]);
	expect(analysis.laneAssignmentPlan.laneAssignments.map(({ stemId }) => stemId)).toEqual([
		"Kick",
		"Snare",
		"Tom",
		"Hat",
	]);
	expect(telemetry.events.map(({ type, data }) => [type, data.songId])).toEqual([
		["stem_paths_patched_to_copies", undefined],
		["audio_engine_ran_in_build", "home"],
		["audio_engine_skipped_in_build", "broken"],
		["audio_engine_ran_in_build", "away"],
	]);
	expect(shares.at(-1)).toBe(1);
});

test("a song is heard again only when its stems or roles have changed, also in a project that has moved", () => {
	const song = createSongModel({ id: "home", name: "Home", stemAssignments: [stem("Pad")] });
	const [pad] = song.stemAssignments;
	let projectPath = join(root, "First");
	/** Gives how often the engine was started, and the tempo of the song. */
	const plan = () => {
		rmSync(log, { force: true });
		const { timelinePlan } = runBuildAnalysis({
			projectPath,
			project: projectOf([song]),
			placement: placeStemAssets(projectPath, [song]),
			telemetry: createTelemetrySession(projectOf([song]), { id: "build" }),
			useAudioEngine: true,
			onProgress: () => {},
		});
		const starts = existsSync(log) ? readFileSync(log, "utf8").trim().split("\n").length : 0;
		return [starts, timelinePlan.songs[0]?.bpm];
	};
	expect([plan(), plan()]).toEqual([
		[1, 98],
		[0, 98],
	]);
	renameSync(projectPath, join(root, "Second"));
	projectPath = join(root, "Second");
	expect(plan()).toEqual([0, 98]);
	if (pad) pad.assignedStemSlot = "Bass";
	expect(plan()).toEqual([1, 98]);
	writeFileSync(pad?.filePath ?? "", wavFile({ data: new Uint8Array(96_000 * 20) }));
	expect(plan()).toEqual([1, 98]);
});
