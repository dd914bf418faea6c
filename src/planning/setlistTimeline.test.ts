import { expect, test } from "vitest";
import { planShow } from "../../test/plannedShow.ts";
import { placeSongs } from "../../test/setlists.ts";
import { roundTo } from "../core/numbers.ts";
import { meterBarBeats } from "./setlistTimeline.ts";

test("songs follow each other on bar lines, after their count-in and the gap", () => {
	const { songs, totalLengthBeats } = placeSongs([
		{},
		{ meter: "6/8", bpm: 92, durationSeconds: 181.3 },
		{ gapBarsBefore: -2 },
		{ gapBarsBefore: 0 },
	]);
	expect(songs).toMatchObject([
		{ startBeat: 4, contentStartBeat: 8, endBeat: 408, stopBeat: 408, gapBarsAfter: 16 },
		{ startBeat: 472, contentStartBeat: 475, endBeat: 752.993, stopBeat: 754, suppressStopMarker: true },
		// Two bars of 6/8 before the end of the song that still plays.
		{ startBeat: 748, stopBeat: 1152, suppressStopMarker: true },
		{ startBeat: 1152, stopBeat: 1556, gapBarsBefore: 0, gapBarsAfter: 16, suppressStopMarker: false },
	]);
	expect(totalLengthBeats).toBe(1556);
});

test.each([
	["4/4", 1, 4],
	["4/4", 5, 8],
	["4/4", -3, 4],
	["3/4", 1, 12],
	["6/8", 13, 24],
	["5/4", 1, 20],
	["7/8", 1, 28],
	["no meter", 1, 4],
])("a first song in %s that may start from beat %d starts at %d", (meter, startBeat, start) => {
	expect(placeSongs([{ meter }], { startBeat }).songs[0]?.startBeat).toBe(start);
});

test("a song whose uncertain meter is written as 4/4 ends on a bar line of 4/4", () => {
	const songMeters = [{ songId: "song1", meter: "4/4" }];
	const { songs } = placeSongs([{ meter: "6/8", durationSeconds: 10 }], { meterPlan: { songMeters } });
	expect(songs).toMatchObject([{ startBeat: 12, contentStartBeat: 15, endBeat: 35, stopBeat: 36 }]);
});

test.each(["2/4", "3/4", "4/4", "5/4", "6/4", "6/8", "7/8", "9/8", "12/8"])(
	"in %s and every usual tempo, songs that were bounced to the bar line join on the same lane without a gap",
	(timeSignature) => {
		const tempos = Array.from({ length: 141 }, (_, index) =>
			[0, 1 / 3, 1 / 2, 2 / 3].map((part) => 60 + index + part),
		);
		const songBeats = 48 * meterBarBeats(timeSignature);
		const songs = tempos.flat().map((tempo) => {
			const durationSeconds = roundTo(3, (songBeats * 60) / tempo);
			return { bpm: roundTo(2, tempo), durationSeconds, timeSignature, placementGapBars: 0, stems: [{}] };
		});
		const { timelinePlan, laneAssignmentPlan } = planShow(songs);
		const [first] = timelinePlan.songs;
		const apart = timelinePlan.songs.filter(
			({ startBeat }, index) => startBeat !== (first?.startBeat ?? 0) + index * songBeats,
		);
		expect(apart).toEqual([]);
		expect(new Set(laneAssignmentPlan.laneAssignments.map(({ targetTrack }) => targetTrack)).size).toBe(1);
		expect(laneAssignmentPlan.warnings).toEqual([]);
	},
);

test("an overlap never reaches back before the audio of the song that plays", () => {
	const { songs } = placeSongs([{ durationSeconds: 2 }, { gapBarsBefore: -16, countInBars: 0 }]);
	expect(songs).toMatchObject([{ contentStartBeat: 8 }, { startBeat: 12 }]);
});

test("a song without a length gets one beat and is named", () => {
	expect(placeSongs([{ durationSeconds: 0 }])).toMatchObject({
		fixedDurationFallbackUsed: true,
		songs: [{ durationBeats: 1, stopBeat: 12, warnings: ["duration_fallback_applied"] }],
		warnings: ["timeline_duration_fallback:song1"],
	});
	expect(placeSongs([])).toMatchObject({ songs: [], totalLengthBeats: 4, warnings: [] });
});
