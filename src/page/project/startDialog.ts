import { html, nothing, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import type { ProjectSettings } from "../../core/project/projectModel.ts";
import type { NewProjectRequest } from "../../main/bridge.ts";
import { createProjectSettings, filesOfSong, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { focusWhenShown, icon } from "../helpers/controls.ts";
import { placeField } from "../helpers/placeField.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { noticeNewBounces } from "../setlist/newBounces.ts";
import { type PageState, type StartDialogState, state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { flushSaveNow, leaveProject, openProjectAt, openProjectViaDialog } from "./projectFile.ts";
import { ensureRoutingConfig } from "./routing.ts";

/** Work on a project begins here. Until one is open there is no way past it, so every project has a folder. */
export function startDialog(state: PageState): TemplateResult {
	const { name, savesAs, isWorking } = state.newProject;
	const { project, songs } = state;
	const location = placeFor(state);
	const isReady = name.trim() !== "" && location !== null && !isWorking;
	const title = t(savesAs ? "saveAs.title" : "np.title");
	return html`
		<form class="dialog" role="dialog" aria-label=${title} @submit=${create}>
			<h1 class="title">${title}</h1>
			<p class="soft">
				${savesAs ? t("saveAs.hint", { name: project.name }) : t("np.hint")}
				${!savesAs && songs.length > 0 ? t("np.songsComeAlong") : nothing}
			</p>
			<label class="group">
				<b>${t("np.name")}</b>
				<span class="field all">
					<input
						.value=${name}
						placeholder=${t("np.namePlaceholder")}
						${ref(focusWhenShown)}
						@input=${takeName}
					>
				</span>
			</label>
			${placeField(location, browseProjectLocation)}
			${savesAs ? saveAsButtons(isReady, isWorking) : newProjectButtons(isReady, project.path !== null)}
		</form>
	`;
}

function newProjectButtons(isReady: boolean, canGoBack: boolean): TemplateResult {
	return html`
		<footer class="group">
			<button type="button" class="button" data-help="open-project" @click=${openProjectViaDialog}>
				${icon("folder")}${t("btn.openProject")}
			</button>
			<span class="what"></span>
			${canGoBack ? cancelButton() : nothing}
			<button class="button primary" ?disabled=${!isReady}>${t("np.create")}</button>
		</footer>
		<button
			type="button"
			class="button quiet"
			?disabled=${!isReady}
			title=${t("np.emptySetlist.hint")}
			@click=${startWithEmptySetlist}
		>
			${t("np.emptySetlist")}
		</button>
	`;
}

function saveAsButtons(isReady: boolean, isWorking: boolean): TemplateResult {
	return html`
		<footer class="group">
			${cancelButton()}
			<span class="what"></span>
			<button class="button primary" ?disabled=${!isReady}>
				${t(isWorking ? "export.stage.stems.title" : "saveAs.save")}
			</button>
		</footer>
	`;
}

function cancelButton(): TemplateResult {
	return html`
		<button type="button" class="button" ?disabled=${state.newProject.isWorking} @click=${closeStartDialog}>
			${t("question.cancel")}
		</button>
	`;
}

/** Back to the open project, if there is one. */
export function closeStartDialog(): void {
	if (state.project.path !== null && !state.newProject.isWorking) changeEntry({ open: false });
}

export async function openNewProjectModal(): Promise<void> {
	if (!state.newProject.open && (await leaveProject())) askForPlace({ savesAs: false });
}

/** Also the way out for a project whose folder is gone. */
export function saveProjectAs(): void {
	askForPlace({ savesAs: true });
}

function askForPlace({ savesAs }: Pick<StartDialogState, "savesAs">): void {
	changeEntry({ open: true, ...nameAndPlace(state), savesAs });
}

/** Of the open project. */
function nameAndPlace({ project, newProject }: PageState): Pick<StartDialogState, "name" | "location"> {
	const parent = project.path?.replace(/[\\/][^\\/]*$/, "");
	return { name: project.name, location: parent ?? newProject.location };
}

/** The user's default place, until another one is chosen. */
function placeFor({ newProject, appSettings }: PageState): string | null {
	return newProject.location ?? appSettings?.defaultProjectLocation ?? null;
}

function changeEntry(entry: Partial<StartDialogState>): void {
	update({ newProject: { ...state.newProject, ...entry } });
}

function takeName({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLInputElement) changeEntry({ name: currentTarget.value });
}

async function browseProjectLocation(): Promise<void> {
	const answer = await gigLoom.selectProjectLocation?.();
	if (answer?.ok) changeEntry({ location: answer.path });
}

function create(event: Event): void {
	event.preventDefault();
	createProjectFromModal();
}

/** Somebody who opened the dialog by mistake may go on with its only orange button. */
function isOpenProject(name: string, location: string): boolean {
	const open = nameAndPlace(state);
	return state.project.path !== null && name === open.name && location === open.location;
}

/** What the page holds goes along into the new project. */
async function createProjectFromModal(setlist: Partial<PageState> = {}): Promise<void> {
	const { name, savesAs } = state.newProject;
	const location = placeFor(state);
	const projectName = name.trim();
	if (!projectName || !location) return;
	hideNotice();
	if (!savesAs && !setlist.songs && isOpenProject(projectName, location)) return closeStartDialog();
	const songs = setlist.songs ?? state.songs;
	changeEntry({ isWorking: true });
	const answer = await gigLoom
		.createNewProject?.({ projectName, parentFolder: location, from: openProjectWith(songs) })
		.finally(() => changeEntry({ isWorking: false }));
	const entry = state.newProject;
	// Closed: another project was opened meanwhile, and the folder is not for that one.
	if (!entry.open) return;
	if (answer?.ok) {
		const isNew = songs.length === 0 && !savesAs;
		const settings = isNew ? createProjectSettings(buildDefaults()) : state.project.settings;
		const project = { id: answer.project.id, name: projectName, path: answer.projectPath, settings };
		update({ ...setlist, project, newProject: { ...entry, open: false } });
		if (state.phase === "ready") ensureRoutingConfig();
		// What lay in the old project's folder may not have come along.
		noticeNewBounces();
		await flushSaveNow();
	} else if (answer?.existingProjectPath && state.songs.length === 0 && !savesAs) {
		await openProjectAt(answer.existingProjectPath);
	} else {
		// Songs that the page holds are saved nowhere yet, so an older project must not take their place.
		const isTaken = answer?.existingProjectPath !== undefined;
		const failure = errorText(answer?.error);
		const reason = isTaken ? t("export.folderTaken", { name: projectName }) : failure;
		showNotice("error", t("export.error.createFailed"), reason, { holds: () => state.newProject === entry });
	}
}

function openProjectWith(songs: readonly SetlistSong[]): NewProjectRequest["from"] {
	const { path: projectPath } = state.project;
	const stemPaths = songs.flatMap(filesOfSong).map(({ path }) => path);
	return projectPath === null ? null : { projectPath, stemPaths };
}

/** From the application's settings, for a project that starts from nothing. */
function buildDefaults(): Partial<ProjectSettings> {
	if (!state.appSettings) return {};
	const { abletonVersion, sampleRate, bitDepth, songGapBars, autoMixStems, deepSections } = state.appSettings;
	return { abletonVersion, sampleRate, bitDepth, songGapBars, autoMixStems, deepSections };
}

function startWithEmptySetlist(): Promise<void> {
	return createProjectFromModal({
		phase: "ready",
		analysisMode: "manual",
		songs: [],
		activeSongId: null,
	});
}
