import { expect, test } from "vitest";
import { buildLoudnessPlan, computeSongGain, dbToLiveVolume } from "./loudnessNormalizer.ts";

test.each([
	[-20, -14, { gainDb: 6, computedGainDb: 6, reason: "ok" }],
	[-12.34, -18, { measuredLufs: -12.3, gainDb: -5.7, reason: "ok" }],
	[-26, -14, { gainDb: 12, clamped: false, reason: "ok" }],
	[-30, -14, { gainDb: 12, computedGainDb: 16, clamped: true, reason: "clamped_boost" }],
	[12, -14, { gainDb: -24, computedGainDb: -26, clamped: true, reason: "clamped_cut" }],
	[null, -14, { measuredLufs: null, gainDb: 0, computedGainDb: null, reason: "no_measurement" }],
])("a song at %s LUFS on its way to %d LUFS", (measuredLufs, targetLufs, expected) => {
	expect(computeSongGain({ measuredLufs, targetLufs })).toMatchObject(expected);
});

test("a gain set by hand wins, and a song without a measurement stays as it is", () => {
	const plan = buildLoudnessPlan({
		songs: [
			{ songId: "quiet", integratedLufs: -30 },
			{ songId: "constructor", name: "Constructor" },
			{ songId: "loud", title: "Loud", integratedLufs: -8 },
		],
		userOverrides: { quiet: 15 },
	});
	expect(plan).toMatchObject({
		targetLufs: -14,
		clampedCount: 1,
		missingMeasurementCount: 1,
		rows: [
			{ name: "quiet", gainDb: 12, userOverrideDb: 12, source: "user_override", reason: "clamped_boost" },
			{ name: "Constructor", gainDb: 0, userOverrideDb: null, source: "default" },
			{ name: "Loud", gainDb: -6, source: "computed" },
		],
	});
});

test("decibels and Live's volume", () => {
	expect(dbToLiveVolume(0)).toBe(1);
	expect(dbToLiveVolume(-6)).toBeCloseTo(0.501, 3);
	expect(dbToLiveVolume(Number.NaN)).toBe(1);
});
