import { expect, test } from "vitest";
import {
	migrateSectionFlagsFromIndex,
	remapSectionFlagKey,
	resolveSectionFlag,
	sectionFlagKey,
	sectionOption,
	settleSectionFlags,
} from "./sectionFlags.ts";

/** Sections that follow each other; the project may have others behind the last one. */
function list(starts: number[], songEnd: number | null = null) {
	return starts.map((startSeconds, index) => ({ startSeconds, endSeconds: starts[index + 1] ?? songEnd }));
}

test("a section's key is its start in tenths of a second", () => {
	const starts = [0, 85.149, 85.151, 12.25, 0.15, "7", " ", undefined, -0.01];
	const keys = ["0.0", "85.1", "85.2", "12.3", "0.1", "7.0", null, null, null];
	expect(starts.map(sectionFlagKey)).toEqual(keys);
});

test("an option is found again near its time, the nearest first", () => {
	expect(resolveSectionFlag({ "82.0": "a", "88.0": "b" }, 85)).toBe("a");
	expect(resolveSectionFlag({ "82.0": "a", "84.0": "b" }, 85)).toBe("b");
	expect(resolveSectionFlag({ "85.0": 0 }, 88)).toBe(0);
	expect(resolveSectionFlag({ "85.0": 0 }, 88.2)).toBeUndefined();
});

test("a section never gets its neighbour's option", () => {
	const sections = list([0, 10, 12, 30]);
	const options = (key: string) =>
		sections.map((_, index) => sectionOption({ [key]: true }, sections, index));
	expect(options("12.0")).toEqual([undefined, undefined, true, undefined]);
	expect(options("10.4")).toEqual([undefined, true, undefined, undefined]);
	expect(options("27.5")).toEqual([undefined, undefined, undefined, true]);
	expect(sectionOption({ "32.0": true }, sections, 3)).toBe(true);
	expect(sectionOption({ "32.0": true }, list([0, 30], 32), 1)).toBeUndefined();
});

test("options move to the starts of the sections that find them", () => {
	const sections = list([0, 10, 12, 30]);
	const flags = { "1.4": "intro", "2.2": "hidden", "11.0": "once", "27.5": "solo", "20.0": "of no section" };
	const settled = { "0.0": "intro", "10.0": "once", "30.0": "solo", "20.0": "of no section" };
	expect(settleSectionFlags(flags, sections)).toEqual(settled);
	expect(settleSectionFlags(settled, sections)).toEqual(settled);
});

test("maps of older projects get keys in seconds, and entries in seconds win", () => {
	const sections = [{ startSeconds: 0 }, { startSeconds: 10.02 }, { startSeconds: 20 }];
	const migrated = migrateSectionFlagsFromIndex({ "10.0": "new", 0: "intro", 1: "old", 3: "gone" }, sections);
	expect(migrated).toEqual({ "0.0": "intro", "10.0": "new" });
	expect(migrateSectionFlagsFromIndex(migrated, sections)).toEqual(migrated);
});

test("an option moves with its section's start", () => {
	const flags = { "10.0": 1, "20.0": 2 };
	expect(remapSectionFlagKey(flags, 10, 20)).toEqual({ "20.0": 1 });
	expect(remapSectionFlagKey(flags, 10, 10.04)).toEqual(flags);
	expect(remapSectionFlagKey(flags, 11, 30)).toEqual(flags);
	expect(remapSectionFlagKey(flags, 10, -1)).toEqual({ "20.0": 2 });
});
