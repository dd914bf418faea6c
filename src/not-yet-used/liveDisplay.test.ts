import { expect, test } from "vitest";
import { dbToLiveVolume } from "../analysis/mix/loudnessNormalizer.ts";
import { formatBarBeat, framesToSmpteParts, liveVolumeToDb } from "./liveDisplay.ts";

test("a position is written in bars and in timecode", () => {
	expect([formatBarBeat(3, 2), formatBarBeat(123, "4")]).toEqual(["03.02.01", "123.04.01"]);
	expect(framesToSmpteParts(93_079, 25)).toEqual({ hh: 1, mm: 2, ss: 3, ff: 4 });
	expect(framesToSmpteParts(2_592_000, 30)).toEqual({ hh: 24, mm: 0, ss: 0, ff: 0 });
});

test("a fader is read in decibels", () => {
	expect(liveVolumeToDb(dbToLiveVolume(-6))).toBeCloseTo(-6);
	expect(liveVolumeToDb(0)).toBe(Number.NEGATIVE_INFINITY);
});
