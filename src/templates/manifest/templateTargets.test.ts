/*
 * Checks `resolveTarget` against a table of required names, available names and expected matches,
 * then with alias tables passed in.
 */
import { expect, test } from "vitest";
import { resolveTarget } from "./templateTargets.ts";

// The rows cover an exact name beating an earlier alias, aliases not working in reverse, inherited
// object keys such as "constructor", and names made of separators alone.
test.each([
	["11 CLICK", ["11_click"], "exact", "11_click"],
	["CUE", ["Guide", "Cue"], "exact", "Cue"],
	["CUE", ["Guide Cue", "Guide"], "alias", "Guide Cue"],
	["click", ["", "Click-Track"], "alias", "Click-Track"],
	["LISTEN-BUS", ["Ｍonitor"], "alias", "Ｍonitor"],
	["MAIN VOCALS", ["Lead"], "alias", "Lead"],
	["LEAD", ["MAIN VOCALS"], "none", null],
	["constructor", ["toString"], "none", null],
	["_-_", ["", " "], "none", null],
])("%s among %j: %s", (required, available, matchType, resolvedTargetName) => {
	expect(resolveTarget(required, available)).toMatchObject({ matchType, resolvedTargetName });
});

test("a template's own table replaces the built-in names", () => {
	expect(resolveTarget("CUE", ["Guide"], {}).resolved).toBe(false);
	expect(resolveTarget("CUE", ["Ansage"], { Cue: ["Ansage"] }).resolved).toBe(true);
});
