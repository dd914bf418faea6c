import { expect, test } from "vitest";
import { DEEP_MAX_FILE_BYTES, DEEP_MIN_FREE_BYTES, shouldRunDeep } from "./deepAnalysisGuard.ts";

test.each([
	[DEEP_MAX_FILE_BYTES, DEEP_MIN_FREE_BYTES, "ok"],
	[DEEP_MAX_FILE_BYTES + 1, DEEP_MIN_FREE_BYTES, "file_too_large"],
	[DEEP_MAX_FILE_BYTES, DEEP_MIN_FREE_BYTES - 1, "insufficient_memory"],
])("a deep analysis of %d bytes with %d bytes free: %s", (fileBytes, freeMemBytes, reason) => {
	const decision = { deep: reason === "ok", reason };
	expect(shouldRunDeep({ deepRequested: true, fileBytes, freeMemBytes })).toEqual(decision);
});
