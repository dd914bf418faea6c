import { expect, test } from "vitest";
import { ABLESET_COLORS } from "../../live-set/ableSetNotation.ts";
import { sectionColor } from "./sectionColor.ts";

test("a section has the colour of its kind, whatever its number", () => {
	const names = ["CHORUS 2", "Pre-Chorus", "Verse2", "End of song", "Guitar Solo", "constructor", ""];
	const { red, green, yellow, blue } = ABLESET_COLORS;
	expect(names.map(sectionColor)).toEqual([red, green, yellow, blue, yellow, yellow, yellow]);
});
