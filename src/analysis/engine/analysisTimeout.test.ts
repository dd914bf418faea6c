import { expect, test } from "vitest";
import { computeAnalysisTimeoutMs } from "./analysisTimeout.ts";

test.each([
	[0, 300_000, 300_000],
	[100, 300_000, 700_000],
	[600, 420_000, 1_800_000],
	[1000, 600_000, 1_800_000],
])("%d MiB of stems may take %d ms, and %d ms in a deep analysis", (mebibytes, fast, deep) => {
	expect(computeAnalysisTimeoutMs(mebibytes * 1024 ** 2, false)).toBe(fast);
	expect(computeAnalysisTimeoutMs(mebibytes * 1024 ** 2, true)).toBe(deep);
});
