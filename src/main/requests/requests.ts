import { existsSync } from "node:fs";
import { isAbsolute, normalize } from "node:path";
import {
	type AudioEngineOptions,
	probeAudioEngine,
	runAudioEngine,
} from "../../analysis/engine/audioEngineSubprocess.ts";
import type { AudioOut } from "../../analysis/engine/engineRecords.ts";
import { applyAudioAnalysisToStemDeep } from "../../analysis/stems/engineResults.ts";
import type { StemDeepAnalysis } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { findOverwrittenCopies, findStemPaths, findStems } from "../../build/project/keptCopies.ts";
import { placeInProject } from "../../build/project/stemSources.ts";
import { generateAcceptanceReport } from "../../build/records/acceptanceReport.ts";
import { generateDiagnosticBundle } from "../../build/records/diagnosticBundle.ts";
import { runAndWriteProjectVerifyScan } from "../../build/records/verifyScan.ts";
import { buildPlanFromProject } from "../../build-plan/buildPlanFromProject.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import { tell, wordMessage } from "../../core/messages.ts";
import { AUDIO_FILE_EXTENSIONS } from "../../core/text.ts";
import { readHeaderMetadataFastBatch } from "../../import/audio/audioHeaderFast.ts";
import { analyzeAudioMetadataBatch } from "../../import/audio/audioMetadata.ts";
import { getWaveform } from "../../import/audio/waveformReader.ts";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { copyStemsToFolder, layOutProjectFolder, readJson, writeJson } from "../../import/projectFs.ts";
import { cancelImportJob, importZipToProject } from "../../import/zip/zipImporter.ts";
import type { ImportProgressEvent } from "../../import/zip/zipRecords.ts";
import { getLastRunDiagnosticsDir } from "../../services/applicationPaths.ts";
import { getAllGenres, getCompliance } from "../../services/genreProfiles.ts";
import { getLanguage } from "../../services/language.ts";
import { writeMainLog } from "../../services/log.ts";
import { getSettingsSchema, loadSettings, resetSettings, saveSettings } from "../../services/settings.ts";
import { appRequests, type LocationResult, pushes, type RevealFileResult, requests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { switchLanguage } from "../menu/applicationMenu.ts";
import { chooseFile, chooseFolder, choosePaths } from "./choosePath.ts";
import { registerExportRequests } from "./exportRequest.ts";
import { registerPresetRequests } from "./presetRequests.ts";
import { isProjectFolder, registerProjectFolderRequests } from "./projectFolders.ts";
import { registerSessionRequests } from "./sessionRequests.ts";
import { registerSetLauncher } from "./setLauncher.ts";

type RequestDesktop = Pick<
	Desktop,
	| "answer"
	| "quit"
	| "version"
	| "revealFile"
	| "startProcess"
	| "openPath"
	| "setMenu"
	| "pushToAll"
	| "folders"
>;

/** Time for the answer to reach the page. */
const QUIT_DELAY_MS = 100;

export function registerIpcHandlers(desktop: RequestDesktop): void {
	registerApplicationRequests(desktop);
	registerFileDialogs(desktop);
	registerProjectFolderRequests(desktop);
	registerImportRequests(desktop);
	registerAudioEngineRequests(desktop);
	desktop.answer(requests.generateBuildPlan, ({ project, mode }) => buildPlanFromProject(project, mode));
	registerExportRequests(desktop);
	registerSessionRequests(desktop);
	registerSetLauncher(desktop);
	registerReports(desktop);
	registerSettingsRequests(desktop);
	registerPresetRequests(desktop);
	registerManifestRequests(desktop);
}

function registerApplicationRequests(desktop: RequestDesktop): void {
	desktop.answer(appRequests.quit, () => {
		setTimeout(desktop.quit, QUIT_DELAY_MS);
		return { ok: true };
	});
	desktop.answer(requests.getLanguage, getLanguage);
	desktop.answer(requests.switchLanguage, (language) => switchLanguage(desktop, language));
	desktop.answer(requests.getAppVersion, () => desktop.version);
	desktop.answer(requests.writeLog, ({ level = "info", message = "", data = null }) =>
		writeMainLog(level, message, data),
	);
}

function registerFileDialogs(desktop: RequestDesktop): void {
	desktop.answer(requests.selectFiles, (options, page) =>
		choosePaths(page, {
			subject: "stems",
			words: null,
			files: true,
			folders: false,
			multiple: true,
			filters: [
				{ name: "Audio", extensions: [...AUDIO_FILE_EXTENSIONS, ...(options?.withArchives ? ["zip"] : [])] },
				{ name: wordMessage(tell("all_files"), getLanguage()), extensions: ["*"] },
			],
		}),
	);
	desktop.answer(requests.selectFolder, (_, page) => chooseFolder(page, "stems"));
	desktop.answer(requests.selectProjectFolder, (_, page) => chooseFolder(page, "projects"));
	desktop.answer(requests.selectProjectLocation, async (_, page): Promise<LocationResult> => {
		const path = await chooseFolder(page, "projects");
		return path
			? { ok: true, canceled: false, path, message: "Speicherort gewählt." }
			: { ok: false, canceled: true, message: "Speicherortauswahl abgebrochen." };
	});
	desktop.answer(requests.selectTemplate, (_, page) =>
		chooseFile(page, "projects", "Ableton Live Set", "als"),
	);
	desktop.answer(requests.selectArchive, (_, page) => chooseFile(page, "stems", "ZIP", "zip"));
	desktop.answer(requests.revealFileInFinder, async ({ path }): Promise<RevealFileResult> => {
		if (!path) return { ok: false, reason: "no_path" };
		if (!existsSync(path)) return { ok: false, reason: "no_file" };
		// The page puts "/" between names, which the Explorer does not read.
		const error = await desktop.revealFile(normalize(path));
		return error ? { ok: false, reason: "shell_threw", error } : { ok: true, path };
	});
}

function registerImportRequests(desktop: RequestDesktop): void {
	for (const request of [requests.listFolderEntries, requests.listFolderSongs]) {
		desktop.answer(request, ({ folderPath }) => (folderPath ? listFilesInFolder(folderPath) : []));
	}
	desktop.answer(requests.analyzeAudioHeadersFast, async ({ projectPath, paths }) => {
		const headers = readHeaderMetadataFastBatch(await findStemPaths(projectPath, paths));
		return headers.map((header, index) => ({ ...header, path: paths[index] ?? header.path }));
	});
	desktop.answer(requests.lookAtFiles, async ({ projectPath, paths }) => {
		const files = await findStems(projectPath, paths);
		const overwritten = findOverwrittenCopies(files);
		return files.map((file) => {
			if (!file) return null;
			// A copy of the project can have other times.
			if (placeInProject(file.path) || (file.copy && !overwritten.has(file))) return "copied";
			const { size: fileSizeBytes, modifiedMs } = file.version;
			return { fileSizeBytes, fileModifiedMs: Math.round(modifiedMs) };
		});
	});
	desktop.answer(requests.analyzeAudioFiles, ({ paths, validationSettings }) =>
		analyzeAudioMetadataBatch(paths, { validationSettings }),
	);
	desktop.answer(requests.getWaveform, async ({ projectPath, path }) => {
		const [audioPath = path] = await findStemPaths(projectPath, [path]);
		return getWaveform(audioPath);
	});
	desktop.answer(requests.copyStems, ({ sourceFiles, targetFolder }) =>
		copyStemsToFolder(sourceFiles, targetFolder),
	);
	desktop.answer(requests.importZip, ({ projectPath, zipPath }, page) => {
		const onProgress = (event: ImportProgressEvent) => page.push(pushes.onImportProgress, event);
		return importZipToProject({ zipPath, projectPath: projectFolder(projectPath), onProgress });
	});
	desktop.answer(requests.cancelImport, ({ importId }) =>
		importId.trim() ? cancelImportJob(importId.trim()) : { ok: false, status: "invalid_import_id" },
	);
}

function registerAudioEngineRequests(desktop: RequestDesktop): void {
	desktop.answer(requests.probeAudioEngine, probeAudioEngine);
	desktop.answer(requests.runAudioEngine, ({ projectPath, filePaths, ...options }) =>
		hearStems(projectPath, filePaths, options),
	);
	desktop.answer(requests.applyAudioAnalysis, ({ stemDeep, audioOut }) =>
		audioOut && isStemDeepAnalysis(stemDeep) ? applyAudioAnalysisToStemDeep(stemDeep, audioOut) : stemDeep,
	);
}

/** The answer names the stems as they were asked for, also where a copy was heard. */
async function hearStems(
	projectPath: string | null,
	savedPaths: readonly string[],
	options: AudioEngineOptions,
): Promise<AudioOut> {
	const audioPaths = await findStemPaths(projectPath, savedPaths);
	const answer = await runAudioEngine(audioPaths, options);
	const results = new Map(Object.entries(answer.results ?? {}));
	const named = savedPaths.flatMap((path, index) => {
		const result = results.get(audioPaths[index] ?? path);
		return result ? [[path, result] as const] : [];
	});
	return { ...answer, results: answer.results && Object.fromEntries(named) };
}

function isStemDeepAnalysis(record: object | null): record is StemDeepAnalysis {
	return isRecord(record) && Array.isArray(record.stems);
}

function registerReports(desktop: RequestDesktop): void {
	desktop.answer(requests.runVerifyScan, ({ projectPath, projectId }) =>
		runAndWriteProjectVerifyScan({ projectPath: projectFolder(projectPath), projectId }),
	);
	desktop.answer(requests.generateAcceptanceReport, ({ projectPath, ...options }) =>
		generateAcceptanceReport(projectFolder(projectPath), options),
	);
	desktop.answer(requests.generateDiagnosticBundle, ({ projectPath }) =>
		generateDiagnosticBundle(projectFolder(projectPath)),
	);
	desktop.answer(requests.getLastRunDiagnosticsDir, () => ({ ok: true, path: getLastRunDiagnosticsDir() }));
}

/** Nothing is written into any other folder, which counts as none. */
function projectFolder(path: string): string {
	if (!isProjectFolder(path)) return "";
	layOutProjectFolder(path);
	return path;
}

function registerSettingsRequests(desktop: RequestDesktop): void {
	desktop.answer(requests.getSettings, () => ({
		ok: true,
		settings: loadSettings(),
		schema: getSettingsSchema(),
	}));
	desktop.answer(requests.setSettings, (patch) => attempt("save_failed", () => saveSettings(patch)));
	desktop.answer(requests.resetSettings, () => attempt("reset_failed", resetSettings));
	desktop.answer(requests.getGenreProfiles, () =>
		attempt("genre_profiles_load_failed", () => ({ genres: getAllGenres(), compliance: getCompliance() })),
	);
}

function attempt<Answer extends object, Reason extends string>(reason: Reason, work: () => Answer) {
	try {
		return { ok: true, ...work() } as const;
	} catch (error) {
		return { ok: false, reason, error: errorMessage(error) } as const;
	}
}

/** For JSON files alone: the page names any place of the disk. */
function registerManifestRequests(desktop: RequestDesktop): void {
	desktop.answer(requests.readManifest, ({ path }) => readJson(manifestPath(path)));
	desktop.answer(requests.writeManifest, ({ path, data }) => {
		try {
			if (data === undefined) throw new Error("Missing data.");
			return writeJson(manifestPath(path), data);
		} catch (error) {
			console.warn("[gigloom:write-manifest] write failed", path, errorMessage(error));
			return { ok: false, path: path ?? null, error: errorMessage(error) };
		}
	});
}

function manifestPath(path: string): string {
	if (!isAbsolute(path) || !path.endsWith(".json")) throw new Error(`Not a JSON file's full path: ${path}`);
	return path;
}
