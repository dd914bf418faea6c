import { expect, test } from "vitest";
import { createIssue } from "../core/issues.ts";
import {
	collectIssuesFromState,
	filterIssues,
	getTopCriticalIssues,
	quickJumpForIssueCode,
	summarizeIssues,
} from "./issueCentre.ts";

test("gathers the issues of all reports, each once", () => {
	const overflow = createIssue("build_lane_overflow", { entityName: "Drums" });
	const issues = collectIssuesFromState({
		project: {
			buildPlan: { blockers: [overflow], schemaValidation: { issues: [overflow, null] } },
			rebuildPlan: { warnings: [{ code: "rebuild_required" }] },
		},
		desktop: {
			lastAcceptanceReport: { infos: ["Ein Hinweis"] },
			lastVerifyReport: {
				localChecks: [{ status: "OK" }, { status: "Failed" }, { id: "set", label: "Set", status: "warning" }],
			},
		},
	});
	expect(issues.map(({ code, severity, category }) => [code, severity, category])).toEqual([
		["build_lane_overflow", overflow.severity, overflow.category],
		["unknown_issue", "warning", "acceptance_report"],
		["rebuild_required", "warning", "rebuild_plan"],
		["verify_check", "blocker", "verify"],
		["set", "warning", "verify"],
	]);
	expect(issues[1]).toMatchObject({ message: "Ein Hinweis", source: "acceptance_report", userFixable: true });
	expect(collectIssuesFromState(null)).toEqual([]);
	expect(summarizeIssues(issues)).toMatchObject({ blockers: 1, infos: 0, total: 5 });
	expect(filterIssues(issues, { severity: "BLOCKER", query: " verify " })).toEqual([issues[3]]);
	expect(filterIssues(issues, { userFixable: "no", query: " " })).toEqual(
		issues.filter(({ userFixable }) => !userFixable),
	);
});

test("the most critical issues come first", () => {
	const issue = (code: string, severity: string, userFixable = true) =>
		createIssue(code, { severity, userFixable });
	const issues = [
		issue("other", "info"),
		issue("build_invalid_mapping", "BLOCKER"),
		issue("a", "blocker", false),
		issue("stem_file_unreadable", "blocker"),
		issue("b", "blocker"),
		issue("c", "strange"),
	];
	const codes = getTopCriticalIssues(issues).map(({ code }) => code);
	expect(codes).toEqual(["stem_file_unreadable", "build_invalid_mapping", "b", "a", "other"]);
	expect(getTopCriticalIssues(issues, 0)).toEqual([]);
	expect(quickJumpForIssueCode("build_lane_overflow")).toMatchObject({ templateTab: "lanes" });
	expect(quickJumpForIssueCode("constructor")).toBeNull();
});
