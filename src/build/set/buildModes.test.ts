import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { readShow } from "../../../test/readShow.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { buildPlanFromProject } from "../../build-plan/buildPlanFromProject.ts";
import { tell } from "../../core/messages.ts";
import { type BuildSettings, createProjectModel } from "../../core/project/projectModel.ts";
import { createSongModel } from "../../core/project/songModel.ts";
import { packAlsXml, readAlsXml } from "../../live-set/setFile.ts";
import { collectTopLevelTracks, findTrackByName } from "../../live-set/tracks.ts";
import { readJsonFromGigLoom } from "../../services/projectFiles.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { DEFAULT_TEMPLATE_PATH } from "../../templates/templatePathHints.ts";
import { generateProjectArtifacts } from "../projectGenerator.ts";

const LAST_SET = "the last set, mixed in Live";
let folder: string;
let projectPath: string;
let alsPath: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	projectPath = join(folder, "Tour");
	alsPath = join(projectPath, "Tour.als");
	mkdirSync(projectPath);
	writeFileSync(alsPath, LAST_SET);
	writeFileSync(stemPath(), wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * 16) }));
});

const stemPath = () => join(folder, "Drums.wav");

/** Exports a song that has two sections, of which the analysis was not sure. */
function exportSong(buildSettings: BuildSettings, templatePath: string | null = null) {
	const section = { confidence: 0.4, source: "audio" };
	const song = createSongModel({
		name: "Home",
		bpm: 120,
		durationSeconds: 16,
		sections: [
			{ ...section, name: "Verse", startSeconds: 0, endSeconds: 8 },
			{ ...section, name: "Chorus", startSeconds: 8, endSeconds: 16 },
		],
		stemAssignments: [assignStem(stemPath(), { songName: "Home" })],
	});
	const setlist = { id: "setlist", name: "Tour", songs: [song], order: [] };
	const project = createProjectModel({
		name: "Tour",
		setlist,
		buildSettings,
		...(templatePath && { templateSettings: { templatePath, templateName: null } }),
	});
	return generateProjectArtifacts(folder, project, buildPlanFromProject(project), {
		loudnessGainsBySongId: null,
		ltcFps: null,
		useAudioEngine: false,
		withMidiDevices: false,
		onProgress: () => {},
	});
}

/** The tracks with clips, and what else tells how far a build went. */
function listContents(): string[] {
	const { locators, tempo, timeSignature, ...clips } = readShow(alsPath);
	const hasSoundcheck = readAlsXml(alsPath).includes('Value="SOUNDCHECK"');
	return [
		...(hasSoundcheck ? ["SOUNDCHECK"] : []),
		...(locators.length > 0 ? ["locators"] : []),
		...Object.keys(clips).toSorted(),
	];
}

const STEMS = ["8 LTC TIMECODE", "Drums 1"];
const SHOW = ["SOUNDCHECK", "locators", ...STEMS, "Guide +GUIDE", "SECTIONS +CC"];

test.each<[BuildSettings, string[]]>([
	[{ fullBuildMode: "structure_only" }, ["SOUNDCHECK"]],
	[{ fullBuildMode: "locators_only" }, ["SOUNDCHECK", "locators"]],
	[{ fullBuildMode: "audio_clips_only" }, ["SOUNDCHECK", "locators", ...STEMS]],
	[{ fullBuildMode: "mvp_local" }, ["locators", ...STEMS]],
	[{ fullBuildMode: "midi_clips_only" }, ["SOUNDCHECK", "locators", ...STEMS, "SECTIONS +CC"]],
	[{ fullBuildMode: "automation_only" }, SHOW],
	[{ fullBuildMode: "full_until_next_manual_verify" }, SHOW],
	[{ fullBuildMode: "full_with_dev_overrides" }, SHOW],
	[{ simpleAlsAction: false }, ["SOUNDCHECK"]],
])("a build with %j gives the set what it says, and keeps the last one", (settings, contents) => {
	const manualVerify = { verifiedByAbleton: true, verifiedStage: "midi_clips" };
	const { buildStatus, targetAlsPath, blockers } = exportSong({ ...settings, manualVerify });
	expect({ buildStatus, targetAlsPath, blockers }).toEqual({
		buildStatus: contents === SHOW ? "generated_with_real_als" : "generated_with_template_copy",
		targetAlsPath: alsPath,
		blockers: [],
	});
	expect(listContents()).toEqual(contents);
	const [backup = ""] = readdirSync(join(projectPath, "Backups"));
	expect(readFileSync(join(projectPath, "Backups", backup), "utf8")).toBe(LAST_SET);
});

test("a set for a local trial must not keep a soundcheck", () => {
	const reference = readAlsXml(getBundledDefaultTemplateAssetPath());
	const soundcheck = findTrackByName(collectTopLevelTracks(reference), "SOUNDCHECK");
	if (!soundcheck) throw new Error("The template has lost its soundcheck.");
	const { start, xml } = soundcheck;
	const referenceAlsPath = join(folder, "Two soundchecks.als");
	writeFileSync(referenceAlsPath, packAlsXml(reference.slice(0, start) + xml + reference.slice(start)));
	exportSong({ fullBuildMode: "mvp_local", referenceAlsPath });
	expect(readJsonFromGigLoom(projectPath, "als-write-report.json")).toMatchObject({
		blockedStage: "structure_clean",
		failureCode: "failed_mvp_soundcheck_not_removed",
	});
	expect(readJsonFromGigLoom(projectPath, "structure-clean-report.json")).toMatchObject({
		removedSoundcheckTrackCount: 12,
		soundcheckGroupPresentInFinalAls: true,
		failedBecauseSoundcheckPresent: true,
	});
	expect(readFileSync(alsPath, "utf8")).toBe(LAST_SET);
});

test("an analysis alone leaves the set as it is", () => {
	expect(exportSong({ fullBuildMode: "analysis_only" }).buildStatus).toBe("generated_with_template_copy");
	expect(readFileSync(alsPath, "utf8")).toBe(LAST_SET);
	expect(readJsonFromGigLoom(projectPath, "acceptance-matrix.json")).toMatchObject({
		overallStatus: "partial",
		completedStages: ["analysis"],
		summary: { fail: 0, skipped: 7 },
	});
	// Its copies of the stems are gone again.
	for (const record of ["build-manifest.json", "asset-copy-report.json"]) {
		expect(readJsonFromGigLoom(projectPath, record)).toMatchObject({ copiedAssets: [] });
	}
});

test("a damaged template never takes the place of a set", () => {
	const templatePath = join(folder, "Template.als");
	writeFileSync(templatePath, Uint8Array.of(0x1f, 0x8b, 8));
	expect(exportSong({ simpleAlsAction: false }, templatePath)).toMatchObject({
		buildStatus: "failed",
		blockers: [tell("template_damaged")],
		targetAlsPath: alsPath,
	});
	expect(readFileSync(alsPath, "utf8")).toBe(LAST_SET);
});

const verified = (verifiedStage: string) => ({ manualVerify: { verifiedByAbleton: true, verifiedStage } });
const STEP_BY_STEP = { fullBuildMode: "full_until_next_manual_verify" };

test.each<[BuildSettings, "built" | "failed", string | null, string | null]>([
	[{}, "built", "manual_verify_final", "failed_final_not_verified"],
	[verified("final"), "built", null, null],
	[STEP_BY_STEP, "built", "manual_verify_structure", "failed_structure_not_verified"],
	[{ fullBuildMode: "unknown" }, "built", "manual_verify_structure", "failed_structure_not_verified"],
	[
		{ ...STEP_BY_STEP, ...verified("structure_repair") },
		"built",
		"manual_verify_locators",
		"failed_locators_not_verified",
	],
	[
		{ ...STEP_BY_STEP, ...verified("locators") },
		"built",
		"manual_verify_audio_clips",
		"failed_audio_clips_not_verified",
	],
	[
		{ fullBuildMode: "midi_clips_only", ...verified("locators") },
		"failed",
		"manual_verify_audio_clips",
		"failed_audio_clips_not_verified",
	],
	[{ allowUnverifiedLocatorWrite: false }, "failed", "locators", "failed_structure_not_verified"],
	[{ allowUnverifiedClipWrite: false }, "failed", "audio_clips", "failed_clip_stage_prerequisites"],
	[{ allowUnverifiedMidiWrite: false }, "failed", "midi_clips", "failed_midi_stage_prerequisites"],
	[
		{ allowUnverifiedAutomationWrite: false },
		"failed",
		"automation",
		"failed_automation_stage_prerequisites",
	],
	[
		{ allowUnverifiedClipWrite: false, ...verified("automation") },
		"built",
		"manual_verify_final",
		"failed_final_not_verified",
	],
	[{ referenceBuildStage: "clips" }, "failed", "structure_clean", "failed_structure_not_verified"],
	[{ playbackProfileId: "OTHER" }, "failed", "structure_clean", "failed_gold_profile_not_propagated"],
])("a build with %j is %s and stops at %s", (settings, outcome, blockedStage, failureCode) => {
	const { buildStatus, blockers } = exportSong(settings);
	expect(readJsonFromGigLoom(projectPath, "als-write-report.json")).toMatchObject({
		blockedStage,
		failureCode,
	});
	const hasFailed = outcome === "failed";
	expect([buildStatus === "failed", blockers.length > 0]).toEqual([hasFailed, hasFailed]);
	expect(readFileSync(alsPath, "utf8") === LAST_SET).toBe(hasFailed);
});

test("a build follows its threshold for sections, and files whose reference set and trace it was given", () => {
	const runtimeTrace = { caller: "console" };
	exportSong({ sectionConfidenceThreshold: 0.3, referenceAlsPath: DEFAULT_TEMPLATE_PATH, runtimeTrace });
	expect(readShow(alsPath)).toMatchObject({ "SECTIONS +CC": ["4–20 Verse: 1", "20–36 Chorus: 1"] });
	const profile = readJsonFromGigLoom(projectPath, "reference-playback-profile.json");
	expect(profile).toMatchObject({ status: "ok", supportedForBuild: { groupStructure: true } });
	const trace = readJsonFromGigLoom(projectPath, "runtime-trace.json");
	expect(trace).toMatchObject({ runtimePayload: runtimeTrace });
});
