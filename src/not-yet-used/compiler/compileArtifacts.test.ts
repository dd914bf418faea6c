/*
 * Checks what a refused compile leaves behind, using a project whose set is a copy of the bundled
 * template. Both the analysis and the report must be written although the stage fails.
 */
import { copyFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { readJsonFromGigLoom } from "../../services/projectFiles.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { writeReferenceSessionCompileArtifacts } from "./compileArtifacts.ts";

test("a stage that refuses is on record, and the project's set is as it was", () => {
	const projectPath = temporaryFolder(onTestFinished);
	const projectAlsPath = join(projectPath, "Show.als");
	const template = getBundledDefaultTemplateAssetPath();
	copyFileSync(template, projectAlsPath);
	// The project is new and holds no plan, which the locators stage needs, so it must refuse.
	const request = { projectPath, projectAlsPath, referenceAlsPath: template, stage: "locators" };
	const { ok, analysis } = writeReferenceSessionCompileArtifacts(request);
	const read = (name: string) => readJsonFromGigLoom(projectPath, name);
	expect(ok).toBe(false);
	expect(read("reference-session-compile-report.json")).toMatchObject({
		failureCode: "failed_missing_analysis_plan",
	});
	expect(read("reference-session-analysis.json")).toMatchObject({ trackCount: analysis.trackCount });
	// Compares bytes, so even a rewrite with equal content but different compression would be
	// noticed.
	expect(readFileSync(projectAlsPath).equals(readFileSync(template))).toBe(true);
});
