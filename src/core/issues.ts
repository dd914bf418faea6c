import { groupBy } from "./groupBy.ts";
import { nowIso } from "./ids.ts";
import { isRecord } from "./isRecord.ts";
import { getIssueDefinition, ISSUE_SEVERITY, type IssueDefinition } from "./issueCatalog.ts";
import { fillRecord, type RecordInput } from "./records.ts";

/** A finding of planning, a check or a verification, as plans and reports store it. */
export interface Issue {
	id: string;
	code: string;
	category: string;
	/** One of `ISSUE_SEVERITY`; reports from elsewhere may bring others, which are kept. */
	severity: string;
	title: string;
	message: string;
	suggestion: string;
	entityType: string | null;
	entityId: string | null;
	entityName: string | null;
	/** Who raised the finding. */
	source: string;
	createdAt: string;
	details: Record<string, unknown> | null;
	userFixable: boolean;
}

export interface IssueCounts {
	info: number;
	warnings: number;
	blockers: number;
	total: number;
}

/** Anything that says how serious it is. */
interface Graded {
	severity?: string | null;
}

/** An issue for a code; what the overrides leave open comes from the catalog. */
export function createIssue(code: string, overrides: RecordInput<Issue> = {}): Issue {
	const definition = getIssueDefinition(code) ?? {
		code,
		category: "general",
		defaultSeverity: ISSUE_SEVERITY.WARNING,
		title: code,
		defaultMessage: code,
		suggestion: "",
		owner: "build_plan",
		userFixable: true,
	};
	return issueOf(definition, overrides);
}

function issueOf(definition: IssueDefinition, overrides: RecordInput<Issue>): Issue {
	const defaults: Issue = {
		id: makeIssueId(),
		code: definition.code,
		category: definition.category,
		severity: definition.defaultSeverity,
		title: definition.title,
		message: definition.defaultMessage,
		suggestion: definition.suggestion,
		entityType: null,
		entityId: null,
		entityName: null,
		source: definition.owner,
		createdAt: nowIso(),
		details: null,
		userFixable: definition.userFixable,
	};
	return fillRecord(defaults, { ...overrides, code: definition.code });
}

function makeIssueId(): string {
	const random = Math.floor(Math.random() * 0x1000000);
	return `issue_${Date.now()}_${random.toString(16).padStart(6, "0")}`;
}

/** An issue from an issue, a partial record or a plain text; null from nothing. */
export function normalizeIssue(issueLike: unknown): Issue | null {
	if (!issueLike) return null;
	if (typeof issueLike === "string") {
		return createIssue("build_invalid_mapping", { message: issueLike, source: "build_plan" });
	}
	const found = isRecord(issueLike) ? issueLike : {};
	const code = textOf(found.code);
	const definition = (code !== null && getIssueDefinition(code)) || {
		code: code ?? "unknown_issue",
		category: "general",
		defaultSeverity: textOf(found.level) ?? ISSUE_SEVERITY.WARNING,
		title: code ?? "Issue",
		defaultMessage: JSON.stringify(issueLike),
		suggestion: "",
		owner: "unknown",
		userFixable: true,
	};
	return issueOf(definition, {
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

/** The three severities always have their list; an issue without severity counts as a warning. */
export function groupIssuesBySeverity<Item extends Graded>(issues: readonly Item[]): Map<string, Item[]> {
	const empty = Object.values(ISSUE_SEVERITY).map((severity): [string, Item[]] => [severity, []]);
	return new Map([...empty, ...groupBy(issues, ({ severity }) => severity ?? ISSUE_SEVERITY.WARNING)]);
}

export function countIssues(issues: readonly Graded[]): IssueCounts {
	const groups = groupIssuesBySeverity(issues);
	const count = (severity: string) => groups.get(severity)?.length ?? 0;
	return {
		info: count(ISSUE_SEVERITY.INFO),
		warnings: count(ISSUE_SEVERITY.WARNING),
		blockers: count(ISSUE_SEVERITY.BLOCKER),
		total: issues.length,
	};
}

export function hasBlockers(issues: readonly Graded[] | null | undefined): boolean {
	return (issues ?? []).some((issue) => issue.severity === ISSUE_SEVERITY.BLOCKER);
}
