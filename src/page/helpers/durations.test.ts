import { expect, test } from "vitest";
import { fmtDuration } from "./durations.ts";

test.each([
	[0, "0:00"],
	[59.6, "1:00"],
	[754, "12:34"],
	[3600, "1:00:00"],
	[3725, "1:02:05"],
	[-3, "0:00"],
	[Number.NaN, "0:00"],
])("%d seconds read %s", (seconds, expected) => {
	expect(fmtDuration(seconds)).toBe(expected);
});
