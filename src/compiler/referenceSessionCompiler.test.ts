/*
 * Runs the compiler on real files, with the bundled template as the reference set. The tests cover
 * refusals before anything is written, a clean structure, a set with a device left over, and the
 * plans that each filling stage asks for. They share one project folder and build on each other:
 * the first needs it to be absent, the structure test creates it, and the later ones write into
 * it. They must therefore run in the given order.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { planShow } from "../../test/plannedShow.ts";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import { writeJson } from "../import/projectFs.ts";
import { createOpenSets } from "../live-set/openSets.ts";
import { packAlsXml, readAlsXml } from "../live-set/setFile.ts";
import { sha256 } from "../services/digest.ts";
import { getBundledDefaultTemplateAssetPath } from "../templates/bundledDefaultTemplate.ts";
import { type CompileRequest, compileReferenceSession } from "./referenceSessionCompiler.ts";

const referenceAlsPath = getBundledDefaultTemplateAssetPath();
/**
 * Switches on the options for unverified writes, so that the last test is about missing plans and
 * not about these permissions.
 */
const ALLOW_ALL = {
	allowUnverifiedClipWrite: true,
	allowUnverifiedMidiWrite: true,
	allowUnverifiedAutomationWrite: true,
};
/**
 * Only a path so far: the temporary folder exists, but "Show" inside it does not. The first test
 * relies on that.
 */
const project = join(temporaryFolder(afterAll), "Show");
const projectAlsPath = join(project, "Show.als");

test("what speaks against a set comes back as a code, and no folder is made", () => {
	const missing = join(project, "none.als");
	// One request for each outcome below, in the same order. The third names no stage and so falls
	// back to the inspection, which needs no project path and ends without a failure code. The
	// last has its paths but no plans.
	const outcomes = [
		{ stage: "structure_clean", referenceAlsPath: missing, projectAlsPath },
		{ stage: "structure_clean", referenceAlsPath },
		{ referenceAlsPath },
		{ stage: "locators", referenceAlsPath, projectAlsPath },
	].map((request) => compileReferenceSession(request).report.failureCode);
	expect(outcomes).toEqual([
		"failed_reference_analysis",
		"failed_project_als_path_missing",
		null,
		"failed_missing_analysis_plan",
	]);
	// The refused stages had a project path to write to, so this shows that they stop before they
	// make its folder.
	expect(existsSync(project)).toBe(false);
});

test("the structure stage replaces the project's set by a clean copy of the reference set", () => {
	// Handed to the compiler and kept here, so that the text it holds after the write can be
	// compared with the file.
	const sets = createOpenSets();
	const { ok, report, analysis } = compileReferenceSession({
		stage: "structure_clean",
		referenceAlsPath,
		projectAlsPath,
		defaultAlsPath: referenceAlsPath,
		options: { projectName: "Sommer" },
		sets,
	});
	expect(ok).toBe(true);
	expect(report).toMatchObject({
		referenceTrackCount: analysis.trackCount,
		generatedTrackCount: analysis.trackCount,
		generatedGroupTrackCount: 13,
		generatedMidiTrackCount: 10,
		remainingAutomationEventCount: 0,
		remainingDeviceCount: 0,
		soundcheckGroupPresentInFinalAls: true,
		validationStatus: "ok",
		finalFileHash: sha256(readFileSync(projectAlsPath)),
		finalFileEqualsDefault: false,
	});
	// The shared text must match what a fresh read of the file gives, since a following stage goes
	// on with the shared one.
	expect(sets.read(projectAlsPath).xml).toBe(readAlsXml(projectAlsPath));
	expect(existsSync(resolveWritePath(project, "project-after-write.xml"))).toBe(true);
});

test("a set that still holds devices after cleaning is reported, and left for a look at it", () => {
	const withDevice = join(project, "reference.als");
	// The Eq8 tag has no closing tag. The test counts on it still being there after the cleaning,
	// to be reported as one remaining device.
	const device = "<AudioTrack><Eq8></AudioTrack>";
	writeFileSync(withDevice, packAlsXml(`<LiveSet><Tracks>${device}</Tracks></LiveSet>`));
	const { ok, report } = compileReferenceSession({
		stage: "structure_clean",
		referenceAlsPath: withDevice,
		projectAlsPath,
	});
	expect([ok, report.failureCode, report.blockers]).toEqual([
		false,
		"failed_forbidden_device_present",
		["forbidden devices remaining after clean: 1"],
	]);
	// The set is written although the result is not ok, so a failure code does not mean that the
	// project's file is untouched.
	expect(readAlsXml(projectAlsPath)).toContain(device);
});

test("a stage takes plans one by one, and names those that neither its caller nor the project has", () => {
	// Takes four plans out of the planned show, so that `plans` lacks them and each call below can
	// hand back just those it wants. The lane plan is the exception: it goes into the options of
	// every call.
	const { timelinePlan, laneAssignmentPlan, stemDeepAnalysis, tempoPlan, ...plans } = planShow([{}]);
	const compile = (stage: string, given: CompileRequest) => {
		const options = { laneAssignmentPlan, ...ALLOW_ALL, ...given.options };
		// `given` comes after `plans` so that a call can override them. `options` comes last,
		// since the options in `given` would otherwise replace the merged ones and lose the lane
		// plan.
		const request = { stage, referenceAlsPath, projectAlsPath, ...plans, ...given, options };
		const { failureCode, audioStagePrerequisiteFailures: missing } = compileReferenceSession(request).report;
		// The failure code comes first and the names of missing inputs follow, so a plain [null]
		// means that the stage succeeded with nothing missing.
		return [failureCode, ...missing];
	};
	expect(compile("audio_clips", {})).toEqual([
		"failed_clip_stage_prerequisites",
		...["timeline_missing", "tempo_plan_missing", "stem_deep_analysis_missing"],
	]);
	// The tempo plan alone is not enough for automation. The list of missing names belongs to the
	// audio stage and stays empty here, so only the code is left.
	expect(compile("automation", { tempoPlan })).toEqual(["failed_automation_stage_prerequisites"]);
	const timing = { timeline: timelinePlan, tempoPlan };
	// Of the plans taken out above, only the stem analysis is still absent in this call.
	expect(compile("midi_clips", timing)).toEqual(["failed_midi_stage_prerequisites"]);
	expect(compile("automation", timing)).toEqual([null]);

	// Now the analysis lies in the project's folder. The request below still does not carry it, so
	// its success shows that the stage found the file.
	writeJson(resolveWritePath(project, "stem-deep-analysis.json"), stemDeepAnalysis);
	expect(compile("audio_clips", timing)).toEqual([null]);
});
