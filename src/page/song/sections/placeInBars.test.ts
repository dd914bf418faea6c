import { expect, test } from "vitest";
import { placeInBars } from "./placeInBars.ts";

test.each([
	[0, "4/4", "1"],
	[48, "4/4", "13"],
	[49.999, "4/4", "13.3"],
	[4, "3/4", "2.2"],
	[4, "6/8", "2.3"],
	[4, "7/8", "2.2"],
	[5, "2/2", "2.2"],
])("%d quarter notes into a song in %s is bar %s", (quarterBeats, timeSignature, expected) => {
	expect(placeInBars(quarterBeats, timeSignature)).toBe(expected);
});
