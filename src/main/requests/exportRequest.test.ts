import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { buildPlanFromProject } from "../../build-plan/buildPlanFromProject.ts";
import { DEFAULT_SETTINGS } from "../../core/appSettings.ts";
import { buildProjectModel } from "../../planning/setlist/exportModel.ts";
import { createProjectSettings, createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { setUserDataDir } from "../../services/settings.ts";
import { pushes, requests } from "../bridge.ts";
import { startNodeProcess } from "../desktop/browserHost/childProcess.ts";
import { unfinishedWork } from "../unfinishedWork.ts";
import { planLoudness, registerExportRequests } from "./exportRequest.ts";
import { registerProjectFolderRequests } from "./projectFolders.ts";

const desk = createRequestDesk();
registerProjectFolderRequests(desk);
registerExportRequests({ ...desk, startProcess: startNodeProcess });

const home = temporaryFolder(afterAll);
beforeAll(() => {
	setUserDataDir(home);
	setApplicationFolders({ userData: home, documents: home });
});

test("an export ends with a set and the page's project file, also when nobody waits for it", async () => {
	const stem = join(home, "Drums.wav");
	writeFileSync(stem, wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * 4) }));
	const created = await desk.ask(requests.createNewProject, { projectName: "Tour", parentFolder: home });
	if (!created.ok) throw new Error(created.message);
	const { projectPath } = created;
	const saved = { id: "tour", name: "Tour", settings: createProjectSettings({ songGapBars: 7 }), songs: [] };
	await desk.ask(requests.saveProject, { projectPath, project: saved });

	const stems = [{ id: "drums", fileName: "Drums.wav", path: stem, role: "Drums" }];
	const songs = [createSetlistSong({ name: "Intro", bpm: 120, durationSeconds: 4, stems })];
	const project = buildProjectModel({ ...saved, songs, routingConfig: null });
	const payload = {
		outputRoot: projectPath,
		project,
		buildPlan: buildPlanFromProject(project),
		loudnessSourcesBySongId: null,
	};
	const exported = desk.ask(requests.generateProjectFolder, payload);
	await expect(desk.ask(requests.generateProjectFolder, payload)).rejects.toThrow(
		"An export is still running",
	);
	await unfinishedWork();

	const projectFile = readFileSync(join(projectPath, "GigLoom", "project.gigloom.json"), "utf8");
	expect(JSON.parse(projectFile)).toEqual(saved);
	expect(await exported).toMatchObject({
		buildStatus: "generated_with_real_als",
		targetAlsPath: join(projectPath, "Tour.als"),
		cueClick: { ok: true },
	});
	expect(desk.pushed(pushes.onExportProgress)).toBeGreaterThan(10);
	expect(readdirSync(join(home, "last-run-diagnostics"))).toContain("build-manifest.json");

	const analysed = await desk.ask(requests.generateProjectFolder, {
		...payload,
		fullBuildMode: "analysis_only",
	});
	expect(analysed.buildStatus).toBe("generated_with_template_copy");
});

test("songs are made equally loud only where the user wants it", () => {
	const measured = { soft: -20, silent: -60, loud: -9.5 };
	const settings = { ...DEFAULT_SETTINGS, loudnessTargetLufs: -18 };
	expect(planLoudness(settings, measured)).toBeNull();
	expect(planLoudness({ ...settings, loudnessNormalize: true }, measured)).toEqual({
		soft: 2,
		silent: 42,
		loud: -8.5,
	});
});
