import { isRecord } from "../core/isRecord.ts";
import { getIssueDefinition } from "../core/issueCatalog.ts";
import { createIssue, type Issue } from "../core/issues.ts";
import { fillRecord } from "../core/records.ts";

// Waits, as its callers do, for a screen that shows the issues of all reports.

/** An issue from an issue, a partial record or a plain text; null from nothing. */
export function normalizeIssue(issueLike: unknown): Issue | null {
	if (!issueLike) return null;
	if (typeof issueLike === "string") {
		return createIssue("build_invalid_mapping", { message: issueLike, source: "build_plan" });
	}
	const found = isRecord(issueLike) ? issueLike : {};
	const code = textOf(found.code);
	const unlisted = {
		severity: textOf(found.level),
		title: code ?? "Issue",
		message: JSON.stringify(issueLike),
		source: "unknown",
	};
	const isListed = code !== null && getIssueDefinition(code);
	const issue = createIssue(code ?? "unknown_issue", isListed ? {} : unlisted);
	return fillRecord(issue, {
		id: textOf(found.id),
		category: textOf(found.category),
		severity: textOf(found.severity),
		title: textOf(found.title),
		message: textOf(found.message),
		suggestion: textOf(found.suggestion),
		entityType: textOf(found.entityType),
		entityId: textOf(found.entityId),
		entityName: textOf(found.entityName),
		source: textOf(found.source),
		createdAt: textOf(found.createdAt),
		details: isRecord(found.details) ? found.details : null,
		userFixable: typeof found.userFixable === "boolean" ? found.userFixable : null,
	});
}

function textOf(value: unknown): string | null {
	if (value === undefined || value === null) return null;
	return typeof value === "string" ? value : JSON.stringify(value);
}

export function normalizeIssues(list: readonly unknown[] | null | undefined): Issue[] {
	return (list ?? []).map(normalizeIssue).filter((issue) => issue !== null);
}
