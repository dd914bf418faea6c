import { expect, test } from "vitest";
import { isOtherTime } from "./fileTimes.ts";

const HOUR_MS = 3_600_000;

test.each([
	["a file on a stick, which rounds its time", 1500, false],
	["a file after the clocks have changed", -HOUR_MS + 1500, false],
	["a file that was saved again", 5000, true],
	["a file of another day", 24 * HOUR_MS, true],
	["a file whose time is missing in a damaged record", Number.NaN, true],
])("%s: %i ms are another time: %s", (_, differenceMs, isOther) => {
	expect(isOtherTime(differenceMs)).toBe(isOther);
});
