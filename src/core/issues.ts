import { groupBy } from "./groupBy.ts";
import { nowIso } from "./ids.ts";
import { getIssueDefinition, ISSUE_SEVERITY } from "./issueCatalog.ts";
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
		category: "general",
		severity: ISSUE_SEVERITY.WARNING,
		title: code,
		message: code,
		suggestion: "",
		source: "build_plan",
		userFixable: true,
	};
	const defaults: Issue = {
		id: makeIssueId(),
		code,
		...definition,
		entityType: null,
		entityId: null,
		entityName: null,
		createdAt: nowIso(),
		details: null,
	};
	return fillRecord(defaults, { ...overrides, code });
}

function makeIssueId(): string {
	const random = Math.floor(Math.random() * 0x1000000);
	return `issue_${Date.now()}_${random.toString(16).padStart(6, "0")}`;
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
