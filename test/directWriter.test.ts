import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { generateProjectArtifacts } from "../src/build/projectGenerator.ts";
import type { SetBuilder } from "../src/build/set/projectSet.ts";
import { buildPlanFromProject } from "../src/build-plan/buildPlanFromProject.ts";
import { tell } from "../src/core/messages.ts";
import { buildSetDirectly } from "../src/not-yet-used/directWriter/directSetBuilder.ts";
import { buildProjectModel } from "../src/planning/setlist/exportModel.ts";
import { createSavedProject } from "../src/planning/setlist/savedProject.ts";
import { createProjectSettings } from "../src/planning/setlist/setlistSong.ts";
import { readDonor } from "../src/writers/donors.ts";
import { importFolder, readFileNames } from "../tools/show/show.ts";
import { wavFile } from "./audioFiles.ts";
import { readShow } from "./readShow.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

test("an export through the direct writer has every stem on its lane, and a set that fails a check stays out", () => {
	const folder = temporaryFolder(onTestFinished);
	for (const name of [
		"1 Eis/Drums_120bpm",
		"1 Eis/Bass_120bpm",
		"2 Feuer/Drums_90bpm",
		"3 Luft/Keys_60bpm",
	]) {
		const path = join(folder, "Stems", `${name}.wav`);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * 12) }));
	}
	const songs = importFolder(join(folder, "Stems"));
	songs.forEach(readFileNames);
	const saved = { name: "Tour", settings: createProjectSettings(), routingConfig: null, songs };
	const project = buildProjectModel(createSavedProject({ ...saved, analysisMode: "manual" }));
	project.buildSettings.alsWriteStage = "clips";
	const projectPath = join(folder, "Tour");
	const alsPath = join(projectPath, "Tour.als");
	const exportProject = (buildSet?: SetBuilder) =>
		generateProjectArtifacts(projectPath, project, buildPlanFromProject(project), {
			loudnessGainsBySongId: null,
			ltcFps: null,
			useAudioEngine: false,
			withMidiDevices: false,
			onProgress: () => {},
			buildSet,
		});
	const exportWithClip = (clip: string) => {
		const fixture = join(projectPath, "fixtures/ableton/audio_clip_fixture.als");
		mkdirSync(dirname(fixture), { recursive: true });
		writeFileSync(fixture, `<Ableton>${clip}</Ableton>`);
		return exportProject(buildSetDirectly);
	};
	const readLanes = () => {
		const { "Drums 1": drums, "Bass 1": bass, "Inst 1": instruments } = readShow(alsPath);
		return { drums, bass, instruments };
	};
	const listBackups = () => readdirSync(join(projectPath, "Backups"));

	exportProject();
	const stagedSet = readFileSync(alsPath);
	const stagedLanes = readLanes();
	expect(Object.values(stagedLanes).flat()).toHaveLength(4);

	const donor = readDonor("audio_clip_template.xml");
	const blockers = [tell("set_without_automation")];
	expect(exportWithClip(donor)).toMatchObject({ buildStatus: "assisted_only", blockers, warnings: [] });
	expect(readLanes()).toEqual(stagedLanes);
	const [backup = ""] = listBackups();
	expect(readFileSync(join(projectPath, "Backups", backup)).equals(stagedSet)).toBe(true);

	const directSet = readFileSync(alsPath);
	const damaged = exportWithClip(donor.replace("<Onsets>", '<Pointee Id="1" /><Onsets>'));
	expect(damaged).toMatchObject({ buildStatus: "failed", targetAlsPath: alsPath });
	expect(damaged.blockers).toEqual([tell("set_failed", { failure: "failed_invalid_als" })]);
	expect(readFileSync(alsPath).equals(directSet)).toBe(true);
	expect(listBackups()).toEqual([backup]);
});
