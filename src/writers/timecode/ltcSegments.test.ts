import { expect, test } from "vitest";
import { placeSongs } from "../../../test/setlists.ts";
import type { SongToPlace } from "../../planning/setlistTimeline.ts";
import { buildLtcMapCsv, planLtcSegments } from "./ltcSegments.ts";

function plan(songs: Partial<SongToPlace>[], ownTimecode: { startBeat: number; endBeat: number }[] = []) {
	return planLtcSegments(placeSongs(songs).songs, { fps: 30, ownTimecode }).segments;
}

test("the first beat of the audio reads the slot start, and the timecode runs up to it", () => {
	const segments = plan([{}, { countInBars: 0 }, { countInBars: 2 }]);
	expect(segments).toMatchObject([
		{ startBeat: 4, endBeat: 408, startTC: "00:59:58:00", downbeatTC: "01:00:00:00", endTC: "01:03:20:00" },
		{ startBeat: 468, durationSeconds: 202, startTC: "01:59:58:00", downbeatTC: "02:00:00:00" },
		{ startBeat: 936, startTC: "02:59:56:00", downbeatTC: "03:00:00:00" },
	]);
	expect(segments[0]?.startTimecode).toEqual({ hours: 0, minutes: 59, seconds: 58, frames: 0 });
});

test("the time before a song counts in the tempo of the song before", () => {
	const [, second] = plan([{ bpm: 60 }, { countInBars: 0 }]);
	// The second song's marker is at beat 272: two seconds are two beats here.
	expect(second).toMatchObject({ startBeat: 270, startTC: "01:59:58:00", downbeatTC: "02:00:00:00" });
});

test("a lead that is no whole number of frames begins with the next one", () => {
	const [song] = plan([{ bpm: 93.5, countInBars: 2 }]);
	// Eight beats are 154.01 frames.
	expect(song).toMatchObject({ startBeat: 4.001, startTC: "00:59:54:26", downbeatTC: "01:00:00:00" });
});

test("a song that the one before delays starts at the timecode reached by then", () => {
	const segments = plan([{}, { countInBars: 0, gapBarsBefore: 0 }, { countInBars: 0, gapBarsBefore: -2 }]);
	expect(segments).toMatchObject([
		{ endBeat: 408 },
		{ startBeat: 408, endBeat: 808, startTC: "02:00:00:00" },
		{ startBeat: 808, startTC: "03:00:04:00", downbeatTC: "03:00:00:00", endTC: "03:03:20:00" },
	]);
});

test("a song with its own timecode gets none, and nothing runs into it", () => {
	const songs = [{}, { gapBarsBefore: -2 }, { gapBarsBefore: 0, countInBars: 0 }];
	expect(plan(songs, [{ startBeat: 404, endBeat: 806 }])).toMatchObject([
		{ index: 0, endBeat: 404 },
		{ index: 2, startBeat: 806, startTC: "03:00:01:00" },
	]);
});

test("the list for the lighting operator", () => {
	const segments = plan([{ title: 'The "Opener", live' }, { bpm: 93.5, durationSeconds: 60 }]);
	expect(buildLtcMapCsv(segments, 30).split("\r\n")).toEqual([
		"# GIG LOOM - LTC Song Map (fps=30, mode=per_song)",
		"#,Title,StartTC,DownbeatTC,EndTC,BPM,LengthSeconds",
		'1,"The ""Opener"", live",00:59:58:00,01:00:00:00,01:03:20:00,120,202.00',
		'2,"Title 2",01:59:57:13,02:00:00:00,02:01:01:18,93.5,64.17',
		"",
	]);
});
