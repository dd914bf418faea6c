import { errorMessage } from "../../core/errorMessage.ts";
import type { ExternalProject, ProjectLoadResult } from "../../main/bridge.ts";
import {
	createSnapshot,
	deriveProjectPathFromFile,
	followFolder,
	type ProjectFileSnapshot,
	type ReopenedProject,
	readSavedProject,
	type SavedProject,
} from "../../planning/setlist/savedProject.ts";
import { gigLoom } from "../bridge.ts";
import { storeEntry, storeHalfEntry } from "../helpers/entries.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { answerQuestion } from "../question.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { IDLE_EXPORT, state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { ensureRoutingConfig } from "./routing.ts";

/** From the last change on, so that a burst of changes is saved once. */
const AUTOSAVE_DEBOUNCE_MS = 800;
const RETRY_MS = 10_000;

/** The signature of what was sent to the project's file last; empty when that failed. */
let savedSignature = "";
/** Why the last save failed. */
let failure = "";
/** Where the last save left what somebody else had saved. */
let othersWorkAt: string | null = null;
let lastSave: Promise<unknown> = Promise.resolve();
let timer: ReturnType<typeof setTimeout> | undefined;

/** To be called after every change of the page, most of which have nothing to save. */
export function autoSaveTrigger(): void {
	// A progress bar moves all the time, which must not put a save off until the work is done.
	if (timer === undefined || !workInProgress()) scheduleSave(AUTOSAVE_DEBOUNCE_MS);
}

function scheduleSave(delayMs: number): void {
	clearTimeout(timer);
	timer = setTimeout(() => {
		timer = undefined;
		saveChanges();
	}, delayMs);
}

/** Gives whether the project's file holds everything. */
async function saveChanges(): Promise<boolean> {
	await lastSave;
	while (hasChanges()) {
		if (!(await flushSaveNow())) return false;
	}
	return true;
}

/** One save waits for the other, so that the newest state is written last. */
export function flushSaveNow(): Promise<boolean> {
	const save = lastSave.then(doSaveProject);
	lastSave = save;
	return save;
}

async function doSaveProject(): Promise<boolean> {
	const { path } = state.project;
	if (!path) return false;
	const isSaved = await sendToFile(path).catch(reportFailedSave);
	update({ saveStatus: isSaved ? "saved" : "error" });
	if (!isSaved) {
		savedSignature = "";
		scheduleSave(RETRY_MS);
	}
	return isSaved;
}

/** At once, for the page may be closing. */
async function sendToFile(projectPath: string): Promise<true> {
	savedSignature = persistSignature();
	const answer = gigLoom.saveProject?.({ projectPath, project: persistSnapshot() });
	// After a failed save, the project is not saved until one succeeds.
	if (state.saveStatus !== "error") update({ saveStatus: "saving" });
	const result = await answer;
	if (!result?.ok) throw new Error(result?.error);
	tellOfOthersWork(result.othersWorkAt);
	return true;
}

/** Once for each file. */
function tellOfOthersWork(path: string | null): void {
	if (path && path !== othersWorkAt) {
		showNotice("info", t("save.others", { name: state.project.name }), t("save.othersKept"), {
			detail: path,
		});
	}
	othersWorkAt = path;
}

export function whySaveFailed(): string {
	return failure;
}

function reportFailedSave(error: unknown): false {
	failure = errorText(errorMessage(error));
	console.warn("[GigLoom] The project could not be saved:", error);
	return false;
}

/** The main process finishes what it has received, also when the window is gone. */
export function saveBeforeUnload(event: BeforeUnloadEvent): void {
	storeEntry();
	if (hasChanges()) doSaveProject();
	// It will hardly go better this time, and what has changed is nowhere else. So the user is asked, and also
	// while work runs whose result nobody would see.
	if (state.saveStatus === "error" || workInProgress()) event.preventDefault();
}

function hasChanges(): boolean {
	return state.project.path !== null && persistSignature() !== savedSignature;
}

/** With the folder: a project that gets another one has everything to save. */
function persistSignature(): string {
	return JSON.stringify(savedProject());
}

function persistSnapshot(): ProjectFileSnapshot {
	return createSnapshot(savedProject());
}

/** All that outlives the page. */
export function savedProject(): SavedProject {
	const { project, analysisMode, routingConfig, songs, dismissedHints } = state;
	const { id, name, settings, path: folder } = project;
	return { id, name, analysisMode, settings, routingConfig, songs, dismissedHints, folder };
}

/** What it finds and makes belongs to the project that it began with. */
function workInProgress(): "analysis" | "import" | "export" | null {
	if (state.phase === "analyzing") return "analysis";
	if (state.runningImports > 0) return "import";
	const { export: ofSet, lightshowWizard, cuePointsSong } = state;
	return ofSet.status === "running" || lightshowWizard?.exportInFlight || cuePointsSong ? "export" : null;
}

/** While such work runs, no export and no other project can begin. The user is told. */
export function isRefusedForNow(): boolean {
	const work = workInProgress();
	if (work) {
		showNotice("info", t("busy.title"), t(`busy.${work}`), { holds: () => workInProgress() === work });
	}
	return work !== null;
}

/** Whether another project may take this one's place. If not, the user has been told why. */
export async function leaveProject(): Promise<boolean> {
	if (isRefusedForNow()) return false;
	hideNotice();
	storeEntry();
	return (await saveAll(saveChanges)) && !isRefusedForNow();
}

/** When the user wants it. */
export async function saveByHand(): Promise<void> {
	storeHalfEntry();
	await saveAll(flushSaveNow);
}

async function saveAll(save: () => Promise<boolean>): Promise<boolean> {
	const isSaved = await save();
	if (!isSaved) {
		const message = `${failure} ${t("open.staysOpen")}`;
		const holds = () => state.saveStatus !== "saved";
		showNotice("error", t("open.notSaved", { name: state.project.name }), message, { holds });
	}
	return isSaved;
}

export async function openProjectViaDialog(): Promise<void> {
	if (!(await leaveProject())) return;
	const answer = await gigLoom.openExistingProject?.();
	if (answer?.ok) await openProjectAt(answer.path);
	else if (answer?.canceled === false) reportNotOpened(answer);
}

/** The operating system can hand a project over at any time. */
export async function openProjectFromExternalPath({ jsonPath }: ExternalProject): Promise<void> {
	await openProjectAt(jsonPath);
}

/** Takes a project's folder or its file. */
export async function openProjectAt(path: string): Promise<void> {
	if (!(await leaveProject())) return;
	const answer = await gigLoom.openProjectAtPath?.(path);
	// Its end would bring back the project before this one.
	state.tour?.end();
	// The user may have gone on working, perhaps on this very project.
	if (workInProgress() || hasChanges()) return openProjectAt(path);
	if (!applyOpenedProjectResult(answer)) reportNotOpened(answer, path);
}

/** Gives whether the answer has a project. */
function applyOpenedProjectResult(answer: ProjectLoadResult | undefined): boolean {
	const project = answer?.ok ? readSavedProject(answer.raw) : null;
	if (!answer?.ok || !project) return false;
	const path = deriveProjectPathFromFile(answer.path);
	followFolder(project, path);
	restoreProjectFromData(project, path);
	return true;
}

function restoreProjectFromData(
	{ id, name, settings, folder: _, ...setlist }: ReopenedProject,
	path: string | null,
): void {
	// It was about the project before.
	answerQuestion(false);
	update({
		...setlist,
		project: { id, name, settings, path },
		activeSongId: null,
		export: IDLE_EXPORT,
		statusOpen: false,
		saveStatus: path ? "saved" : null,
		newProject: { open: !path, name, location: null, savesAs: false, isWorking: false },
	});
	savedSignature = persistSignature();
	if (setlist.phase === "ready") ensureRoutingConfig();
	noticeNewBounces();
	// Without a folder, nothing would be saved from now on.
	if (!path) {
		const holds = () => state.project.path === null;
		showNotice("info", t("open.noFolder", { name }), t("open.choosePlace"), { holds });
	}
}

function reportNotOpened(answer: ProjectLoadResult | undefined, path: string | null = null): void {
	const reason = answer?.ok ? null : answer?.error;
	showNotice("error", t("open.failed"), reason ?? t("open.unreadable"), { detail: path });
}
