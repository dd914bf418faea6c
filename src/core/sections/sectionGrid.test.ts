import { expect, test } from "vitest";
import { mergeAndRenumberSections, meterBeatsForSong, quantizeSectionsToBarGrid } from "./sectionGrid.ts";

test.each([
	["6/8", 3],
	["7/8", 3.5],
	[" 3 / 4 ", 3],
	["0/4", 4],
	["4/0", 4],
	["4/4/4", 4],
	[undefined, 4],
	[5, 5],
])("the bar of a song in %s has %d beats", (timeSignature, beats) => {
	expect(meterBeatsForSong({ timeSignature })).toBe(beats);
});

/** Starts and ends of sections that follow each other; "u15.2" is a hand-set start. */
function quantized(starts: (number | string)[], endBeat: number, songEndBeat?: number) {
	const beats = starts.map((start) => Number(String(start).replace("u", "")));
	const sections = beats.map((startBeat, index) => ({
		name: "Verse",
		startBeat,
		endBeat: beats[index + 1] ?? endBeat,
		source: typeof starts[index] === "string" ? "user" : "audio_engine",
	}));
	const result = quantizeSectionsToBarGrid(sections, { meterBeats: 4, songEndBeat });
	return [
		result.sections.map((section) => `${section.startBeat}-${section.endBeat}`).join(" "),
		result.snappedCount,
		result.mergedCount,
	];
}

test.each([
	["detected starts go to bars", [0, 15.2, 33.9, 62.1], 90, 91, "0-16 16-32 32-64 64-92", 3, 0],
	["the last end goes to a bar too", [0, 62.1], 90, undefined, "0-64 64-92", 1, 0],
	["of two on one bar the first stays", [0, 15.2, 17.1], 40, undefined, "0-16 16-40", 1, 1],
	["hand-set starts go to beats", [0, "u15.2"], 40, undefined, "0-15 15-40", 1, 0],
	["a hand-set one beats a detected one before it", [0, 14.1, "u15.2"], 40, undefined, "0-15 15-40", 1, 1],
	["a hand-set one beats a detected one after it", [0, "u17", 17.1], 40, undefined, "0-17 17-40", 0, 1],
	["a silent lead-in stays", [6.3], 40, undefined, "8-40", 1, 0],
	["a song end before the last start is ignored", [0, 64], 65, 60, "0-64 64-68", 0, 0],
])("%s", (_, starts, end, songEnd, expected, snapped, merged) => {
	expect(quantized(starts, end, songEnd)).toEqual([expected, snapped, merged]);
});

test("in 7/8 every section can begin with a bar", () => {
	const sections = ["audio_engine", "user"].map((source, index) => ({
		name: "Verse",
		startBeat: 3.4 + index * 7,
		source,
	}));
	const { sections: placed } = quantizeSectionsToBarGrid(sections, { meterBeats: 3.5 });
	expect(placed.map(({ startBeat }) => startBeat)).toEqual([3.5, 10.5]);
});

test("of two detected sections on one bar, the one that the user named stays, as the user wrote it", () => {
	const sections = [
		{ name: "Section 2", startBeat: 14.1 },
		{ name: "Refrain 3", startBeat: 17, nameSource: "user" as const },
	];
	const { sections: placed } = quantizeSectionsToBarGrid(sections);
	expect(mergeAndRenumberSections(placed).sections).toMatchObject([{ name: "Refrain 3", startBeat: 16 }]);
});

test("slivers are merged and repeated names numbered, unless the user edited the list", () => {
	const bounds = [0, 16, 18, 48, 80, 112, 140];
	const names = ["Intro 3", "Verse", "Verse", "Chorus 3", "Verse", "Chorus 3"];
	const sections = names.map((name, index) => ({
		name,
		startBeat: bounds[index] ?? 0,
		endBeat: bounds[index + 1] ?? 0,
		source: "audio_engine",
	}));
	const merged = mergeAndRenumberSections(sections, { minBeats: 4 });
	expect(merged.mergedShort).toBe(1);
	expect(merged.sections.map(({ name, startBeat, endBeat }) => `${name}: ${startBeat}-${endBeat}`)).toEqual([
		"Intro: 0-18",
		"Verse 1: 18-48",
		"Chorus 1: 48-80",
		"Verse 2: 80-112",
		"Chorus 2: 112-140",
	]);
	const edited = sections.map((section, index) => (index === 5 ? { ...section, source: "user" } : section));
	expect(mergeAndRenumberSections(edited, { minBeats: 4 })).toMatchObject({
		sections: edited,
		userAuthored: true,
	});
});

test("a short lead-in goes to the section after it", () => {
	const sections = [
		{ name: "Count", startBeat: 0, endBeat: 2 },
		{ name: "Intro", startBeat: 2, endBeat: 18 },
	];
	expect(mergeAndRenumberSections(sections, { minBeats: 4 }).sections).toMatchObject([
		{ name: "Intro", startBeat: 0, endBeat: 18 },
	]);
});
