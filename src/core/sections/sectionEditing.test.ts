import { expect, test } from "vitest";
import {
	addSectionAt,
	deleteSection,
	ensureFullCoverage,
	moveBoundary,
	type SectionEditResult,
	type SectionRecord,
	setSectionType,
	swapSections,
} from "./sectionEditing.ts";

const grid = { bpm: 120, meterBeats: 4, durationSeconds: 60 };
const song = [section("Intro", 0, 10), section("Verse", 10, 30), section("Chorus", 30, 60)];

function section(name: string, startSeconds: number, endSeconds: number): SectionRecord {
	return { name, startSeconds, endSeconds, confidence: 0.7, source: "audio_engine" };
}

/** "Intro 0-10" with a star for sections marked as the user's, and the flag operations. */
function summary({ sections, flagOps }: SectionEditResult) {
	return [
		...sections.map(({ name, startSeconds, endSeconds, source, confidence }) => {
			const mark = source === "user" && confidence === 1 ? "*" : "";
			return `${name}${mark} ${startSeconds}-${endSeconds}`;
		}),
		...flagOps.map((flagOp) => Object.values(flagOp).join(" ")),
	];
}

test("a boundary snaps to the beat and leaves its neighbours a beat", () => {
	const moved = moveBoundary(song, 1, 10.26, grid);
	expect(summary(moved)).toEqual(["Intro* 0-10.5", "Verse* 10.5-30", "Chorus 30-60", "remap 10 10.5"]);
	expect(moveBoundary(song, 1, 0.2, grid).sections[1]?.startSeconds).toBe(0.5);
	expect(moveBoundary(song, 2, 59.9, grid).sections[2]?.startSeconds).toBe(59.5);
	expect(moveBoundary(song, 2, 29.8, grid).sections).toBe(song);
	expect(moveBoundary(song, 0, 5, grid).sections).toBe(song);
	expect(moveBoundary(song, 1, 5, { ...grid, bpm: null }).sections).toBe(song);
});

test("in 7/8 a section can begin with every bar", () => {
	const odd = { ...grid, meterBeats: 3.5 };
	const bars = [1, 2, 3, 4, 5].map((bar) => bar * 1.75);
	const moved = bars.map((start) => moveBoundary(song, 1, start + 0.1, odd).sections[1]);
	const added = bars.map((start) => addSectionAt([section("Intro", 0, 60)], start - 0.1, odd).sections[1]);
	for (const sections of [moved, added]) {
		expect(sections.map((section) => section?.startSeconds)).toEqual(bars);
	}
});

test("a new section splits the one at its place", () => {
	const added = addSectionAt(song, 10.3, grid);
	expect(added.selectedIndex).toBe(2);
	expect(summary(added)).toEqual(["Intro 0-10", "Verse* 10-10.5", "Neue Section* 10.5-30", "Chorus 30-60"]);
	expect(addSectionAt(song, 10.1, grid)).toMatchObject({ error: "too_close", selectedIndex: 1 });
	expect(addSectionAt(song, 10.1, { ...grid, bpm: null }).error).toBe("no_grid");
});

test("there is room for a section of one beat at any tempo", () => {
	let sections = [section("Intro", 0, 60)];
	for (let beat = 1; beat <= 20; beat += 1) {
		const added = addSectionAt(sections, (beat * 60) / 130, { ...grid, bpm: 130 });
		expect(added.error).toBeUndefined();
		sections = added.sections;
	}
});

test("a deleted section's neighbour takes over its span", () => {
	expect(summary(deleteSection(song, 1))).toEqual(["Intro* 0-30", "Chorus 30-60", "delete 10"]);
	expect(summary(deleteSection(song, 0))).toEqual(["Verse* 0-30", "Chorus 30-60", "delete 0", "remap 10 0"]);
	expect(deleteSection(song.slice(0, 1), 0).sections).toHaveLength(1);
});

test("types are numbered, and swapped sections exchange names alone", () => {
	expect(setSectionType(song, 2, "Verse").sections[2]?.name).toBe("Verse 2");
	expect(setSectionType(song, 2, "Intro").sections[2]?.name).toBe("Intro");
	expect(summary(swapSections(song, 0, 2))).toEqual(["Chorus* 0-10", "Verse 10-30", "Intro* 30-60"]);
});

test("covering the whole song marks nothing as the user's", () => {
	const covered = ensureFullCoverage([section("Intro", 4.2, 20), section("Verse", 20, 57)], 60);
	expect(covered.changed).toBe(true);
	expect(summary(covered)).toEqual(["Intro 0-20", "Verse 20-60", "remap 4.2 0"]);
	expect(ensureFullCoverage(covered.sections, 60).changed).toBe(false);
});
