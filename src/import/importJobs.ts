import { nowIso } from "../core/ids.ts";
import { fillRecord, type RecordInput } from "../core/records.ts";

export type ImportStatus =
	"queued" | "extracting" | "scanning" | "completed" | "warning" | "partial" | "failed" | "canceled";

/** One running import. */
export interface ImportJob {
	id: string;
	projectId: string | null;
	sourceType: "files" | "zip";
	/** The archive or folder. */
	sourcePath: string | null;
	status: ImportStatus;
	cancelRequested: boolean;
	startedAt: string;
	updatedAt: string;
	completedAt: string | null;
	canceledAt: string | null;
	totalItems: number;
	processedItems: number;
	audioFiles: number;
	ignoredFiles: number;
	blockedFiles: number;
	warnings: string[];
	errors: string[];
	performanceWarnings: string[];
	partialResults: boolean;
}

const COMPLETED: ReadonlySet<ImportStatus> = new Set(["completed", "warning", "failed", "partial"]);

export function createImportJob({
	id = `import_${Date.now()}`,
	projectId = null,
	sourceType = "files",
	sourcePath = null,
}: Partial<Pick<ImportJob, "id" | "projectId" | "sourceType" | "sourcePath">> = {}): ImportJob {
	const now = nowIso();
	return {
		id,
		projectId,
		sourceType,
		sourcePath,
		status: "queued",
		cancelRequested: false,
		startedAt: now,
		updatedAt: now,
		completedAt: null,
		canceledAt: null,
		totalItems: 0,
		processedItems: 0,
		audioFiles: 0,
		ignoredFiles: 0,
		blockedFiles: 0,
		warnings: [],
		errors: [],
		performanceWarnings: [],
		partialResults: false,
	};
}

/** A changed copy; the first update into an end status stamps its time. */
export function updateImportJob(
	job: ImportJob = createImportJob(),
	patch: Partial<ImportJob> = {},
): ImportJob {
	const updated = { ...job, ...patch, updatedAt: nowIso() };
	if (updated.status === "canceled") updated.canceledAt ??= updated.updatedAt;
	if (COMPLETED.has(updated.status)) updated.completedAt ??= updated.updatedAt;
	return updated;
}

export function markImportJobCancelRequested(job: ImportJob): ImportJob {
	return updateImportJob(job, { cancelRequested: true });
}

// Nothing in the program uses the records below yet: an archive's import has its own, which grow as it goes on.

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
