import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { resolveLegacyPath, resolveWritePath } from "../core/project/projectLayout.ts";
import { existsInGigLoom, readJsonFromGigLoom } from "./projectFiles.ts";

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
