import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { planShow } from "../../../test/plannedShow.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { projectOf } from "../../../test/stemRows.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { tell } from "../../core/messages.ts";
import { createSongModel } from "../../core/project/songModel.ts";
import { packAlsXml, readAlsXml } from "../../live-set/setFile.ts";
import { countTag, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName } from "../../live-set/tracks.ts";
import { sha256 } from "../../services/digest.ts";
import { readJsonFromGigLoom } from "../../services/projectFiles.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import type { ExportProgressEvent } from "../exportProgress.ts";
import type { GoldFullBuildRequest } from "./buildStage.ts";
import { runSimpleGoldBuild } from "./simpleGoldBuildPipeline.ts";

const PROJECT = projectOf([createSongModel({ stemAssignments: [assignStem("/Drums.wav")] })]);
const LAST_SET = "the last set, mixed in Live";
const defaultAlsPath = getBundledDefaultTemplateAssetPath();
let projectPath: string;
let projectAlsPath: string;
let events: ExportProgressEvent[];

beforeEach(() => {
	projectPath = temporaryFolder(onTestFinished);
	projectAlsPath = join(projectPath, "Tour.als");
	events = [];
	writeFileSync(projectAlsPath, LAST_SET);
});

/** Two short songs; the second one's drums are quieter. */
function build(changes: Partial<GoldFullBuildRequest> = {}, lengths = [6, 8]) {
	const songs = lengths.map((durationSeconds, index) => {
		const relativePath = `Samples/Imported/Stems/${index + 1}/Drums.wav`;
		const filePath = join(projectPath, relativePath);
		mkdirSync(dirname(filePath), { recursive: true });
		writeFileSync(filePath, "");
		const drums = {
			role: "drums",
			volumeDb: -6 * index,
			volumeDbSource: "manual",
			filePath,
			relativePath,
		} as const;
		return {
			name: `Song ${index + 1}`,
			bpm: 120 + index,
			durationSeconds,
			stems: durationSeconds > 0 ? [drums] : [],
		};
	});
	const workingAlsPath = join(projectPath, ".export.als");
	writeFileSync(workingAlsPath, readFileSync(defaultAlsPath));
	return runSimpleGoldBuild({
		projectPath,
		projectAlsPath,
		workingAlsPath,
		referenceAlsPath: null,
		defaultAlsPath,
		project: PROJECT,
		show: planShow(songs, { timelineGapBars: 16 }),
		loudnessGainsBySongId: null,
		ltcFps: null,
		withMidiDevices: false,
		onProgress: (event) => events.push(event),
		progressBasePercent: 12,
		progressOrchestratorSpan: 84,
		...changes,
	});
}

function clipsOn(trackName: string): string[] {
	const track = findTrackByName(collectTopLevelTracks(readAlsXml(projectAlsPath)), trackName, "AudioTrack");
	return Array.from(findTagBlocks(track?.xml ?? "", "AudioClip"), ({ content }) => {
		return `${readAttrValue(content, "CurrentStart")} ${readAttrValue(content, "RelativePath")}`;
	});
}

/** The reference set with a text of one of its tracks replaced. */
function changeReference(trackName: string, text: string, replacement: string): string {
	const xml = readAlsXml(defaultAlsPath);
	const tracks = collectTopLevelTracks(xml);
	const track = findTrackByName(tracks, trackName, "AudioTrack") ?? findTrackByName(tracks, trackName);
	if (!track?.xml.includes(text)) throw new Error(`"${trackName}" has no ${text}.`);
	const path = join(projectPath, "reference.als");
	const changed = track.xml.replaceAll(text, replacement);
	writeFileSync(path, packAlsXml(xml.slice(0, track.start) + changed + xml.slice(track.end)));
	return path;
}

test("the finished set takes the place of the last one, which stays in the backups", () => {
	const { failure, alsWriteReport } = build();
	expect({ failure, ...alsWriteReport }).toMatchObject({
		failure: null,
		status: "generated_needs_manual_verify",
		failureCode: "failed_final_not_verified",
		warnings: [],
		blockers: [],
	});
	expect(clipsOn("Drums 1")).toEqual([
		"4 Samples/Imported/Stems/1/Drums.wav",
		"80 Samples/Imported/Stems/2/Drums.wav",
	]);
	expect(clipsOn("8 LTC TIMECODE")).toHaveLength(2);

	const [backup = ""] = readdirSync(join(projectPath, "Backups"));
	expect(readFileSync(join(projectPath, "Backups", backup), "utf8")).toBe(LAST_SET);
	expect(existsSync(join(projectPath, ".export.als"))).toBe(false);
	expect(readJsonFromGigLoom(projectPath, "acceptance-matrix.json")).toMatchObject({
		finalAlsPath: projectAlsPath,
		finalAlsSha256: sha256(readFileSync(projectAlsPath)),
		summary: { fail: 0 },
	});
});

test("a timecode at another rate than in the last set is told, also after exports that made none", () => {
	const warningsAt = (ltcFps: number) => build({ ltcFps }).warnings;
	const warning = tell("timecode_rate_changed", { fps: 25, lastFps: 30 });
	expect([30, 30].map(warningsAt)).toEqual([[], []]);
	const backups = join(projectPath, "Backups");
	rmSync(backups, { recursive: true });
	writeFileSync(backups, "");
	expect(() => warningsAt(25)).toThrow("EEXIST");
	rmSync(backups);
	const generated = join(projectPath, "Samples", "Generated");
	rmSync(generated, { recursive: true });
	writeFileSync(generated, "");
	expect(warningsAt(25)).toMatchObject([{ code: "timecode_failed" }]);
	rmSync(generated);
	expect([25, 25].map(warningsAt)).toEqual([[warning], []]);
});

test("songs that are no longer equally loud, as another computer makes them, are told once", () => {
	const warningsWith = (loudnessGainsBySongId: Record<string, number> | null) =>
		build({ loudnessGainsBySongId }).warnings;
	expect([{}, null, null].map(warningsWith)).toEqual([[], [tell("loudness_no_longer_matched")], []]);
});

test("the progress bar moves on with every stage, and within a long one", () => {
	build({
		onProgress: (event) => {
			events.push(event);
			throw new Error("The window is gone.");
		},
	});
	const percents = events.map(({ percent }) => percent);
	expect(percents).toEqual(percents.toSorted((a, b) => a - b));
	expect(events.filter(({ stage }) => stage === "ltc_timecode")).toEqual([
		{ stage: "ltc_timecode", percent: 57, nextPercent: 74 },
		{ stage: "ltc_timecode", percent: 65, nextPercent: 74 },
	]);
	expect(events.at(0)).toEqual({ stage: "analysis", percent: 12, nextPercent: 21 });
	expect(events.slice(-2)).toEqual([
		{ stage: "automation", percent: 88, nextPercent: 96 },
		{ stage: "cue_click", percent: 96, nextPercent: 99 },
	]);
});

test.each([
	{
		cause: "a song has no length",
		make: () => build({}, [6, 0]),
		failureCode: "failed_low_confidence_timeline",
		blocker: {
			code: "set_length_unknown",
			values: { failure: "failed_low_confidence_timeline", songs: '"Song 2"' },
		},
	},
	{
		cause: "the reference set is damaged",
		make: () => {
			const referenceAlsPath = join(projectPath, "reference.als");
			writeFileSync(referenceAlsPath, Uint8Array.of(0x1f, 0x8b, 8));
			return build({ referenceAlsPath });
		},
		failureCode: "failed_reference_analysis",
		blocker: { code: "set_reference_missing" },
	},
	{
		cause: "no stem finds a track",
		make: () => build({ referenceAlsPath: changeReference("Drums 1", "Drums 1", "Trommeln") }),
		failureCode: "failed_mvp_audio_clip_write_count",
		blocker: { code: "set_without_stems" },
	},
	{
		cause: "a set that the user has checked lacks a track",
		make: () => {
			const manualVerify = { verifiedByAbleton: true, verifiedStage: "final" };
			const project = { ...PROJECT, buildSettings: { manualVerify } };
			return build({ project, referenceAlsPath: changeReference("BV 1", "BV 1", "Chor") });
		},
		failureCode: "failed_forbidden_state",
		blocker: { code: "set_failed" },
	},
	{
		cause: "another export takes the stems away",
		make: () => {
			const onProgress = ({ stage }: ExportProgressEvent) => {
				if (stage === "cue_click") rmSync(join(projectPath, "Samples"), { recursive: true, force: true });
			};
			return build({ onProgress });
		},
		failureCode: "failed_stems_vanished",
		blocker: { code: "set_stems_vanished" },
	},
])("when $cause, the build says so and the last set stays", ({ make, failureCode, blocker }) => {
	const { failure, alsWriteReport } = make();
	expect(failure?.failureCode).toBe(failureCode);
	expect(alsWriteReport).toMatchObject({ status: "failed", failureCode });
	expect(alsWriteReport.blockers).toMatchObject([blocker]);
	expect(readFileSync(projectAlsPath, "utf8")).toBe(LAST_SET);
	expect(readdirSync(projectPath)).not.toContain(".export.als");
});

test.each(["analysis", "midi_clips"])(
	"a project that is renamed in the stage %s gets no second folder, with a set without stems",
	(renamedIn) => {
		projectPath = join(projectPath, "Tour");
		const onProgress = ({ stage }: ExportProgressEvent) => {
			if (stage === renamedIn) renameSync(projectPath, `${projectPath} 2027`);
		};
		expect(() => build({ onProgress })).toThrow("ENOENT");
		expect(existsSync(projectPath)).toBe(false);
	},
);

test.each([
	["8 LTC TIMECODE", "8 LTC TIMECODE", tell("timecode_without_track")],
	["Drums 1", "Volume>", tell("faders_missing", { lane: "Drums 1" })],
	["SECTIONS +CC", "SECTIONS +CC", tell("track_missing", { track: "SECTIONS +CC" })],
	["Guide +GUIDE", "Guide +GUIDE", tell("track_missing", { track: "Guide +GUIDE" })],
])("a set whose track %s cannot be filled is finished with a warning", (track, text, warning) => {
	const { failure, alsWriteReport } = build({
		referenceAlsPath: changeReference(track, text, text.replace(/[\w ]+/, "Unknown")),
	});
	expect(failure).toBeNull();
	expect(alsWriteReport.warnings).toEqual([warning]);
});

test("a set that is made from an exported one has its click and cues", () => {
	build();
	const rackCount = () => countTag(readAlsXml(projectAlsPath), "DrumGroupDevice");
	expect(rackCount()).toBe(2);
	const referenceAlsPath = join(projectPath, "reference.als");
	renameSync(projectAlsPath, referenceAlsPath);
	expect(build({ referenceAlsPath }).warnings).toEqual([]);
	expect(rackCount()).toBe(2);
});

test("a project can do without timecode", () => {
	const routing = createDefaultTemplateRoutingConfig();
	const templateRoutingConfig = { ...routing, ltcConfig: { ...routing.ltcConfig, enabled: false } };
	const { failure, warnings } = build({ project: { ...PROJECT, templateRoutingConfig } });
	expect({ failure, warnings }).toEqual({ failure: null, warnings: [] });
	expect(clipsOn("8 LTC TIMECODE")).toEqual([]);
	expect(events.map(({ stage }) => stage)).not.toContain("ltc_timecode");
});
