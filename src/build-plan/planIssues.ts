import { createIssue, type Issue } from "../core/issues.ts";

/** What an issue is about. The page shows the name, and the remedy, below the message. */
export type IssueSubject = Pick<Issue, "entityType" | "entityId" | "entityName"> &
	Partial<Pick<Issue, "details">>;

/** An issue and the condition under which it arises. Codes of the issue catalog bring their own remedy. */
export type IssueRow = readonly [
	applies: boolean,
	create: typeof createWarning,
	code: string,
	message: string,
	suggestion?: string,
];

export function createWarning(code: string, message: string, suggestion?: string): Issue {
	return createIssue(code, { severity: "warning", message, suggestion, source: "build_plan" });
}

export function createBlocker(code: string, message: string, suggestion?: string): Issue {
	return createIssue(code, { severity: "blocker", message, suggestion, source: "build_plan" });
}

export function findIssues(rows: readonly IssueRow[], subject?: IssueSubject): Issue[] {
	return rows
		.filter(([applies]) => applies)
		.map(([, create, ...texts]) => ({ ...create(...texts), ...subject }));
}
