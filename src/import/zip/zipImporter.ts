import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { gigLoomRoot } from "../../core/project/projectLayout.ts";
import { listFilesInFolder } from "../filesInFolder.ts";
import {
	createImportJob,
	type ImportJob,
	type ImportStatus,
	markImportJobCancelRequested,
	updateImportJob,
} from "../importJobs.ts";
import { evaluateImportSafetyLimits } from "../importSafety.ts";
import { writeJson } from "../projectFs.ts";
import { emptyExtraction, extractZip } from "./zipExtraction.ts";
import type {
	ImportProgressEvent,
	ZipExtractionReport,
	ZipImportReport,
	ZipImportResult,
	ZipImportStatus,
} from "./zipRecords.ts";

export interface ZipImportRequest {
	zipPath: string;
	projectPath: string | null;
	/** Entries between two progress events. */
	chunkSize?: number;
	onProgress?: (event: ImportProgressEvent) => void;
}

interface RunningImport {
	report: ZipImportReport;
	reportPath: string;
	onProgress: (event: ImportProgressEvent) => void;
}

const DEFAULT_CHUNK_SIZE = 100;

const MESSAGES: Record<ZipImportStatus, string> = {
	ok: "ZIP erfolgreich importiert.",
	warning: "ZIP importiert mit Warnungen.",
	failed: "ZIP-Import fehlgeschlagen.",
	canceled: "ZIP-Import abgebrochen.",
};

const ACTIVE_IMPORT_JOBS = new Map<string, ImportJob>();

export function getImportJobStatus(importId: string): ImportJob | null {
	return ACTIVE_IMPORT_JOBS.get(importId) ?? null;
}

export function cancelImportJob(importId: string) {
	const job = getImportJobStatus(importId);
	if (!job) return { ok: false, status: "not_found", importId };
	ACTIVE_IMPORT_JOBS.set(importId, markImportJobCancelRequested(job));
	return { ok: true, status: "cancel_requested", importId };
}

/** Extracts an archive into the project's folder; whatever goes wrong is a record. */
export async function importZipToProject(request: ZipImportRequest): Promise<ZipImportResult> {
	const { zipPath, projectPath, chunkSize = DEFAULT_CHUNK_SIZE, onProgress = () => {} } = request;
	if (!projectPath || !existsSync(projectPath)) {
		return {
			ok: false,
			canceled: false,
			status: "failed",
			message: "Projektpfad ungültig oder nicht vorhanden.",
			zipPath,
			extractRoot: null,
			audioFilePaths: [],
			reportPath: null,
			report: null,
		};
	}
	const productFolder = gigLoomRoot(resolve(projectPath));
	const report = newReport(zipPath, join(productFolder, "tmp", "zip-imports"), Math.max(1, chunkSize));
	const run = { report, reportPath: join(productFolder, "zip-import-report.json"), onProgress };
	const { importId, extractedTo } = report;
	ACTIVE_IMPORT_JOBS.set(importId, createImportJob({ id: importId, sourceType: "zip", sourcePath: zipPath }));
	try {
		mkdirSync(extractedTo, { recursive: true });
		announce(run, "extracting");
		const extraction = await extractZip(zipPath, extractedTo, {
			isCanceled: () => isCanceled(importId),
			entryHandled: (soFar) => reportProgress(run, soFar),
		});
		Object.assign(report, extraction);
		if (isCanceled(importId)) cancel(report);
		else {
			announce(run, "scanning", countsOf(report));
			judgeExtracted(report);
		}
		saveReport(run);
		return finish(run);
	} catch (error) {
		const reason = errorMessage(error);
		report.status = "failed";
		report.errors.push({ originalZipPath: null, extractedPath: null, type: "blocked", reason });
		removeExtracted(report);
		try {
			saveReport(run);
		} catch {
			// The disk that failed the import fails its report too; the answer still holds it.
		}
		const result = finish(run);
		return { ...result, message: "ZIP konnte nicht verarbeitet werden.", audioFilePaths: [], error: reason };
	} finally {
		ACTIVE_IMPORT_JOBS.delete(importId);
	}
}

function newReport(sourceZipPath: string, importsFolder: string, chunkSize: number): ZipImportReport {
	const importId = `zip_${Date.now()}_${randomBytes(3).toString("hex")}`;
	return {
		importJobId: importId,
		importId,
		sourceZipPath,
		extractedTo: join(importsFolder, importId),
		createdAt: nowIso(),
		...emptyExtraction(),
		audioFiles: [],
		warnings: [],
		status: "ok",
		totalFiles: 0,
		totalAudioFiles: 0,
		totalIgnoredFiles: 0,
		totalBlockedFiles: 0,
		totalSizeBytes: 0,
		performanceWarnings: [],
		durationMs: 0,
		canceled: false,
		canceledAt: null,
		partialResults: false,
		cleanupStatus: "not_required",
		chunkSize,
	};
}

function isCanceled(importId: string): boolean {
	return getImportJobStatus(importId)?.cancelRequested === true;
}

function updateJob(importId: string, patch: Partial<ImportJob>): ImportJob {
	const job = updateImportJob(ACTIVE_IMPORT_JOBS.get(importId), patch);
	ACTIVE_IMPORT_JOBS.set(importId, job);
	return job;
}

function announce(
	{ report, onProgress }: RunningImport,
	status: ImportStatus,
	patch: Partial<ImportJob> = {},
) {
	const job = updateJob(report.importId, { ...patch, status });
	onProgress({
		importId: report.importId,
		status,
		currentStep: status,
		processedFiles: job.processedItems,
		totalFiles: job.totalItems,
		audioFiles: job.audioFiles,
		ignoredFiles: job.ignoredFiles,
		blockedFiles: job.blockedFiles,
		warnings: job.warnings,
		errors: job.errors,
		updatedAt: nowIso(),
	});
}

/** Gives other requests their turn, a cancel among them. */
async function reportProgress(run: RunningImport, soFar: ZipExtractionReport): Promise<void> {
	if (soFar.totalEntries % run.report.chunkSize !== 0) return;
	announce(run, "extracting", countsOf(soFar));
	await nextTurn();
}

function countsOf(extraction: ZipExtractionReport): Partial<ImportJob> {
	return {
		totalItems: extraction.totalEntries,
		processedItems: extraction.totalEntries,
		audioFiles: extraction.extractedFiles.filter((file) => file.type === "audio").length,
		ignoredFiles: extraction.ignoredFiles.length,
		blockedFiles: extraction.blockedEntries.length,
	};
}

function cancel(report: ZipImportReport): void {
	report.status = "canceled";
	report.canceled = true;
	report.canceledAt = nowIso();
	report.partialResults = report.extractedFiles.length > 0;
	removeExtracted(report);
}

function removeExtracted(report: ZipImportReport): void {
	try {
		rmSync(report.extractedTo, { recursive: true, force: true });
		report.cleanupStatus = "best_effort_done";
	} catch (error) {
		report.cleanupStatus = "warning_cleanup_failed";
		report.warnings.push(`cleanup_warning:${errorMessage(error)}`);
	}
}

/** Looks at what really lies in the folder now and decides how the import went. */
function judgeExtracted(report: ZipImportReport): void {
	const files = listFilesInFolder(report.extractedTo).filter((entry) => !entry.isDirectory);
	const audioFiles = files.filter((file) => file.isAudio);
	report.audioFiles = audioFiles.map(({ path }) => ({
		originalZipPath: null,
		extractedPath: path,
		type: "audio",
		reason: "supported_audio",
	}));
	report.totalFiles = files.length;
	report.totalAudioFiles = audioFiles.length;
	report.totalIgnoredFiles = report.ignoredFiles.length;
	report.totalBlockedFiles = report.blockedEntries.length;
	report.totalSizeBytes = files.reduce((sum, file) => sum + file.sizeBytes, 0);
	report.maxDepth = files.reduce((deepest, file) => Math.max(deepest, file.depth), report.maxDepth);
	const safety = evaluateImportSafetyLimits(
		{
			totalEntries: report.totalEntries,
			totalFiles: report.totalFiles,
			totalSizeBytes: report.totalSizeBytes,
			maxSingleFileSizeBytes: files.reduce((largest, file) => Math.max(largest, file.sizeBytes), 0),
			maxDepth: report.maxDepth,
		},
		"zip",
	);
	report.performanceWarnings = [...safety.warnings, ...safety.hardWarnings];
	report.warnings.push(...report.performanceWarnings);
	if (audioFiles.length === 0) report.warnings.push("Keine unterstützten Audio-Dateien im ZIP gefunden.");

	const leftOut = report.totalBlockedFiles + report.totalIgnoredFiles > 0;
	if (report.errors.length > 0) report.status = "failed";
	else if (audioFiles.length === 0 || leftOut || safety.hasHardWarnings) report.status = "warning";
}

function saveReport({ report, reportPath }: RunningImport): void {
	report.durationMs = Date.now() - Date.parse(report.createdAt);
	writeJson(reportPath, report);
}

function finish(run: RunningImport): ZipImportResult {
	const { report, reportPath } = run;
	const { status, canceled } = report;
	announce(run, status === "ok" ? "completed" : status, {
		...countsOf(report),
		audioFiles: report.totalAudioFiles,
		warnings: report.warnings,
		errors: report.errors.map((error) => error.reason),
		partialResults: report.partialResults,
	});
	return {
		ok: status === "ok" || status === "warning",
		canceled,
		status,
		message: MESSAGES[status],
		zipPath: report.sourceZipPath,
		extractRoot: report.extractedTo,
		audioFilePaths: report.audioFiles.flatMap((file) => file.extractedPath ?? []),
		reportPath,
		report,
	};
}
