import { expect, test } from "vitest";
import {
	parseSmpteHmsToFrames,
	resolveLightshowSlotPlan,
	type SlotPlanOptions,
	sanitizeSongName,
} from "./slotPlanner.ts";

test.each([
	[1, {}, "60min", "01:00:00:00", 0],
	[23, {}, "60min", "23:00:00:00", 0],
	[24, {}, "30min", "12:30:00:00", 0],
	[47, {}, "15min", "12:30:00:00", 1],
	[92, {}, "15min", "23:45:00:00", 0],
	[95, { startTcHms: "00:00:00:00" }, "15min", "23:30:00:00", 0],
	[3, { startTcHms: "1:2:3:4", frameRate: 25, slotMinutesOverride: 15 }, "15min", "01:32:03:04", 0],
] satisfies [number, SlotPlanOptions, string, string, number][])(
	"%d songs with %o get slots of %s, the last one from %s",
	(numSongs, options, slotStrategy, lastStart, warningCount) => {
		const plan = resolveLightshowSlotPlan(numSongs, options);
		expect(plan).toMatchObject({ slotStrategy, error: null, escalated: warningCount > 0 });
		expect(plan.songSlots.at(-1)?.tcStart.hms).toBe(lastStart);
		expect(plan.warnings).toHaveLength(warningCount);
	},
);

test.each([
	[0, {}, "numSongs must be a positive integer, got 0"],
	[1, { frameRate: 23.976 }, "frameRate must be one of 24, 25, 29.97, 30; got 23.976"],
	[1, { startTcHms: "24:00:00:00" }, 'with frameRate=30; got "24:00:00:00"'],
	[3, { songs: [{}, {}] }, "options.songs.length (2) must equal numSongs (3)"],
	[1, { slotMinutesOverride: 20 }, "slotMinutesOverride must be one of 60, 30, 15; got 20"],
	[24, { slotMinutesOverride: 60 }, "Setlist of 24 songs at 60 min slots from 01:00:00:00 would overflow"],
	[93, {}, "at every supported slot size"],
	[96, {}, "even with 15-minute slots"],
])("%d songs with %o have no plan", (numSongs, options, error) => {
	const plan = resolveLightshowSlotPlan(numSongs, options);
	expect(plan).toMatchObject({ numSongs: 0, slotStrategy: "error", songSlots: [] });
	expect(plan.error).toContain(error);
});

test("every slot names its song and the file of its audio", () => {
	const songs = [{ id: "a", name: "Rise/Fall: Part?" }, { name: null }];
	const { songSlots, warnings } = resolveLightshowSlotPlan(2, { songs });
	expect(songSlots).toMatchObject([
		{ songId: "a", tcStartFrames: 108_000, filename: "Rise_Fall_ Part__01-00-00-00.wav" },
		{ songId: "song-2", songName: "Song 2", filename: "Song 2_02-00-00-00.wav" },
	]);
	expect(warnings).toEqual(['Song 1 name sanitized for filename: "Rise/Fall: Part?" → "Rise_Fall_ Part_".']);
});

test.each([
	["  Intro...", "Intro"],
	["", "song"],
	["Für Élise\u0007", "Für Élise"],
	["x".repeat(70), "x".repeat(64)],
	[`${"x".repeat(63)}🎸`, "x".repeat(63)],
])("the name %j becomes %j", (name, sanitized) => {
	expect(sanitizeSongName(name)).toBe(sanitized);
});

test("timecodes are read in the range of their frame rate", () => {
	expect(parseSmpteHmsToFrames("1:2:3:4", 25)).toBe(93_079);
	expect(parseSmpteHmsToFrames("01:00:00:25", 30)).toBe(108_025);
	for (const text of ["01:00:00:25", " 01:00:00:00", "01:00:00", "01:60:00:00"]) {
		expect(parseSmpteHmsToFrames(text, 25)).toBeNull();
	}
});
