import { expect, test } from "vitest";
import { createImportJob, markImportJobCancelRequested, updateImportJob } from "./importJobs.ts";
import { evaluateImportSafetyLimits } from "./importSafety.ts";

const MB = 1024 ** 2;

test("an import is commented on only above its limits", () => {
	const atTheLimit = {
		totalFiles: 500,
		totalEntries: 1000,
		maxDepth: 10,
		totalSizeBytes: 5 * 1024 * MB,
		maxSingleFileSizeBytes: 500 * MB,
	};
	expect(evaluateImportSafetyLimits(atTheLimit, "zip").hasWarnings).toBe(false);

	const huge = {
		totalFiles: 2001,
		totalEntries: 6000,
		maxDepth: 11,
		totalSizeBytes: 6 * 1024 * MB,
		maxSingleFileSizeBytes: 600 * MB,
	};
	const { warnings, hardWarnings } = evaluateImportSafetyLimits(huge, "zip");
	expect(warnings).toEqual([
		"Viele Dateien erkannt (2001 > 500).",
		"Viele ZIP-Entries erkannt (6000 > 1000).",
		"Sehr große Einzeldatei erkannt (600.0 MB > 500 MB).",
		"Große Gesamtmenge erkannt (6.00 GB > 5 GB).",
		"Tiefe Ordnerstruktur erkannt (Depth 11 > 10).",
	]);
	expect(hardWarnings).toEqual([
		"Sehr viele Dateien erkannt (2001 > 2000).",
		"Sehr viele ZIP-Entries erkannt (6000 > 5000).",
	]);
	expect(evaluateImportSafetyLimits({ totalEntries: 6000 }, "files").hasWarnings).toBe(false);
});

test("a job keeps the time of its first end", () => {
	const job = createImportJob({ id: "zip_1", sourceType: "zip" });
	const done = updateImportJob(job, { status: "completed", completedAt: "2024-05-01T10:00:00.000Z" });
	expect(updateImportJob(done, { audioFiles: 3 })).toMatchObject({
		completedAt: "2024-05-01T10:00:00.000Z",
		canceledAt: null,
		audioFiles: 3,
	});
	const canceled = updateImportJob(markImportJobCancelRequested(job), { status: "canceled" });
	expect(canceled).toMatchObject({ cancelRequested: true, completedAt: null });
	expect(canceled.canceledAt).toBe(canceled.updatedAt);
	expect(job).toMatchObject({ status: "queued", cancelRequested: false });
});
