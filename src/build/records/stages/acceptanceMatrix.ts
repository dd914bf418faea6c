import type { FileIdentity } from "../setScans.ts";

/** Every check that a build made, for support. A failed one does not stop the build. */
export interface AcceptanceMatrix extends FileIdentity {
	runId: string;
	projectPath: string;
	currentStage: string;
	completedStages: readonly string[];
	blockedStage: string | null;
	/** "partial" also for a whole set that the user has checked: the checks cannot know what it sounds like. */
	overallStatus: "partial" | "blocked" | "failed";
	checks: readonly AcceptanceCheck[];
	summary: { pass: number; fail: number; warn: number; skipped: number };
	reportGeneratedAt: string;
}

export interface AcceptanceCheck extends StageCheck {
	stage: string;
	required: boolean;
	actual: unknown;
	/** Why it is not required. */
	reason: string | null;
	sourceReport: null;
	evidenceType: "CODE_EXISTS";
}

/** A check as its stage makes it. */
export interface StageCheck {
	id: string;
	status: "pass" | "fail" | "not_applicable";
	expected: unknown;
	observed: unknown;
	failureCode: string | null;
	reason?: string | null;
}

export function check(
	id: string,
	expected: unknown,
	observed: unknown,
	failureCode: string | null = null,
	passed = observed === expected,
): StageCheck {
	return { id, status: passed ? "pass" : "fail", expected, observed, failureCode };
}

/** A check that says nothing about this build. */
export function notRequired(row: StageCheck, reason: string): StageCheck {
	return { ...row, status: "not_applicable", failureCode: null, reason };
}

/** The members of a report that must have this value, each with the code of its failure. */
export function checkMembers<Report extends object>(
	report: Report,
	expected: boolean,
	failureCodes: { readonly [Member in keyof Report]?: string },
): StageCheck[] {
	const observed = new Map<string, unknown>(Object.entries(report));
	return Object.entries<string | undefined>(failureCodes).map(([member, failureCode]) =>
		check(member, expected, observed.get(member), failureCode),
	);
}

/** What holds by the way a stage works, each with the code that its failure would have. */
export function passed(failureCodes: Readonly<Record<string, string>>): StageCheck[] {
	return Object.entries(failureCodes).map(([id, failureCode]) => check(id, true, true, failureCode));
}

export function createAcceptanceCheck(stage: string, row: StageCheck): AcceptanceCheck {
	const { id, status, expected, observed, failureCode, reason = null } = row;
	return {
		id,
		stage,
		required: status !== "not_applicable",
		status,
		expected,
		observed,
		actual: observed,
		failureCode,
		reason,
		sourceReport: null,
		evidenceType: "CODE_EXISTS",
	};
}

export function summarizeChecks(checks: readonly AcceptanceCheck[]): AcceptanceMatrix["summary"] {
	const count = (wanted: StageCheck["status"]) => checks.filter(({ status }) => status === wanted).length;
	return { pass: count("pass"), fail: count("fail"), warn: 0, skipped: count("not_applicable") };
}
