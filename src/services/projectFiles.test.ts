import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { resolveLegacyPath, resolveWritePath } from "../core/project/projectLayout.ts";
import { existsInGigLoom, readJsonFromGigLoom, resolveDebugDir } from "./projectFiles.ts";

let project: string;
beforeEach(() => {
	project = temporaryFolder(onTestFinished);
});

function write(path: string, text: string) {
	mkdirSync(dirname(path), { recursive: true });
	writeFileSync(path, text);
}

test("a plan is found in the old place until a build has written the new one", () => {
	const name = "timeline-plan.json";
	expect(readJsonFromGigLoom(project, name)).toBeNull();
	write(resolveLegacyPath(project, name), '"old"');
	expect(readJsonFromGigLoom(project, name)).toBe("old");
	write(resolveWritePath(project, name), '"new"');
	expect(readJsonFromGigLoom(project, name)).toBe("new");
});

test("a broken file exists, and reading it says so", () => {
	write(resolveWritePath(project, "sync-state.json"), "");
	expect(existsInGigLoom(project, "sync-state.json")).toBe(true);
	expect(() => readJsonFromGigLoom(project, "sync-state.json")).toThrow();
});

test("the snapshots of an older project are found where it kept them", () => {
	const hidden = resolveDebugDir(project);
	expect(hidden).toBe(join(project, "GigLoom", ".build", "debug"));
	mkdirSync(join(project, "GigLoom", "debug"), { recursive: true });
	expect(resolveDebugDir(project)).toBe(join(project, "GigLoom", "debug"));
	mkdirSync(hidden, { recursive: true });
	expect(resolveDebugDir(project)).toBe(hidden);
});
