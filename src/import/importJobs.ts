import { nowIso } from "../core/ids.ts";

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
