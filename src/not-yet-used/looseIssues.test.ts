import { expect, test } from "vitest";
import { normalizeIssue, normalizeIssues } from "./looseIssues.ts";

test.each([
	["Kick.wav fehlt", { code: "build_invalid_mapping", severity: "blocker", message: "Kick.wav fehlt" }],
	[
		{ level: "blocker", message: "Kaputt" },
		{ code: "unknown_issue", severity: "blocker", title: "Issue", message: "Kaputt", source: "unknown" },
	],
	[
		{ code: "manifest_missing", level: "info" },
		{ severity: "warning", title: "Manifest fehlt" },
	],
	[
		{ code: "own_code", songs: 2 },
		{ title: "own_code", message: '{"code":"own_code","songs":2}' },
	],
])("%j becomes a whole issue", (issueLike, expected) => {
	const issue = normalizeIssue(issueLike);
	expect(issue).toMatchObject(expected);
	expect(normalizeIssue(issue)).toEqual(issue);
});

test("a list loses what is no issue", () => {
	expect(normalizeIssues([null, "Fehler", "", { message: "Hinweis" }])).toHaveLength(2);
});
