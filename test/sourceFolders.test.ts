/*
 * Reads every TypeScript file under src as text, finds its relative imports and compares the top
 * folders on both sides with their places in one list. Violations are collected, so a failure
 * shows them all at once.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";
import { expect, test } from "vitest";

/** In the order in which a show comes to be: a folder imports only from folders before it. */
const folders = [
	"core",
	"services",
	"live-set",
	"templates",
	"import",
	"analysis",
	"planning",
	"build-plan",
	"writers",
	"compiler",
	"build",
	"exports",
	"remote",
	"session",
	"main",
	"page",
	"not-yet-used",
];

/**
 * The groups are the word "type", the target of a static import and that of a dynamic one. A type
 * marked inside the braces does not set the first group.
 */
const importPattern =
	/^\s*(?:import|export)\s(type\s)?[^"';]*?from\s+"(\.[^"]+)"|\bimport\(\s*"(\.[^"]+)"\s*\)/gm;

function folderOf(path: string): string {
	return path.split("/")[0] ?? "";
}

test("a folder knows only the folders before it, and the page knows the main process by its types alone", () => {
	const source = join(import.meta.dirname, "../src");
	const files = readdirSync(source, { recursive: true, encoding: "utf8" }).filter((file) =>
		file.endsWith(".ts"),
	);
	const wrong: string[] = [];
	for (const file of files) {
		const from = folderOf(file);
		for (const [, typeOnly, fromTarget, dynamicTarget] of readFileSync(join(source, file), "utf8").matchAll(
			importPattern,
		)) {
			const target = normalize(join(dirname(file), fromTarget ?? dynamicTarget ?? ""));
			if (file.endsWith(".test.ts") && target.startsWith("../test/")) continue;
			const to = folderOf(target);
			const pageToMain = from === "page" && to === "main";
			const allowed = folders.indexOf(to) <= folders.indexOf(from) && (!pageToMain || Boolean(typeOnly));
			// An unlisted folder has index −1 and would pass as an early one, hence the two checks
			// for membership.
			if (!folders.includes(from) || !folders.includes(to) || !allowed) wrong.push(`${file} → ${target}`);
		}
	}
	expect(files.length).toBeGreaterThan(0);
	expect(wrong).toEqual([]);
});
