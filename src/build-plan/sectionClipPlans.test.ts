import { expect, test } from "vitest";
import { sectionColorRole } from "./sectionClipPlans.ts";

test.each([
	["Pre-Chorus", "red"],
	["Chorus Break", "red"],
	["VERSE 2", "yellow"],
	["Breakdown", "purple"],
	["Bridge", "white_or_grey"],
])("the section %s is %s", (name, color) => {
	expect(sectionColorRole(name)).toBe(color);
});
