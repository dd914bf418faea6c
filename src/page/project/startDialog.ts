import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { messageOfError, wordMessage } from "../../core/messages.ts";
import { gigLoom } from "../bridge.ts";
import { focusWhenShown, icon } from "../helpers/controls.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { type PageState, type StartDialogState, state, update } from "../store.ts";
import { getLang, t } from "../texts/texts.ts";
import { leaveProject, openProjectAt, openProjectViaDialog } from "./projectFile.ts";
import { ensureRoutingConfig } from "./routing.ts";

/** Work on a project begins here. There is no way past it, so every project has a folder. */
export function startDialog({ newProject: { name, location } }: PageState): TemplateResult {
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
			<div class="group">
				<b class="all">${t("np.location")}</b>
				<span class="field what">${location ? chosenLocation(location) : t("np.notChosen")}</span>
				<button type="button" class="button" @click=${browseProjectLocation}>${t("np.browse")}</button>
			</div>
			<footer class="group">
				<button type="button" class="button" @click=${openProjectViaDialog}>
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

function chosenLocation(path: string): TemplateResult {
	return html`<span class="cut" style="color: var(--text)" title=${path}>${path}</span>`;
}

export async function openNewProjectModal(): Promise<void> {
	if (!(await leaveProject())) return;
	const { project, newProject, appSettings } = state;
	const parent = project.path?.replace(/[\\/][^\\/]*$/, "");
	const location = parent ?? newProject.location ?? appSettings?.defaultProjectLocation ?? null;
	update({ newProject: { open: true, name: project.name, location } });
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
	const { location } = entry;
	const projectName = entry.name.trim();
	if (!projectName || !location) return;
	hideNotice();
	const answer = await gigLoom.createNewProject?.({ projectName, parentFolder: location });
	// Closed: another project was opened meanwhile, and the folder is not for that one.
	if (!state.newProject.open) return;
	if (answer?.ok) {
		const project = { ...state.project, name: projectName, path: answer.projectPath };
		update({ ...setlist, project, newProject: { ...state.newProject, open: false } });
		if (state.phase === "ready") ensureRoutingConfig();
	} else if (answer?.existingProjectPath && state.songs.length === 0) {
		await openProjectAt(answer.existingProjectPath);
	} else {
		// Songs that the page holds are saved nowhere yet, so an older project must not take their place.
		const isTaken = answer?.existingProjectPath !== undefined;
		const failure = wordMessage(messageOfError(answer?.error ?? ""), getLang());
		const reason = isTaken ? t("export.folderTaken", { name: projectName }) : failure;
		showNotice("error", t("export.error.createFailed"), reason, { holds: () => state.newProject === entry });
	}
}

function startWithEmptySetlist(): Promise<void> {
	return createProjectFromModal({
		phase: "ready",
		analysisMode: "manual",
		songs: [],
		activeSongId: null,
	});
}
