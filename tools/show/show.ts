import { existsSync } from "node:fs";
import { join } from "node:path";
import { runAudioEngine } from "../../src/analysis/engine/audioEngineSubprocess.ts";
import type { TellProgress } from "../../src/build/exportProgress.ts";
import type { ProjectArtifactsResult } from "../../src/build/projectArtifacts.ts";
import { generateProjectArtifacts } from "../../src/build/projectGenerator.ts";
import { buildPlanFromProject } from "../../src/build-plan/buildPlanFromProject.ts";
import { safePathSegment } from "../../src/core/pathSegment.ts";
import { resolveWritePath } from "../../src/core/project/projectLayout.ts";
import type { ProjectSettings } from "../../src/core/project/projectModel.ts";
import type { TemplateRoutingConfig } from "../../src/core/project/templateRoutingRecords.ts";
import { MIDI_FEATURE_RELEASED } from "../../src/core/releasedFeatures.ts";
import { readHeaderMetadataFastBatch } from "../../src/import/audio/audioHeaderFast.ts";
import { listFilesInFolder } from "../../src/import/filesInFolder.ts";
import { runImportPipeline } from "../../src/import/importPipeline.ts";
import { writeJson } from "../../src/import/projectFs.ts";
import { applySongAnalysis } from "../../src/planning/setlist/analysedSong.ts";
import { buildProjectModel } from "../../src/planning/setlist/exportModel.ts";
import { mapPipelineSongs } from "../../src/planning/setlist/importedSongs.ts";
import { createSavedProject, createSnapshot } from "../../src/planning/setlist/savedProject.ts";
import { createProjectSettings, type SetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { engineRequestFor, stemsToAnalyse } from "../../src/planning/setlist/songsToAnalyse.ts";
import { backUpFile } from "../../src/writers/setBackups.ts";

// The way from a folder of stems to a show, step by step as the application's window takes it.

export function importFolder(folder: string): SetlistSong[] {
	return importStems(folder).songs;
}

/** The songs of a folder, with what lies in it and what the import knows of that. */
export function importStems(folder: string) {
	const entries = listFilesInFolder(folder);
	const paths = entries.filter(({ isAudio }) => isAudio).map(({ path }) => path);
	const headers = new Map(readHeaderMetadataFastBatch(paths).map((header) => [header.path, header]));
	const imported = runImportPipeline(paths, headers);
	return { entries, imported, songs: mapPipelineSongs(imported, "Unknown Song") };
}

/** Gives why the engine could not hear the song, which then has what its file names say. */
export async function analyseSong(song: SetlistSong): Promise<string | null> {
	const stems = stemsToAnalyse(song);
	const { filePaths, roles } = engineRequestFor(stems);
	const { ok, results, errorMessage = "no answer" } = await runAudioEngine(filePaths, { roles });
	applySongAnalysis(song, stems, (ok && results) || null);
	return ok ? null : errorMessage;
}

export function readFileNames(song: SetlistSong): void {
	applySongAnalysis(song, [], null);
}

export interface ShowOptions {
	parentFolder: string;
	name: string;
	songs: readonly SetlistSong[];
	settings?: Partial<ProjectSettings>;
	routingConfig?: TemplateRoutingConfig | null;
	useAudioEngine: boolean;
	/** What the songs lack of the loudness that all are to have, in dB. */
	loudnessGainsBySongId?: Readonly<Record<string, number>> | null;
	/** Frames per second of the timecode. */
	ltcFps?: number;
	withMidiDevices?: boolean;
	onProgress?: TellProgress;
}

export interface ExportedShow extends ProjectArtifactsResult {
	/** Where the project file went that this export replaced. */
	projectFileBackup: string | null;
}

export function exportShow(options: ShowOptions): ExportedShow {
	const { parentFolder, name, songs, routingConfig = null, useAudioEngine } = options;
	const {
		loudnessGainsBySongId = null,
		ltcFps = null,
		withMidiDevices = MIDI_FEATURE_RELEASED,
		onProgress = () => {},
	} = options;
	const settings = createProjectSettings(options.settings);
	const saved = createSavedProject({
		name,
		settings,
		routingConfig,
		songs,
		analysisMode: useAudioEngine ? "auto" : "manual",
	});
	const project = buildProjectModel(saved);
	const plan = buildPlanFromProject(project);
	const exported = generateProjectArtifacts(join(parentFolder, safePathSegment(name)), project, plan, {
		loudnessGainsBySongId,
		ltcFps,
		useAudioEngine,
		withMidiDevices,
		onProgress,
	});
	const { projectPath } = exported;
	if (!projectPath) return { ...exported, projectFileBackup: null };
	const projectFile = resolveWritePath(projectPath, "project.gigloom.json");
	// Somebody may have worked on the show in the window.
	const projectFileBackup = existsSync(projectFile)
		? backUpFile(projectPath, projectFile, safePathSegment(name))
		: null;
	writeJson(projectFile, createSnapshot({ ...saved, folder: projectPath }));
	return { ...exported, projectFileBackup };
}
