import { expect, test } from "vitest";
import { colorForSectionName } from "./controlClips.ts";

test.each([
	["Verse 2", 8],
	["Hook1", 1],
	["Pre-Chorus 2", 17],
	["Pre Chorus", 8],
	["Count In", 27],
	["Guitar Solo", 8],
	["solo_2", 13],
	["constructor", 8],
	["", 8],
])("the section %s has Live's colour %i", (name, color) => {
	expect(colorForSectionName(name)).toBe(color);
});
