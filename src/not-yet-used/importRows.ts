import { clamp } from "../core/clamp.ts";
import type { ImportedStem } from "../import/importPipeline.ts";

// Waits for a list of all imported files.

export interface ImportRowsPage<Row> {
	rows: Row[];
	page: number;
	pageSize: number;
	total: number;
	totalPages: number;
	start: number;
	end: number;
}

/** Imported stems by kind of row and by a text that their names, song or role hold. */
export function filterImportRows(
	stems: readonly ImportedStem[],
	{ type = "all", query = "" }: { type?: "all" | "warnings" | "ignored" | "blocked"; query?: string } = {},
): ImportedStem[] {
	// Ignored and blocked files never became stems.
	if (type === "ignored" || type === "blocked") return [];
	const wanted = query.trim().toLowerCase();
	return stems.filter((stem) => {
		if (type === "warnings" && !hasWarning(stem)) return false;
		const { originalFileName, songName, detectedRole, assignedStemSlot } = stem;
		return [originalFileName, songName, detectedRole, assignedStemSlot]
			.join(" ")
			.toLowerCase()
			.includes(wanted);
	});
}

function hasWarning({ reviewStatus, audioQuality }: ImportedStem): boolean {
	const warnings = audioQuality && "warnings" in audioQuality ? audioQuality.warnings : [];
	return reviewStatus === "needs_review" || (Array.isArray(warnings) && warnings.length > 0);
}

export function paginateImportRows<Row>(rows: readonly Row[], page = 1, pageSize = 100): ImportRowsPage<Row> {
	const size = Math.max(1, pageSize);
	const totalPages = Math.max(1, Math.ceil(rows.length / size));
	const shown = clamp(page, 1, totalPages);
	const start = (shown - 1) * size;
	const end = Math.min(start + size, rows.length);
	return {
		rows: rows.slice(start, end),
		page: shown,
		pageSize: size,
		total: rows.length,
		totalPages,
		start,
		end,
	};
}
