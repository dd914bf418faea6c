import type { DeepRefusal } from "./engineRecords.ts";

export const DEEP_MAX_FILE_BYTES = 500 * 1024 ** 2;
export const DEEP_MIN_FREE_BYTES = 2 * 1024 ** 3;

export type DeepDecision =
	{ deep: true; reason: "ok" } | { deep: false; reason: "not_requested" | DeepRefusal };

/** A deep analysis holds the whole song in memory, so it only starts where there is room for it. */
export function shouldRunDeep({
	deepRequested,
	fileBytes,
	freeMemBytes,
}: {
	deepRequested: boolean;
	fileBytes: number;
	freeMemBytes: number;
}): DeepDecision {
	if (!deepRequested) return { deep: false, reason: "not_requested" };
	if (fileBytes > DEEP_MAX_FILE_BYTES) return { deep: false, reason: "file_too_large" };
	if (freeMemBytes < DEEP_MIN_FREE_BYTES) return { deep: false, reason: "insufficient_memory" };
	return { deep: true, reason: "ok" };
}
