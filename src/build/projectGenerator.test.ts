import { readdirSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { buildPlanFromProject } from "../build-plan/buildPlanFromProject.ts";
import { tell } from "../core/messages.ts";
import { createProjectModel } from "../core/project/projectModel.ts";
import { createSongModel } from "../core/project/songModel.ts";
import { existsInGigLoom } from "../services/projectFiles.ts";
import { type ExportOptions, generateProjectArtifacts } from "./projectGenerator.ts";
import { runLocalVerifyScan } from "./records/verifyScan.ts";

const OPTIONS: ExportOptions = {
	loudnessGainsBySongId: null,
	ltcFps: null,
	useAudioEngine: false,
	withMidiDevices: false,
	onProgress: () => {
		throw new Error("The window is gone.");
	},
};
let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
});

test("a project whose template is gone gets everything but a set", () => {
	const song = createSongModel({ name: "Home", bpm: 120, durationSeconds: 60 });
	const project = createProjectModel({
		name: "Tour",
		templateSettings: { templatePath: join(folder, "gone.als"), templateName: "Mine" },
		setlist: { id: "setlist", name: "Tour", songs: [song], order: [] },
	});
	const built = generateProjectArtifacts(folder, project, buildPlanFromProject(project), OPTIONS);
	const projectPath = join(folder, "Tour");
	expect(built).toMatchObject({ projectPath, targetAlsPath: null, buildStatus: "assisted_only" });
	expect(built.blockers).toEqual([tell("template_not_found")]);
	expect(readdirSync(projectPath).filter((name) => name.endsWith(".als"))).toEqual([]);
	expect(existsInGigLoom(projectPath, "lane-assignment-plan.json")).toBe(true);
	// That one is written by whoever asks for the export.
	const blockers = ["GigLoom/project.gigloom.json fehlt."];
	expect(runLocalVerifyScan({ projectPath }).blockers).toEqual(blockers);
});

test("a template whose verification found blockers stops an export, unless the user takes the risk", () => {
	const project = createProjectModel({
		name: "Tour",
		templateSettings: { templatePath: join(folder, "gone.als"), templateName: null },
	});
	const plan = { ...buildPlanFromProject(project), blockers: [] };
	const build = (overrideUsed: boolean) => {
		const templateVerifyReport = { status: "blocker", overrideUsed };
		return generateProjectArtifacts(folder, { ...project, templateVerifyReport }, plan, OPTIONS);
	};
	expect(build(false)).toMatchObject({ projectPath: null, blockers: [tell("template_verify_blocked")] });
	expect(readdirSync(folder)).toEqual([]);
	expect(build(true)).toMatchObject({ projectPath: join(folder, "Tour"), buildStatus: "assisted_only" });
});
