import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { resolveDebugDir } from "./projectFolders.ts";

test("the snapshots of an older project are found where it kept them", () => {
	const project = temporaryFolder(onTestFinished);
	const hidden = resolveDebugDir(project);
	expect(hidden).toBe(join(project, "GigLoom", ".build", "debug"));
	mkdirSync(join(project, "GigLoom", "debug"), { recursive: true });
	expect(resolveDebugDir(project)).toBe(join(project, "GigLoom", "debug"));
	mkdirSync(hidden, { recursive: true });
	expect(resolveDebugDir(project)).toBe(hidden);
});
