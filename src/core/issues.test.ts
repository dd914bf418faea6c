import { expect, test } from "vitest";
import { countIssues, createIssue, hasBlockers } from "./issues.ts";

test("an issue takes from the catalog what its producer leaves open", () => {
	expect(createIssue("build_no_songs", { message: "", entityName: "Tour", title: null })).toEqual({
		id: expect.stringMatching(/^issue_\d+_[0-9a-f]{6}$/),
		code: "build_no_songs",
		category: "build_plan",
		severity: "blocker",
		title: "Keine Songs",
		message: "",
		suggestion: "Songs importieren und Mapping prüfen.",
		entityType: null,
		entityId: null,
		entityName: "Tour",
		source: "build_plan",
		createdAt: expect.stringMatching(/^\d{4}-.*Z$/),
		details: null,
		userFixable: true,
	});
	expect(createIssue("build_plan_internal_error").userFixable).toBe(false);
	expect(createIssue("constructor")).toMatchObject({ category: "general", title: "constructor" });
});

test("lists are counted by severity, and a foreign severity only in the total", () => {
	const issues = [{ severity: "blocker" }, { severity: "Blocker" }, {}];
	expect(countIssues(issues)).toEqual({ info: 0, warnings: 1, blockers: 1, total: 3 });
	expect(hasBlockers(issues)).toBe(true);
	expect(hasBlockers(issues.slice(1))).toBe(false);
});
