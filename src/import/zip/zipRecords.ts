import type { ImportStatus } from "../importJobs.ts";

/** One entry of an archive and what became of it; an error of the whole import has no entry. */
export interface ZipEntryRecord {
	originalZipPath: string | null;
	extractedPath: string | null;
	type: "audio" | "unknown" | "ignored" | "blocked";
	reason: string;
}

export interface ZipExtractionReport {
	extractedFiles: ZipEntryRecord[];
	ignoredFiles: ZipEntryRecord[];
	blockedEntries: ZipEntryRecord[];
	errors: ZipEntryRecord[];
	totalEntries: number;
	maxDepth: number;
	processedBeforeCancel: number;
	skippedAfterCancel: number;
}

export type ZipImportStatus = "ok" | "warning" | "failed" | "canceled";

/** Written beside the project file after every import. */
export interface ZipImportReport extends ZipExtractionReport {
	importJobId: string;
	importId: string;
	sourceZipPath: string;
	extractedTo: string;
	createdAt: string;
	audioFiles: ZipEntryRecord[];
	warnings: string[];
	status: ZipImportStatus;
	totalFiles: number;
	totalAudioFiles: number;
	totalIgnoredFiles: number;
	totalBlockedFiles: number;
	totalSizeBytes: number;
	performanceWarnings: string[];
	durationMs: number;
	canceled: boolean;
	canceledAt: string | null;
	partialResults: boolean;
	cleanupStatus: "not_required" | "best_effort_done" | "warning_cleanup_failed";
	chunkSize: number;
}

/** Without a project there is no folder and no report. */
export interface ZipImportResult {
	ok: boolean;
	canceled: boolean;
	status: ZipImportStatus;
	message: string;
	zipPath: string;
	extractRoot: string | null;
	audioFilePaths: string[];
	reportPath: string | null;
	report: ZipImportReport | null;
	error?: string;
}

export interface ImportProgressEvent {
	importId: string;
	status: ImportStatus;
	currentStep: ImportStatus;
	processedFiles: number;
	/** Entries seen so far; the archive's total is known only at its end. */
	totalFiles: number;
	audioFiles: number;
	ignoredFiles: number;
	blockedFiles: number;
	warnings: string[];
	errors: string[];
	updatedAt: string;
}
