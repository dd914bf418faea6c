import { nowIso } from "../core/ids.ts";
import { fillRecord, type RecordInput } from "../core/records.ts";
import type { ImportJob, ImportStatus } from "../import/importJobs.ts";

// Waits for a screen that follows imports. An archive's import has records of its own, which grow as it goes on.

export interface ImportProgress {
	importId: string;
	sourceType: ImportJob["sourceType"];
	status: ImportStatus | "idle";
	currentStep: string;
	processedFiles: number;
	totalFiles: number;
	audioFiles: number;
	ignoredFiles: number;
	blockedFiles: number;
	warnings: string[];
	errors: string[];
	cancelRequested: boolean;
	canceled: boolean;
	partialResults: boolean;
	startedAt: string;
	updatedAt: string;
	completedAt: string | null;
	canceledAt: string | null;
}

export function createImportProgress({
	importId = `import_${Date.now()}`,
	sourceType = "files",
}: Partial<Pick<ImportProgress, "importId" | "sourceType">> = {}): ImportProgress {
	const now = nowIso();
	return {
		importId,
		sourceType,
		status: "idle",
		currentStep: "idle",
		processedFiles: 0,
		totalFiles: 0,
		audioFiles: 0,
		ignoredFiles: 0,
		blockedFiles: 0,
		warnings: [],
		errors: [],
		cancelRequested: false,
		canceled: false,
		partialResults: false,
		startedAt: now,
		updatedAt: now,
		completedAt: null,
		canceledAt: null,
	};
}

export function updateImportProgress(
	progress: ImportProgress,
	patch: Partial<ImportProgress>,
): ImportProgress {
	return { ...progress, ...patch, updatedAt: nowIso() };
}

export interface ImportReport {
	importJobId: string | null;
	sourceType: ImportJob["sourceType"];
	totalEntries: number;
	totalFiles: number;
	totalAudioFiles: number;
	totalIgnoredFiles: number;
	totalBlockedFiles: number;
	totalSizeBytes: number;
	maxDepth: number;
	performanceWarnings: string[];
	warnings: string[];
	durationMs: number;
	canceled: boolean;
	canceledAt: string | null;
	partialResults: boolean;
	processedBeforeCancel: number;
	skippedAfterCancel: number;
	cleanupStatus: string | null;
	chunkSize: number | null;
	startedAt: string | null;
	finishedAt: string | null;
}

/** What an import tells of itself. Its numbers of files follow from the last three. */
export interface ImportFacts
	extends RecordInput<
		Omit<ImportReport, "totalFiles" | "totalAudioFiles" | "totalIgnoredFiles" | "totalBlockedFiles">
	> {
	readonly stems?: readonly unknown[];
	readonly ignoredFiles?: number;
	readonly blockedFiles?: number;
}

export function createImportReport({
	stems = [],
	ignoredFiles = 0,
	blockedFiles = 0,
	...facts
}: ImportFacts = {}): ImportReport {
	return fillRecord<ImportReport>(
		{
			importJobId: null,
			sourceType: "files",
			totalEntries: 0,
			totalFiles: stems.length,
			totalAudioFiles: stems.length,
			totalIgnoredFiles: ignoredFiles,
			totalBlockedFiles: blockedFiles,
			totalSizeBytes: 0,
			maxDepth: 0,
			performanceWarnings: [],
			warnings: [],
			durationMs: 0,
			canceled: false,
			canceledAt: null,
			partialResults: false,
			processedBeforeCancel: 0,
			skippedAfterCancel: 0,
			cleanupStatus: null,
			chunkSize: null,
			startedAt: null,
			finishedAt: null,
		},
		facts,
	);
}

/** Copies of items; one that nobody has reviewed yet is confirmed unless the import was unsure of it. */
export function reconcileImport<Item extends { reviewStatus?: string | null; confidence?: unknown }>(
	items: readonly Item[],
): (Item & { reviewStatus: string })[] {
	return items.map((item) => ({
		...item,
		reviewStatus: item.reviewStatus || (item.confidence === "needs_review" ? "needs_review" : "confirmed"),
	}));
}
