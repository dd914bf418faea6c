const MB = 1024 ** 2;
const GB = 1024 ** 3;

/** Above these an import is worth a word; none of them stops it. */
export const IMPORT_LIMITS = {
	maxFilesSoftWarning: 500,
	maxFilesHardWarning: 2000,
	maxZipEntriesSoftWarning: 1000,
	maxZipEntriesHardWarning: 5000,
	maxSingleFileSizeWarningMB: 500,
	maxTotalImportSizeWarningGB: 5,
	maxFolderDepthWarning: 10,
};

export interface ImportMetrics {
	totalFiles?: number;
	totalEntries?: number;
	maxDepth?: number;
	totalSizeBytes?: number;
	maxSingleFileSizeBytes?: number;
}

export interface ImportSafetyResult {
	limits: typeof IMPORT_LIMITS;
	warnings: string[];
	hardWarnings: string[];
	hasHardWarnings: boolean;
	hasWarnings: boolean;
}

export function evaluateImportSafetyLimits(
	metrics: ImportMetrics,
	sourceType: "files" | "zip" = "files",
	limits = IMPORT_LIMITS,
): ImportSafetyResult {
	const files = metrics.totalFiles ?? 0;
	const entries = sourceType === "zip" ? (metrics.totalEntries ?? 0) : 0;
	const largestMB = (metrics.maxSingleFileSizeBytes ?? 0) / MB;
	const totalGB = (metrics.totalSizeBytes ?? 0) / GB;
	const depth = metrics.maxDepth ?? 0;

	const soft: [value: number, limit: number, text: string, shown?: string][] = [
		[files, limits.maxFilesSoftWarning, "Viele Dateien erkannt"],
		[entries, limits.maxZipEntriesSoftWarning, "Viele ZIP-Entries erkannt"],
		[
			largestMB,
			limits.maxSingleFileSizeWarningMB,
			"Sehr große Einzeldatei erkannt",
			`${largestMB.toFixed(1)} MB > ${limits.maxSingleFileSizeWarningMB} MB`,
		],
		[
			totalGB,
			limits.maxTotalImportSizeWarningGB,
			"Große Gesamtmenge erkannt",
			`${totalGB.toFixed(2)} GB > ${limits.maxTotalImportSizeWarningGB} GB`,
		],
		[
			depth,
			limits.maxFolderDepthWarning,
			"Tiefe Ordnerstruktur erkannt",
			`Depth ${depth} > ${limits.maxFolderDepthWarning}`,
		],
	];
	const hard: typeof soft = [
		[files, limits.maxFilesHardWarning, "Sehr viele Dateien erkannt"],
		[entries, limits.maxZipEntriesHardWarning, "Sehr viele ZIP-Entries erkannt"],
	];
	const exceeded = (checks: typeof soft) =>
		checks
			.filter(([value, limit]) => value > limit)
			.map(([value, limit, text, shown = `${value} > ${limit}`]) => `${text} (${shown}).`);

	const warnings = exceeded(soft);
	const hardWarnings = exceeded(hard);
	return {
		limits,
		warnings,
		hardWarnings,
		hasHardWarnings: hardWarnings.length > 0,
		hasWarnings: warnings.length + hardWarnings.length > 0,
	};
}
