import { clamp } from "../../core/clamp.ts";

const MEBIBYTE = 1024 * 1024;

const ANALYSIS_TIMEOUT_FLOOR_MS = 300_000;
const ANALYSIS_TIMEOUT_CAP_FAST_MS = 600_000;
const ANALYSIS_TIMEOUT_CAP_DEEP_MS = 1_800_000;

/** How long the engine may take for files of this size. */
export function computeAnalysisTimeoutMs(totalBytes: number, deep: boolean): number {
	const mebibytes = totalBytes / MEBIBYTE;
	const seconds = deep ? 300 + 4 * mebibytes : 120 + 0.5 * mebibytes;
	const cap = deep ? ANALYSIS_TIMEOUT_CAP_DEEP_MS : ANALYSIS_TIMEOUT_CAP_FAST_MS;
	return Math.round(clamp(seconds * 1000, ANALYSIS_TIMEOUT_FLOOR_MS, cap));
}
