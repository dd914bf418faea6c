import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import type { ProjectSettings } from "../../core/project/projectModel.ts";
import { createProjectSettings } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { focusWhenShown, icon } from "../helpers/controls.ts";
import { placeField } from "../helpers/placeField.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { type PageState, type StartDialogState, state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { leaveProject, openProjectAt, openProjectViaDialog } from "./projectFile.ts";
import { ensureRoutingConfig } from "./routing.ts";

/** Work on a project begins here. There is no way past it, so every project has a folder. */
export function startDialog(state: PageState): TemplateResult {
	const { name } = state.newProject;
	const location = placeFor(state);
	const isComplete = name.trim() !== "" && location !== null;
	return html`
		<form class="dialog" role="dialog" @submit=${create}>
			<h1 class="title">${t("np.title")}</h1>
			<p class="soft">${t("np.hint")}</p>
			<label class="group">
				<b>${t("np.name")}</b>
				<span class="field all">
					<input
						.value=${name}
						placeholder=${t("np.namePlaceholder")}
						${ref(focusWhenShown)}
						@focus=${selectName}
						@input=${takeName}
					>
				</span>
			</label>
			${placeField(location, browseProjectLocation)}
			<footer class="group">
				<button type="button" class="button" data-help="open-project" @click=${openProjectViaDialog}>
					${icon("folder")}${t("btn.openProject")}
				</button>
				<span class="what"></span>
				<button class="button primary" ?disabled=${!isComplete}>${t("np.create")}</button>
			</footer>
			<button
				type="button"
				class="button quiet"
				?disabled=${!isComplete}
				title=${t("np.emptySetlist.hint")}
				@click=${startWithEmptySetlist}
			>
				${t("np.emptySetlist")}
			</button>
		</form>
	`;
}

export async function openNewProjectModal(): Promise<void> {
	if (state.newProject.open || !(await leaveProject())) return;
	const { project, newProject } = state;
	const parent = project.path?.replace(/[\\/][^\\/]*$/, "");
	update({ newProject: { open: true, name: project.name, location: parent ?? newProject.location } });
}

/** The user's default place, until another one is chosen. */
function placeFor({ newProject, appSettings }: PageState): string | null {
	return newProject.location ?? appSettings?.defaultProjectLocation ?? null;
}

function changeEntry(entry: Partial<StartDialogState>): void {
	update({ newProject: { ...state.newProject, ...entry } });
}

/** The proposed name gives way to the first key. */
function selectName({ currentTarget }: Event): void {
	if (currentTarget instanceof HTMLInputElement) currentTarget.select();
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

/** What the page holds goes along into the new project. */
async function createProjectFromModal(setlist: Partial<PageState> = {}): Promise<void> {
	const entry = state.newProject;
	const location = placeFor(state);
	const projectName = entry.name.trim();
	if (!projectName || !location) return;
	hideNotice();
	const answer = await gigLoom.createNewProject?.({ projectName, parentFolder: location });
	// Closed: another project was opened meanwhile, and the folder is not for that one.
	if (!state.newProject.open) return;
	if (answer?.ok) {
		const isNew = (setlist.songs ?? state.songs).length === 0;
		const settings = isNew ? createProjectSettings(buildDefaults()) : state.project.settings;
		const project = { id: answer.project.id, name: projectName, path: answer.projectPath, settings };
		update({ ...setlist, project, newProject: { ...state.newProject, open: false } });
		if (state.phase === "ready") ensureRoutingConfig();
	} else if (answer?.existingProjectPath && state.songs.length === 0) {
		await openProjectAt(answer.existingProjectPath);
	} else {
		// Songs that the page holds are saved nowhere yet, so an older project must not take their place.
		const isTaken = answer?.existingProjectPath !== undefined;
		const failure = errorText(answer?.error);
		const reason = isTaken ? t("export.folderTaken", { name: projectName }) : failure;
		showNotice("error", t("export.error.createFailed"), reason, { holds: () => state.newProject === entry });
	}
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
