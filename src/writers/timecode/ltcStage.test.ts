import { copyFileSync, existsSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { audioClip, withAudioClips } from "../../../test/audioClips.ts";
import { compileLtcReader } from "../../../test/ltcReader.ts";
import { placeSongs } from "../../../test/setlists.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { findMaxIdInUse, readNextPointeeId } from "../../live-set/ids.ts";
import { createOpenSets } from "../../live-set/openSets.ts";
import { findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { findTrackByName } from "../../live-set/tracks.ts";
import type { SongToPlace } from "../../planning/setlistTimeline.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { writeLtcToProjectAls } from "./ltcStage.ts";

let projectPath: string;
let projectAlsPath: string;
beforeEach(() => {
	projectPath = temporaryFolder(onTestFinished);
	projectAlsPath = join(projectPath, "Show.als");
	beginSet();
});

function beginSet(): void {
	copyFileSync(getBundledDefaultTemplateAssetPath(), projectAlsPath);
}

const sets = createOpenSets();

function writeTimecode(songs: Partial<SongToPlace>[], fps = 30) {
	const { songs: placed, totalLengthBeats } = placeSongs(songs);
	const options = { sets, projectPath, projectAlsPath, songs: placed, fps, totalLengthBeats, bpm: 120 };
	return { result: writeLtcToProjectAls(options), songs: placed };
}

function timecodeClips() {
	const track = findTrackByName(sets.read(projectAlsPath).tracks, "8 LTC TIMECODE", "AudioTrack");
	return Array.from(findTagBlocks(track?.xml ?? "", "AudioClip"), ({ content }) => ({
		name: readAttrValue(content, "Name"),
		startBeat: Number(readAttrValue(content, "CurrentStart")),
		endBeat: Number(readAttrValue(content, "CurrentEnd")),
		file: join(projectPath, readAttrValue(content, "RelativePath") ?? ""),
	}));
}

test.each([24, 25, 30])("a desk at %d frames per second reads each song's hour on its first beat", (fps) => {
	const readLtc = compileLtcReader(projectPath);
	const { result, songs } = writeTimecode(
		[
			{ title: "Größe & Mut", durationSeconds: 20 },
			{ bpm: 93.5, countInBars: 2, meter: "6/8", durationSeconds: 20 },
			{ bpm: 93.5, countInBars: 0, gapBarsBefore: -1, durationSeconds: 20 },
		],
		fps,
	);
	expect(result).toMatchObject({ ok: true, mode: "per_song", clipCount: 3, fps });
	const clips = timecodeClips();
	expect(clips.map(({ name }) => name)).toEqual([
		"LTC 01h — Größe &amp; Mut",
		"LTC 02h — Title 2",
		"LTC 03h — Title 3",
	]);
	for (const [index, { startBeat, file }] of clips.entries()) {
		const { contentStartBeat = 0, bpm = 0 } = songs[index] ?? {};
		const firstSample = ((contentStartBeat - startBeat) * 60 * 48000) / bpm;
		const frame = readLtc(file, fps).find(({ sample }) => Math.abs(sample - firstSample) < 50);
		expect(frame?.timecode).toBe(`0${index + 1}:00:00:00`);
	}
	const { xml } = sets.read(projectAlsPath);
	expect(readNextPointeeId(xml)).toBeGreaterThan(findMaxIdInUse(xml));
	const songMap = readFileSync(join(projectPath, "GigLoom/.build/plans/ltc-song-map.csv"), "utf8");
	expect(songMap).toContain(`fps=${fps}, mode=per_song)\r\n`);
});

test("a song that brings its own timecode keeps it", () => {
	const { xml } = sets.read(projectAlsPath);
	const stem = audioClip({ name: "Own LTC", startBeat: 476 });
	sets.write(projectAlsPath, withAudioClips(xml, "LTC TIMECODE DROP IN", [stem]));
	expect(writeTimecode([{}, {}, {}]).result).toMatchObject({ ok: true, clipCount: 2, songCount: 3 });
	expect(timecodeClips()).toMatchObject([
		{ startBeat: 4, endBeat: 408 },
		{ name: "LTC 03h — Title 3", startBeat: 940 },
	]);
});

test("the set of an earlier export keeps its timecode", () => {
	const show = [{}, { durationSeconds: 20 }];
	const exportFiles = (songs: typeof show, fps: number) => {
		beginSet();
		writeTimecode(songs, fps);
		return timecodeClips().map(({ file }) => basename(file));
	};
	expect(exportFiles(show, 30)).toEqual(["ltc_01_01h.wav", "ltc_02_02h.wav"]);
	expect(exportFiles([{}, {}], 30)).toEqual(["ltc_01_01h.wav", "ltc_02_02h__1.wav"]);
	expect(exportFiles(show, 25)).toEqual(["ltc_01_01h__1.wav", "ltc_02_02h__2.wav"]);
	expect(exportFiles(show, 30)).toEqual(["ltc_01_01h.wav", "ltc_02_02h.wav"]);
});

test("a set without songs gets one timecode from end to end", () => {
	expect(writeTimecode([]).result).toMatchObject({ ok: true, mode: "continuous", durationSeconds: 2 });
	expect(timecodeClips()).toMatchObject([{ name: "LTC Timecode", startBeat: 0, endBeat: 4 }]);
});

test("more songs than the day has slots leave the project as it is", () => {
	const before = readFileSync(projectAlsPath);
	const { result } = writeTimecode(Array.from({ length: 93 }, () => ({})));
	expect(result).toMatchObject({ ok: false, reason: "ltc_too_many_songs", songCount: 93 });
	expect(readFileSync(projectAlsPath).equals(before)).toBe(true);
	expect(existsSync(join(projectPath, "Samples"))).toBe(false);
});
