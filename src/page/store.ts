import type { AppSettings } from "../core/appSettings.ts";
import { makeId } from "../core/ids.ts";
import type { ProjectSettings } from "../core/project/projectModel.ts";
import type { TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import type { UpdateState } from "../main/bridge.ts";
import {
	type AnalysisMode,
	createProjectSettings,
	type SetlistPhase,
	type SetlistSong,
} from "../planning/setlist/setlistSong.ts";
import type { Consent } from "./consent/consent.ts";
import type { LightshowWizardState } from "./export/lightshowWizardState.ts";
import type { HelpMode } from "./help/helpMode.ts";
import type { GenreLibrary } from "./song/genreDetails.ts";
import { CLOSED_SECTIONS_EDITOR, type SectionsEditor } from "./song/sections/sectionsEditor.ts";
import type { SongTab } from "./song/songVocabulary.ts";
import type { Tour } from "./tutorial/tutorial.ts";

/**
 * Everything that the page shows. Views read it, commands change it: a song through `mutateSong`, all else
 * through `update`.
 */
export interface PageState {
	phase: SetlistPhase;
	analysisMode: AnalysisMode;
	project: PageProject;
	/** Null until it is needed: when the songs are ready for the first time. */
	routingConfig: TemplateRoutingConfig | null;
	/** In the order of the show. */
	songs: SetlistSong[];
	/** Null: the project is shown. */
	activeSongId: string | null;
	activeTab: SongTab;
	sectionsEditor: SectionsEditor;
	dismissedHints: string[];
	/** The paths of stems that nothing can play or hear, as far as they were looked for. */
	missingStems: ReadonlySet<string>;
	progress: AnalysisProgress;
	analysisError: AnalysisErrorReport | null;
	/** By song; without an entry nobody has asked for one. Never saved. */
	masterMixes: Map<string, MasterMix>;
	export: ExportState;
	newProject: StartDialogState;
	/** Null once the legal texts are accepted. */
	consent: Consent | null;
	/** Null while nobody takes it. */
	tour: Tour | null;
	/** Null while there is nothing to ask. */
	question: Question | null;
	/** Null while it is closed. */
	lightshowWizard: LightshowWizardState | null;
	/** The one that the cue-point export mixes, from 1; 0 while its folder is chosen. Null while none runs. */
	cuePointsSong: number | null;
	saveStatus: "saving" | "saved" | "error" | null;
	/** Null until the main process has answered. */
	appSettings: AppSettings | null;
	settingsStatus: "saving" | "saved" | null;
	/** Null while the settings dialog is closed. */
	settingsTab: SettingsTab | null;
	appVersion: string | null;
	/** Null until there is news, and when the user has closed them. */
	updates: UpdateState | null;
	/** Null until a song's levels are shown. */
	genreLibrary: GenreLibrary | null;
	isGenreOpen: boolean;
	/** The MIDI device whose details are shown; without one, the first. */
	midiDeviceId: string | null;
	/** The system's MIDI outputs. Null until the devices are shown. */
	midiOutputs: readonly string[] | null;

	statusOpen: boolean;
	/** Null while help is off. */
	help: HelpMode | null;
	/** The title of the pane is a field. */
	isRenaming: boolean;
	/** Files from outside are held over the setlist. */
	filesOver: boolean;
	/** How many times files are being read into the project at the moment. */
	runningImports: number;
	draggedSongId: string | null;
	/** The song under the dragged one. */
	targetSongId: string | null;
}

export interface PageProject {
	id: string;
	name: string;
	/** The project folder. Null: nothing is saved yet. */
	path: string | null;
	settings: ProjectSettings;
}

export interface AnalysisProgress {
	/** Songs that are finished. */
	current: number;
	total: number;
	/** The song that is being analysed. */
	label: string | null;
	barPercent: number;
	/** One to three, so that a long song is seen to go on. */
	dots: number;
}

export interface AnalysisErrorReport {
	song: string;
	code: string;
	message: string;
	stderr: string | null;
}

/** All that sounds in a song in one file. "skip": there is nothing to mix. */
export type MasterMix =
	{ status: "pending" | "skip" } | { status: "ready"; path: string } | { status: "failed"; error: string };

export interface ExportState {
	status: "idle" | "running" | "done" | "error";
	stage: string | null;
	percent: number;
	/** Where the bar stands when the next stage starts. */
	nextPercent: number;
	/** Of a finished export. */
	result: { projectPath: string; alsPath: string } | null;
	/** Why there is no new set. */
	error: string | null;
	/** What the user should know before the show, one sentence each. */
	notes: readonly string[];
	/** How many stems the new set lacks. */
	missingStems: number;
}

export interface StartDialogState {
	open: boolean;
	name: string;
	/** The folder in which the project folder is made. */
	location: string | null;
	/** The open project goes on in the new folder. */
	savesAs: boolean;
	/** The folder is being made, which takes a while when stems come along. */
	isWorking: boolean;
}

export const SETTINGS_TABS = ["general", "build", "analyze", "diagnostics"] as const;
export type SettingsTab = (typeof SETTINGS_TABS)[number];

export interface Question {
	title: string;
	text: string;
	/** What happens with a yes. */
	action: string;
	answer: (isWanted: boolean) => void;
}

export const IDLE_EXPORT: Readonly<ExportState> = {
	status: "idle",
	stage: null,
	percent: 0,
	nextPercent: 0,
	result: null,
	error: null,
	notes: [],
	missingStems: 0,
};

export const state: PageState = {
	phase: "empty",
	analysisMode: null,
	project: { id: makeId("project"), name: "Untitled Project", path: null, settings: createProjectSettings() },
	routingConfig: null,
	songs: [],
	activeSongId: null,
	activeTab: "bpm",
	sectionsEditor: { ...CLOSED_SECTIONS_EDITOR },
	dismissedHints: [],
	missingStems: new Set(),
	progress: { current: 0, total: 0, label: null, barPercent: 0, dots: 1 },
	analysisError: null,
	masterMixes: new Map(),
	export: IDLE_EXPORT,
	newProject: {
		open: true,
		name: "Untitled Project",
		location: null,
		savesAs: false,
		isWorking: false,
	},
	consent: null,
	tour: null,
	question: null,
	lightshowWizard: null,
	cuePointsSong: null,
	saveStatus: null,
	appSettings: null,
	settingsStatus: null,
	settingsTab: null,
	appVersion: null,
	updates: null,
	genreLibrary: null,
	isGenreOpen: false,
	midiDeviceId: null,
	midiOutputs: null,
	statusOpen: false,
	help: null,
	isRenaming: false,
	filesOver: false,
	runningImports: 0,
	draggedSongId: null,
	targetSongId: null,
};

type Dialog = "consent" | "tour" | "question" | "settings" | "start" | "lightshow" | "cuePoints" | "export";

/** The others wait behind it. */
export function topmostDialog(shown: PageState): Dialog | null {
	if (shown.consent) return "consent";
	if (shown.tour) return "tour";
	if (shown.question) return "question";
	if (shown.settingsTab) return "settings";
	if (shown.newProject.open) return "start";
	if (shown.lightshowWizard) return "lightshow";
	if (shown.cuePointsSong) return "cuePoints";
	return shown.export.status === "idle" ? null : "export";
}

type Listener = (state: PageState) => void;

const listeners = new Set<Listener>();

/** Returns the function that ends the subscription. */
export function subscribe(listener: Listener): () => void {
	listeners.add(listener);
	return () => listeners.delete(listener);
}

/** Shows and saves what was changed in place. */
export function emit(): void {
	for (const listener of listeners) {
		try {
			listener(state);
		} catch (error) {
			// To the notice bar. A view that fails must not keep the project from being saved.
			reportError(error);
		}
	}
}

export function update(patch: Partial<PageState>): void {
	Object.assign(state, patch);
	emit();
}

export function updateSectionsEditor(patch: Partial<SectionsEditor>): void {
	update({ sectionsEditor: { ...state.sectionsEditor, ...patch } });
}
