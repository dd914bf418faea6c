import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { runCuePointsExportFlow } from "../src/exports/cuePoints/cuePointsFlow.ts";
import {
	prepareCuePointsExportPayload,
	prepareLightshowExportPayload,
} from "../src/exports/exportPayloads.ts";
import { exportLightshowBundleCached } from "../src/exports/lightshow/lightshowBundle.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { decodeXml, findTagBlock, findTagBlocks, readAttrValue } from "../src/live-set/tagBlocks.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import { buildDeskProject } from "../src/planning/setlist/deskProject.ts";
import { createSetlistSong, type SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { setApplicationFolders } from "../src/services/applicationPaths.ts";
import { parseSmpteHmsToFrames, partsToHmsString, splitFrames } from "../src/writers/timecode/slotPlanner.ts";
import { exportShow } from "../tools/show/show.ts";
import { compileLtcReader } from "./ltcReader.ts";
import { sine, Tape } from "./makeAudio.ts";
import { readAutomation } from "./setAutomation.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const FPS = 25;
const RATE = 48000;
const folder = temporaryFolder(afterAll);
beforeAll(() => setApplicationFolders({ userData: join(folder, "user data"), documents: folder }));

interface Recording extends Partial<SetlistSong> {
	/** On which the sections begin. */
	bars: number[];
	/** With a tick in one of the stems. */
	tickedBars?: number[];
	bpm: number;
}

function record(name: string, { bars, tickedBars = bars, bpm, timeSignature, ...options }: Recording) {
	const [beats = 4, value = 4] = (timeSignature ?? "4/4").split("/").map(Number);
	const barSeconds = (((beats * 4) / value) * 60) / bpm;
	const durationSeconds = barSeconds * ((bars.at(-1) ?? 0) + 3);
	const sections = bars.map((bar, index) => ({
		name: `Part ${index + 1}`,
		// Beside the bar, as sections are heard.
		startSeconds: bar && bar * barSeconds + 0.1,
		endSeconds: (bars[index + 1] ?? bar + 3) * barSeconds,
		confidence: 0.7,
	}));
	const ticks = new Tape(durationSeconds, 44100);
	for (const bar of tickedBars) ticks.add(() => 0.8, bar * barSeconds, 0.001);
	const bass = new Tape(durationSeconds, RATE).add(sine(80, 0.05), barSeconds);
	const stems = Object.entries({ Ticks: ticks, Bass: bass }).map(([role, tape]) => {
		const path = join(folder, "Stems", name, `${role}.wav`);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, tape.toWav());
		return { id: path, fileName: `${role}.wav`, path, role: role === "Bass" ? role : "Synth" };
	});
	const song = { name, bpm, bpmSource: "user" as const, timeSignature, timeSignatureSource: "user" as const };
	return createSetlistSong({
		...song,
		durationSeconds,
		sections,
		stems,
		analysisSource: "audio",
		...options,
	});
}

/** The timecode that a desk hears where each section's clip begins. */
function readSet(alsPath: string): string[] {
	const xml = readAlsXml(alsPath);
	const tracks = collectTopLevelTracks(xml);
	const main = findTagBlock(xml, "MainTrack")?.content ?? "";
	const tempos = (readAutomation(main, "Tempo") ?? []).map((event) => event.split(":").map(Number));
	const secondsAt = (beat: number) =>
		tempos.reduce((seconds, [start = 0, bpm = 120], index) => {
			const end = Math.min(beat, tempos[index + 1]?.[0] ?? beat);
			return seconds + (Math.max(0, end - Math.max(0, start)) * 60) / bpm;
		}, 0);
	const clipsOf = (track: string, type: "Audio" | "Midi") =>
		Array.from(
			findTagBlocks(findTrackByName(tracks, track, `${type}Track`)?.xml ?? "", `${type}Clip`),
			({ content }) => ({
				name: decodeXml(readAttrValue(content, "Name") ?? ""),
				start: Number(readAttrValue(content, "CurrentStart")),
				end: Number(readAttrValue(content, "CurrentEnd")),
				file: join(dirname(alsPath), readAttrValue(content, "RelativePath") ?? ""),
			}),
		);
	const readLtc = compileLtcReader(folder);
	const timecodes = clipsOf("8 LTC TIMECODE", "Audio").map((clip) => ({
		...clip,
		frames: readLtc(clip.file, FPS),
	}));
	return clipsOf("SECTIONS +CC", "Midi").map(({ name, start }) => {
		const heard = timecodes.find((clip) => clip.start <= start && start < clip.end);
		const sample = (secondsAt(start) - secondsAt(heard?.start ?? 0)) * RATE;
		const frame = heard?.frames.find((frame) => Math.abs(frame.sample - sample) <= RATE / FPS / 2);
		return `${frame?.timecode} ${name}`;
	});
}

/** The slot's start plus the place of each tick in the song's mix. */
function readMix(path: string, slotStart: string): string[] {
	const samples = readFileSync(path).subarray(44);
	const slotFrames = parseSmpteHmsToFrames(slotStart, FPS) ?? 0;
	const ticks: number[] = [];
	for (let sample = 0; sample * 6 < samples.length; sample += 1) {
		const isLoud = Math.abs(samples.readIntLE(sample * 6, 3)) > 2 ** 22;
		if (isLoud && sample > (ticks.at(-1) ?? -RATE) + RATE / 10) ticks.push(sample);
	}
	return ticks.map((sample) => {
		return partsToHmsString(splitFrames(slotFrames + Math.round((sample / RATE) * FPS), FPS));
	});
}

test("a cue is on one frame in the set, on its sheet and in the mix", async () => {
	const songs = [
		record("Opener", { bars: [0, 4, 9], bpm: 120 }),
		createSetlistSong({ name: "Speech", durationSeconds: 10, bpm: 120 }),
		record("Waltz", { bars: [0, 3, 8], tickedBars: [3, 8], bpm: 97, timeSignature: "3/4" }),
		record("Closer", { bars: [0, 5], bpm: 131, timeSignature: "6/8", placementGapBars: -3 }),
	];
	const show = { parentFolder: folder, name: "Tour", songs, useAudioEngine: false, ltcFps: FPS };
	const alsPath = exportShow(show).targetAlsPath ?? expect.fail("no set");
	const request = { project: buildDeskProject(songs), outputDir: join(folder, "Desk"), options: {} };
	const [cues, lights] = [
		prepareCuePointsExportPayload(request, FPS),
		prepareLightshowExportPayload(request, FPS, null),
	];
	if (!cues.ok || !lights.ok) return expect.fail("refused");
	const { project, outputDir } = request;
	const { cuepoints } = await runCuePointsExportFlow(project, outputDir, cues.payload.options, () => {});
	const lightshow = await exportLightshowBundleCached(project, outputDir, lights.payload.options, () => {});

	const sheets = cuepoints?.songs.map(({ cueFile }) => readFileSync(join(outputDir, cueFile ?? ""), "utf8"));
	const rows = sheets?.flatMap((sheet) => sheet.trimEnd().split("\r\n").slice(1));
	expect(rows).toEqual([
		"01:00:00:00,Part 1,Lighting,1,+",
		"01:00:08:00,Part 2,Lighting,2,+",
		"01:00:18:00,Part 3,Lighting,3,+",
		"03:00:00:00,Part 1,Lighting,1,+",
		"03:00:05:14,Part 2,Lighting,2,+",
		"03:00:14:21,Part 3,Lighting,3,+",
		"04:00:00:00,Part 1,Lighting,1,+",
		"04:00:06:22,Part 2,Lighting,2,+",
	]);
	// The third part of the waltz lies under the next song, whose timecode plays there.
	expect(readSet(alsPath)).toEqual([
		"01:00:00:00 Part 1",
		"01:00:08:00 Part 2",
		"01:00:18:00 Part 3",
		"02:00:00:00 SONG",
		"03:00:00:00 Part 1",
		"03:00:05:14 Part 2",
		"04:00:00:00 Part 1",
		"04:00:06:22 Part 2",
	]);
	const ticks = [
		...["01:00:00:00", "01:00:08:00", "01:00:18:00"],
		...["03:00:05:14", "03:00:14:21"],
		...["04:00:00:00", "04:00:06:22"],
	];
	const mixes = lightshow.songResults.filter(({ ok }) => ok);
	expect(
		mixes.flatMap(({ filename, tcStart }) =>
			readMix(join(outputDir, "Lightshow/Songs", filename), tcStart.hms),
		),
	).toEqual(ticks);
	expect(
		cuepoints?.songs.flatMap(({ songWav, tcStart }) =>
			songWav ? readMix(join(outputDir, songWav), tcStart.hms) : [],
		),
	).toEqual(ticks);
});
