/*
 * Pins down which members of a write report are derived and when a value given by the writer takes
 * precedence.
 */
import { expect, test } from "vitest";
import { createAlsWriteReport } from "./setWriteReport.ts";

test("a report concludes what its writer leaves open", () => {
	// No count is given, so 5 comes from the length of this list. The 5 unsupported in the summary
	// are capabilities, unrelated to it.
	const writtenOperations = [{}, {}, {}, {}, {}];
	expect(createAlsWriteReport({ writtenOperations, hashBefore: "a", hashAfter: "a" })).toMatchObject({
		status: "skipped",
		operationsWritten: 5,
		appliedOperations: 5,
		hashesEqual: true,
		finalFileHash: "a",
		capabilitySummary: { total: 18, byStatus: { unsupported: 5, pending_m4l_verify: 1 } },
	});
	// The given 3 wins over the list's length of 5, and one hash alone leaves equality open.
	expect(createAlsWriteReport({ writtenOperations, operationsWritten: 3, hashAfter: "a" })).toMatchObject({
		operationsWritten: 3,
		appliedOperations: 3,
		hashesEqual: null,
	});
});
