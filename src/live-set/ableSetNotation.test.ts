/*
 * Pins the exact text of the locators for songs, sections and stops, then the colour, length, tag
 * and name formatters that build their parts. An option that yields null or empty text leaves no
 * token and no double space behind.
 */
import { expect, test } from "vitest";
import {
	formatDurationMSS,
	formatSectionLocator,
	formatSongLocator,
	formatStopLocator,
	formatTags,
	mapColorToAbleSet,
	titleCaseSectionName,
} from "./ableSetNotation.ts";

test("a song's locator carries its options in AbleSet's order", () => {
	// Colour 11 counts from gray as 0 and lands on blue; 200 seconds give 3:20. Braces inside the
	// description turn into parentheses, since the first closing one would end it.
	const aset = {
		color: 11,
		durationOverride: 200,
		nosong: true,
		description: " Capo {2} ",
		tags: ["Fast", "#Live Set"],
	};
	expect(formatSongLocator({ title: "Opener", aset })).toBe(
		"Opener [blue] [3:20] [nosong] {Capo (2)} #fast #live-set",
	);
	expect(formatSongLocator({ title: " ", aset: { description: " ", tags: "!" } })).toBe("Song");
	const flags = { pause: true, loopCount: 4 };
	expect(formatSongLocator({ title: "Opener", aset: { color: "orange" }, flags })).toBe(
		"Opener [orange] +PAUSE +LOOP:4",
	);
});

// Quotes go only around what matches as a whole command: "Stopped" has no word boundary after
// "Stop", and ".38" has no space after its dot.
test.each([
	["STOP", "“STOP”"],
	["Stop in the Name of Love", "“Stop in the Name of Love”"],
	["SONG END", "“SONG END”"],
	["Stopped Clocks", "Stopped Clocks"],
	["*** Encore ***", "“*** Encore ***”"],
	[">> Forward", "“>> Forward”"],
	[". Dot", "“. Dot”"],
	[".38 Special", ".38 Special"],
	["[Interlude]", "“[Interlude]”"],
])("the song %s never reads as a command", (title, expected) => {
	expect(formatSongLocator({ title })).toBe(expected);
});

// A full loop wins over a count of 3, and a count of 0 writes no flag.
test.each([
	[
		{
			name: "PRE CHORUS",
			quickJump: true,
			color: "#f43f5e",
			pause: true,
			loopCount: 2,
			transitionTo: "verse 2",
		},
		">> Pre Chorus [rose] +PAUSE +LOOP:2 >>> Verse 2",
	],
	[{ name: "Solo", loopCount: 3, loopFull: true, description: "wait" }, "> Solo {wait} +LOOPFULL"],
	[{ loopCount: 0, transitionTo: " " }, "> Section"],
])("names a section %o", (section, expected) => {
	expect(formatSectionLocator(section)).toBe(expected);
});

// "nojump" forces a STOP without a kind, but the title shows only for the kind "stop".
// "constructor" finds nothing because the flags are in a Map, not a plain object.
test.each([
	[undefined, "SONG END"],
	[{ title: "Opener", jumpBehavior: "nojump" }, "STOP +STAY"],
	[{ title: "Opener", jumpBehavior: "constructor" }, "SONG END"],
	[{ kind: "stop", title: " Opener ", jumpBehavior: "jump" }, "STOP - Opener +JUMP"],
	[{ kind: "stop" }, "STOP"],
] as const)("names a stop %o", (stop, expected) => {
	expect(formatStopLocator(stop)).toBe(expected);
});

// Numbers are rounded, then wrapped over the 18 names: 69.4 becomes 69, and 69 % 18 = 15 is
// fuchsia, while 69.5 becomes 70 and is out of range. -0.5 rounds to -0, which still counts as 0.
// The text "5" is no index.
test.each([
	["Blue ", "blue"],
	["#FFF", "fuchsia"],
	["#ff0000", "red"],
	["#abcd", null],
	["5", null],
	["constructor", null],
	[18, "gray"],
	[69.4, "fuchsia"],
	[69.5, null],
	[-0.5, "gray"],
	[-0.6, null],
])("the colour %s is AbleSet's %s", (color, expected) => {
	expect(mapColorToAbleSet(color)).toBe(expected);
});

// Rounding comes before the split, so 59.6 gives 1:00 and not 0:60. Minutes never carry into
// hours.
test.each([
	[59.6, "1:00"],
	[3600, "60:00"],
	[-7, "0:00"],
	[" 03:20 ", "03:20"],
	["3m20", null],
	[Number.NaN, null],
])("the length %s reads %s", (duration, expected) => {
	expect(formatDurationMSS(duration)).toBe(expected);
});

// Spaces inside a list entry become hyphens, but a single text is split at them.
test("tags are written in AbleSet's letters", () => {
	expect(formatTags(["#Rock", "slow burn", "R&B", "!"])).toBe("#rock #slow-burn #rb");
	expect(formatTags("#worship  fast")).toBe("#worship #fast");
});

// A letter after a digit or an apostrophe stays small, hence "2nd" and "Don't".
test.each([
	["pre-chorus", "Pre-Chorus"],
	["2ND VERSE", "2nd Verse"],
	["DON'T STOP, O’NEIL", "Don't Stop, O’neil"],
	["ÜBERGANG FÜR ELISE", "Übergang Für Elise"],
	["ПРИПЕВ", "Припев"],
	[" ", "Section"],
])("the section %s is called %s", (name, expected) => {
	expect(titleCaseSectionName(name)).toBe(expected);
});
