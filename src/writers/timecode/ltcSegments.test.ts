import { expect, test } from "vitest";
import { placeSongs } from "../../../test/setlists.ts";
import { tell } from "../../core/messages.ts";
import type { SongToPlace } from "../../planning/setlistTimeline.ts";
import type { BeatRange } from "../../planning/songHandover.ts";
import { buildLtcMapCsv, planLtcSegments } from "./ltcSegments.ts";

function planAll(songs: Partial<SongToPlace>[], ownTimecode: BeatRange[] = []) {
	return planLtcSegments(placeSongs(songs).songs, { fps: 30, ownTimecode });
}

const plan = (songs: Partial<SongToPlace>[]) => planAll(songs).segments;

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

test("a song's timecode waits for the song before, but begins half a second before its own audio", () => {
	const { segments } = planAll([
		{},
		{ countInBars: 0, gapBarsBefore: 0 },
		{ countInBars: 2, gapBarsBefore: -4 },
		{ countInBars: 2, gapBarsBefore: -1 },
	]);
	expect(segments).toMatchObject([
		{ startBeat: 4, endBeat: 407, endTC: "01:03:19:15" },
		{ startBeat: 407, endBeat: 799, startTC: "01:59:59:15", downbeatTC: "02:00:00:00" },
		{ startBeat: 799, endBeat: 1200, startTC: "02:59:59:15", downbeatTC: "03:00:00:00" },
		// The song before ends in the middle of the count-in.
		{ startBeat: 1200, startTC: "03:59:58:00", downbeatTC: "04:00:00:00", endTC: "04:03:20:00" },
	]);
});

test("a song that the next one leaves no room goes without, and costs the song before nothing", () => {
	const short = { countInBars: 0, gapBarsBefore: -2, durationSeconds: 0.5, meter: "2/4", bpm: 180 };
	const { segments, others, warnings } = planAll([{}, short, { countInBars: 0, gapBarsBefore: -16 }]);
	expect(segments).toMatchObject([
		{ index: 0, endBeat: 400.5 },
		{ index: 2, startBeat: 400.5 },
	]);
	expect(others).toMatchObject([{ index: 1, hasOwnTimecode: false }]);
	expect(warnings).toEqual([tell("timecode_without_room", { song: "Title 2" })]);
});

test("the timecode of a long song ends with its slot", () => {
	const songs = Array.from({ length: 24 }, (_, index) => ({ durationSeconds: index === 0 ? 2000 : 100 }));
	const { segments, warnings } = planAll(songs);
	expect(segments.slice(0, 2)).toMatchObject([
		{ startBeat: 4, endBeat: 8 + 3600, endTC: "01:30:00:00" },
		{ downbeatTC: "01:30:00:00", endTC: "01:31:40:00" },
	]);
	expect(warnings).toEqual([tell("timecode_slot_full", { song: "Title 1", minutes: 30 })]);
});

test("a song with its own timecode gets none, and nothing runs into it", () => {
	const songs = [{}, { gapBarsBefore: -2 }, { gapBarsBefore: 0, countInBars: 0 }];
	const { segments, others } = planAll(songs, [{ startBeat: 404, endBeat: 800 }]);
	expect(segments).toMatchObject([
		{ index: 0, endBeat: 404 },
		{ index: 2, startBeat: 803, startTC: "02:59:59:15" },
	]);
	expect(others).toMatchObject([{ index: 1, hasOwnTimecode: true }]);
});

test("the list for the lighting operator has every song", () => {
	const plan = planAll(
		[{ title: 'The "Opener", live' }, {}, { bpm: 93.5, durationSeconds: 60 }],
		[{ startBeat: 476, endBeat: 876 }],
	);
	expect(buildLtcMapCsv(plan, 30).split("\r\n")).toEqual([
		"# GIG LOOM - LTC Song Map (fps=30, mode=per_song)",
		"#,Title,StartTC,DownbeatTC,EndTC,BPM,LengthSeconds",
		'1,"The ""Opener"", live",00:59:58:00,01:00:00:00,01:03:20:00,120,202.00',
		'2,"Title 2",own timecode,own timecode,own timecode,120,',
		'3,"Title 3",02:59:57:13,03:00:00:00,03:01:01:18,93.5,64.17',
		"",
	]);
});
