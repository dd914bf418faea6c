import { existsSync } from "node:fs";
import { dirname, isAbsolute, resolve } from "node:path";
import { takeStemsAlong } from "../../build/project/movedStems.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import { type Message, tell, wordMessage } from "../../core/messages.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import {
	createProjectFolder,
	explainLinkedProject,
	isWithin,
	layOutProjectFolder,
	readJson,
	writeJson,
} from "../../import/projectFs.ts";
import {
	createSavedProject,
	createSnapshot,
	deriveProjectPathFromFile,
	isFromNewerVersion,
	readSavedProject,
} from "../../planning/setlist/savedProject.ts";
import { getLanguage } from "../../services/language.ts";
import { writeMainLog } from "../../services/log.ts";
import { renameSafely } from "../../services/safeFiles.ts";
import {
	type NewFolderResult,
	type NewProjectRequest,
	type NewProjectResult,
	type ProjectLoadResult,
	requests,
	type SaveResult,
} from "../bridge.ts";
import type { Desktop, Page } from "../desktop/desktop.ts";
import { chooseFile, chooseFolder, choosePaths } from "./choosePath.ts";
import { followProjectFile, keepWorkOfOthers, noteSave } from "./savesOfOthers.ts";

const FILE_KIND = "GIG LOOM Project";
const BUILD_RUNS = tell("export_still_runs");
const PROJECT_IS_NEWER = tell("project_newer");

let buildRuns = false;

export function registerProjectFolderRequests(desktop: Pick<Desktop, "answer">): void {
	desktop.answer(
		requests.createNewProject,
		(project, page) => refuseDuringBuild() ?? createNewProject(project, page),
	);
	desktop.answer(requests.createProject, (folder, page) => refuseDuringBuild() ?? createFolder(folder, page));
	desktop.answer(requests.openExistingProject, (_, page) => refuseDuringBuild() ?? openChosenProject(page));
	desktop.answer(
		requests.openProjectAtPath,
		(path, page) => refuseDuringBuild() ?? loadProjectAtPath(path, page),
	);
	desktop.answer(requests.saveProject, saveProject);
	desktop.answer(requests.loadProject, async (_, page) => {
		const file = await chooseFile(page, "projects", FILE_KIND, "json");
		return file && readJson(file);
	});
}

function refuseDuringBuild() {
	return buildRuns ? refuse(BUILD_RUNS) : null;
}

function refuse(reason: Message) {
	const message = inWords(reason);
	return fail(message, message);
}

function inWords(message: Message): string {
	return wordMessage(message, getLanguage());
}

function fail(message: string, error?: string) {
	return { ok: false, canceled: false, message, error } as const;
}

export function buildInProject<Result>(
	projectPath: string,
	build: () => Result | Promise<Result>,
): Promise<Result> {
	return buildAlone(() => {
		if (!isProjectFolder(projectPath)) throw new Error(`Hier liegt kein GigLoom-Projekt: ${projectPath}`);
		layOutProjectFolder(projectPath);
		return build();
	});
}

/** Runs a build, one at a time and with no change of project meanwhile. */
export async function buildAlone<Result>(build: () => Result | Promise<Result>): Promise<Result> {
	if (buildRuns) throw new Error(inWords(BUILD_RUNS));
	buildRuns = true;
	try {
		return await build();
	} finally {
		buildRuns = false;
	}
}

/** The page names folders; only a project's may be built in or opened. */
export function isProjectFolder(path: string): boolean {
	return isAbsolute(path) && existsSync(projectFileIn(path));
}

function projectFileIn(projectPath: string): string {
	return resolve(resolveWritePath(projectPath, "project.gigloom.json"));
}

async function createNewProject(
	{ projectName, parentFolder, from = null }: NewProjectRequest,
	page: Page,
): Promise<NewProjectResult> {
	const name = projectName.trim();
	if (!name) return fail("Projektname fehlt.");
	if (!isAbsolute(parentFolder)) return fail("Speicherort fehlt.");
	try {
		// A project in another one would be lost with it, and taken for stems.
		const place = from && isWithin(parentFolder, from.projectPath) ? dirname(from.projectPath) : parentFolder;
		const { root: projectPath, gigLoomPath } = createProjectFolder(place, name);
		const file = projectFileIn(projectPath);
		if (holdsProject(contentOf(file))) {
			return { ...fail("In diesem Ordner liegt schon ein Projekt."), existingProjectPath: projectPath };
		}
		setAside(file);
		if (from) await takeStemsAlong(from.projectPath, projectPath, from.stemPaths);
		const project = createSnapshot(createSavedProject({ name, folder: projectPath }));
		writeJson(file, project);
		followProjectFile(page, file, project);
		return { ok: true, canceled: false, project, projectPath, gigLoomPath, message: "Projekt erstellt." };
	} catch (error) {
		return fail("Projekt konnte nicht erstellt werden.", errorMessage(error));
	}
}

/** Null when there is no such file, or a damaged one. */
function contentOf(file: string): unknown {
	try {
		return readJson(file);
	} catch {
		return null;
	}
}

function holdsProject(content: unknown): boolean {
	return isFromNewerVersion(content) || readSavedProject(content) !== null;
}

/** A damaged project file may be all that is left of a show. */
function setAside(file: string): void {
	if (existsSync(file)) renameSafely(file, `${file}.corrupt.${Date.now()}`);
}

async function createFolder(
	{ basePath, name }: { basePath?: string; name?: string },
	page: Page,
): Promise<NewFolderResult> {
	const parentFolder = basePath || (await chooseFolder(page, "projects"));
	if (!parentFolder) return { ok: false, canceled: true, message: "Projektanlage abgebrochen." };
	try {
		const { root, gigLoomPath } = createProjectFolder(parentFolder, name || "GIG_LOOM_Project");
		return { ok: true, canceled: false, projectPath: root, gigLoomPath, message: "Projekt erstellt." };
	} catch (error) {
		return fail("Projekt konnte nicht erstellt werden.", errorMessage(error));
	}
}

function saveProject(
	{ projectPath, project }: { projectPath: string; project: object },
	page: Page,
): SaveResult {
	if (!project || !isAbsolute(projectPath)) {
		return { ok: false, reason: "missing_input", error: "Missing projectPath/project." };
	}
	const linked = explainLinkedProject(projectPath);
	if (linked) return { ok: false, reason: "linked_folder", error: linked };
	// Renamed, moved, or on a disk that is gone. A new folder in its place would split the show in two.
	if (!existsSync(projectPath)) {
		return { ok: false, reason: "no_folder", error: inWords(tell("project_gone", { folder: projectPath })) };
	}
	const file = projectFileIn(projectPath);
	const stored = contentOf(file);
	if (isFromNewerVersion(stored)) {
		return { ok: false, reason: "newer_version", error: inWords(PROJECT_IS_NEWER) };
	}
	if (!holdsProject(stored)) setAside(file);
	else keepWorkOfOthers(page, file, stored);
	const saved = writeJson(file, project);
	return { ...saved, othersWorkAt: noteSave(page, file, project) };
}

async function openChosenProject(page: Page): Promise<ProjectLoadResult> {
	const filters = [{ name: FILE_KIND, extensions: ["json"] }];
	const choice = {
		subject: "projects",
		words: null,
		files: true,
		folders: true,
		multiple: false,
		filters,
	} as const;
	const [path] = await choosePaths(page, choice);
	return path
		? loadProjectAtPath(path, page)
		: { ok: false, canceled: true, message: "Projektöffnung abgebrochen." };
}

/** Takes a project's folder or its file, which can also lie elsewhere. */
function loadProjectAtPath(selectedPath: string, page: Page): ProjectLoadResult {
	if (!selectedPath) return fail("Kein Pfad übergeben.");
	const isFile = selectedPath.toLowerCase().endsWith(".json");
	const path = isFile ? resolve(selectedPath) : projectFileIn(selectedPath);
	const linked = explainLinkedProject(deriveProjectPathFromFile(path) ?? dirname(path));
	if (linked) return fail(linked, linked);
	try {
		const raw = readJson(path);
		if (isFromNewerVersion(raw)) return refuse(PROJECT_IS_NEWER);
		if (raw) {
			followProjectFile(page, path, raw);
			const project = (isRecord(raw) && raw.project) || raw;
			return { ok: true, canceled: false, project, raw, path, message: "Projekt geladen." };
		}
	} catch (error) {
		writeMainLog("warn", `[open-project] ${path}: ${errorMessage(error)}`);
	}
	return fail("Projektdatei konnte nicht gelesen werden.");
}
