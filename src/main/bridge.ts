import type { AudioEngineProbe, AudioOut } from "../analysis/engine/engineRecords.ts";
import type { ExportProgressEvent } from "../build/exportProgress.ts";
import type { ProjectArtifactsResult, StepOutcome } from "../build/projectArtifacts.ts";
import type { BuildPlan } from "../build-plan/buildPlan.ts";
import type { AppSettings, CheckedSettings, SettingsSchema } from "../core/appSettings.ts";
import type { GenreProfile, SoundLevelCompliance } from "../core/genreFile.ts";
import type { Language } from "../core/language.ts";
import type { LegalKind } from "../core/legalKinds.ts";
import type { BuildMode, BuildSettings, ProjectModel } from "../core/project/projectModel.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import type { CuePointsExportResult } from "../exports/cuePoints/cuePointsRecords.ts";
import type { CuePointsExportPayload, LightshowExportPayload } from "../exports/exportPayloads.ts";
import type { LightshowManifest } from "../exports/lightshow/lightshowRecords.ts";
import type { PremixRequest, PremixResult } from "../exports/mixRecords.ts";
import type { AudioMetadata, FolderEntry, HeaderMetadata } from "../import/fileRecords.ts";
import type { ImportProgressEvent, ZipImportResult } from "../import/zip/zipRecords.ts";
import type { ProjectFileSnapshot } from "../planning/setlist/savedProject.ts";
import type { StemFile } from "../planning/setlist/setlistSong.ts";
import type {
	BridgeAnswer,
	BridgeDebug,
	BridgeMessageEvent,
	BridgeSendAnswer,
	BridgeStatusSnapshot,
} from "../remote/udpBridgeRecords.ts";
import type { SessionBuildReport, SessionFailure, SessionOptions } from "../session/sessionRecords.ts";
import type { PresetInput, PresetModel, PresetSummary } from "./presets/presetModel.ts";

/**
 * The protocol between page and main process. The page reaches files, processes and the network through
 * the object `gigLoom` alone. Each desktop shell makes that object from the tables below, and the main
 * process answers by the same tables.
 */

/** A request of the page. The records that it carries are types alone; at run time there is the name. */
export interface RequestChannel<Payload, Answer> {
	channel: string;
	carries?: (payload: Payload) => Answer;
}

/** What the main process tells pages unasked. */
export interface PushChannel<Payload> {
	channel: string;
	carries?: (payload: Payload) => void;
}

export const request = <Payload, Answer>(channel: string): RequestChannel<Payload, Answer> => ({ channel });
export const push = <Payload>(channel: string): PushChannel<Payload> => ({ channel });

export const requests = {
	selectFiles: request<{ withArchives: boolean } | undefined, string[]>("gigloom:select-files"),
	selectFolder: request<void, string | null>("gigloom:select-folder"),
	selectProjectLocation: request<void, LocationResult>("gigloom:select-project-location"),

	createNewProject: request<NewProjectRequest, NewProjectResult>("gigloom:create-new-project"),
	openExistingProject: request<void, ProjectLoadResult>("gigloom:open-existing-project"),
	openProjectAtPath: request<string, ProjectLoadResult>("gigloom:open-project-at-path"),
	saveProject: request<{ projectPath: string; project: object }, SaveResult>("gigloom:save-project"),

	listFolderEntries: request<{ folderPath: string }, FolderEntry[]>("gigloom:list-folder-entries"),
	analyzeAudioHeadersFast: request<{ paths: string[] } & OfProject, HeaderMetadata[]>(
		"gigloom:analyze-audio-headers-fast",
	),
	/**
	 * Asked for a whole show whenever its window gets the focus. Null for a stem that has no audio any more, "copied" for
	 * one that plays the project's own file as it was.
	 */
	lookAtFiles: request<{ paths: string[] } & OfProject, (StemFile | "copied" | null)[]>(
		"gigloom:look-at-files",
	),
	analyzeAudioFiles: request<
		{ paths: string[]; validationSettings?: Partial<ValidationSettings> },
		AudioMetadata[]
	>("gigloom:analyze-audio-files"),
	selectArchive: request<void, string | null>("gigloom:select-archive"),
	importZip: request<{ projectPath: string; zipPath: string }, ZipImportResult>("gigloom:import-zip"),
	registerMediaPaths: request<{ paths: string[] } & OfProject, MediaPathsResult>(
		"gigloom:register-media-paths",
	),
	/** The page may play the mix at once. */
	premixMaster: request<PremixRequest & OfProject, PremixResult>("gigloom:premix-master"),
	/** Null for formats that only the page can decode. */
	getWaveform: request<{ path: string } & OfProject, number[] | null>("gigloom:get-waveform"),

	runAudioEngine: request<
		{ filePaths: string[]; deep?: boolean; timeoutMs?: number | null; roles?: string[] } & OfProject,
		AudioOut
	>("gigloom:run-audio-engine"),

	generateBuildPlan: request<{ project: ProjectModel; mode?: BuildMode }, BuildPlan>(
		"gigloom:generate-build-plan",
	),
	generateProjectFolder: request<ExportRequestPayload, ExportResult>("gigloom:generate-project-folder"),
	rerunCueClick: request<{ projectPath: string; alsPath: string; project: ProjectModel }, EmbeddedCues>(
		"gigloom:rerun-cue-click",
	),
	openAbletonSet: request<{ projectAlsPath: string | null; projectPath?: string | null }, OpenStatus>(
		"gigloom:open-ableton-set",
	),
	/** The newest set of a project; null when there is none. */
	findProjectSet: request<{ projectPath: string }, string | null>("gigloom:find-project-set"),
	revealProjectFolder: request<{ projectPath: string }, RevealFolderResult>("gigloom:reveal-project-folder"),
	revealFileInFinder: request<{ path: string }, RevealFileResult>("gigloom:reveal-file-in-finder"),

	generateDiagnosticBundle: request<{ projectPath: string }, { diagnosticsPath: string }>(
		"gigloom:generate-diagnostic-bundle",
	),

	getSettings: request<void, { ok: true; settings: AppSettings; schema: SettingsSchema }>(
		"gigloom:get-settings",
	),
	setSettings: request<Partial<AppSettings>, SettingsResult>("gigloom:set-settings"),
	resetSettings: request<void, SettingsResult>("gigloom:reset-settings"),
	getGenreProfiles: request<void, GenreProfilesResult>("gigloom:get-genre-profiles"),
	getLanguage: request<void, Language>("gigloom:get-language"),
	switchLanguage: request<Language, Language>("gigloom:switch-language"),
	getAppVersion: request<void, string>("gigloom:get-app-version"),

	// Presets have no screen yet; until then these are for the page's console, too.
	listPresets: request<void, PresetSummary[]>("gigloom:list-presets"),
	/** Takes the preset also by itself. */
	savePreset: request<{ preset: PresetInput } | PresetInput, PresetModel>("gigloom:save-preset"),
	loadPreset: request<string, PresetModel | null>("gigloom:load-preset"),
	deletePreset: request<string, { ok: true }>("gigloom:delete-preset"),
	duplicatePreset: request<string, PresetModel | null>("gigloom:duplicate-preset"),
	/** Without a path, these two ask the user for one. */
	exportPreset: request<{ presetId: string; targetPath?: string }, PresetFileResult>("gigloom:export-preset"),
	importPreset: request<{ filePath?: string }, PresetImportResult>("gigloom:import-preset"),

	// The link to the device in Live has no screen yet either.
	startM4LBridge: request<void, BridgeAnswer>("gigloom:m4l-bridge-start"),
	stopM4LBridge: request<void, BridgeAnswer>("gigloom:m4l-bridge-stop"),
	getM4LBridgeStatus: request<void, BridgeStatusSnapshot>("gigloom:m4l-bridge-status"),
	/** Takes the message also by itself. */
	sendM4LBridgeMessage: request<{ message?: unknown }, BridgeSendAnswer>("gigloom:m4l-bridge-send"),
	getM4LBridgeDebug: request<{ clear?: boolean }, BridgeDebug>("gigloom:m4l-bridge-debug"),

	readManifest: request<{ path: string }, unknown>("gigloom:read-manifest"),
	writeManifest: request<{ path: string; data: unknown }, WriteResult>("gigloom:write-manifest"),

	// No screen sends these; they are for the page's console.
	selectProjectFolder: request<void, string | null>("gigloom:select-project-folder"),
	selectTemplate: request<void, string | null>("gigloom:select-template"),
	createProject: request<{ basePath?: string; name?: string }, NewFolderResult>("gigloom:create-project"),
	loadProject: request<void, unknown>("gigloom:load-project"),
	listFolderSongs: request<{ folderPath: string }, FolderEntry[]>("gigloom:list-folder-songs"),
	cancelImport: request<{ importId: string }, CancelImportResult>("gigloom:cancel-import"),
	copyStems: request<{ sourceFiles: string[]; targetFolder: string }, string[]>("gigloom:copy-stems"),
	probeAudioEngine: request<void, AudioEngineProbe>("gigloom:probe-audio-engine"),
	applyAudioAnalysis: request<{ stemDeep: object | null; audioOut: AudioOut | null }, object | null>(
		"gigloom:apply-audio-analysis",
	),
	runVerifyScan: request<{ projectPath: string; projectId?: string | null }, object>(
		"gigloom:run-verify-scan",
	),
	generateAcceptanceReport: request<
		{ projectPath: string; projectId?: string | null; buildId?: string | null; remoteStatus?: string | null },
		object
	>("gigloom:generate-acceptance-report"),
	getLastRunDiagnosticsDir: request<void, { ok: true; path: string | null }>(
		"gigloom:get-last-run-diagnostics-dir",
	),
	writeLog: request<
		{ level?: string; message?: string; data?: unknown },
		{ ok: true; file: string } | { ok: false; error: string }
	>("gigloom:write-log"),
	buildGigLoomSession: request<SessionRequest, SessionBuildReport | SessionFailure>(
		"gigloom:build-gigloom-session",
	),
	createAlsShell: request<SetShellRequest, SetShellResult>("gigloom:create-als-shell"),
	inspectAlsForOpen: request<
		{ projectAlsPath: string; requiredTrackNames?: string[] | null },
		SetInspectionResult
	>("gigloom:inspect-als-for-open"),
};

export const appRequests = {
	quit: request<void, { ok: true }>("gigloom:app-quit"),
};

export const consentRequests = {
	getStatus: request<void, ConsentStatus>("gigloom:consent-status"),
	readText: request<LegalTextRequest, LegalText>("gigloom:consent-read-text"),
	accept: request<{ locale: Language; processingConsent: boolean }, { ok: boolean }>(
		"gigloom:consent-accept",
	),
	/** For developers: the next start asks again. */
	clear: request<void, { ok: true }>("gigloom:consent-clear"),
};

export const updaterRequests = {
	getStatus: request<void, UpdateState>("gigloom:update-status"),
	checkNow: request<void, UpdateState>("gigloom:update-check-now"),
	installNow: request<void, { ok: true }>("gigloom:update-install-now"),
};

export const updaterPushes = {
	onStatusChange: push<UpdateState>("gigloom:update-status"),
};

export const lightshowRequests = {
	pickOutputDir: request<void, OutputDirResult>("gigloom:lightshow-pick-output-dir"),
	exportBundle: request<LightshowExportPayload & OfProject, LightshowManifest | DeskExportRefusal>(
		"gigloom:lightshow-export-bundle",
	),
};

export const cuePointsRequests = {
	pickOutputDir: request<void, OutputDirResult>("gigloom:cuepoints-pick-output-dir"),
	exportBundle: request<CuePointsExportPayload & OfProject, CuesBesideSet | DeskExportRefusal>(
		"gigloom:cuepoints-export-bundle",
	),
};

export const pushes = {
	onMenuAction: push<MenuChoice>("gigloom:menu-action"),
	onOpenExternalPath: push<ExternalProject>("gigloom:open-external"),
	onImportProgress: push<ImportProgressEvent>("gigloom:import-progress"),
	onExportProgress: push<ExportProgressEvent>("gigloom:export-progress"),
	/** The song that an export for the lighting desk has come to, from 1. */
	onDeskExportProgress: push<{ song: number; total: number }>("gigloom:desk-export-progress"),
	onM4LBridgeMessage: push<BridgeMessageEvent>("gigloom:m4l-bridge-message"),
	onMainProcessError: push<ErrorSummary>("main-process-error"),
};

type Operations<Table> = {
	[Name in keyof Table]: Table[Name] extends RequestChannel<infer Payload, infer Answer>
		? (...payload: undefined extends Payload ? [payload?: Payload] : [payload: Payload]) => Promise<Answer>
		: never;
};

type Subscriptions<Table> = {
	[Name in keyof Table]: Table[Name] extends PushChannel<infer Payload>
		? (listener: (payload: Payload) => void) => Unsubscribe
		: never;
};

export type Unsubscribe = () => void;

/**
 * The object that the page finds as `gigLoom`. An operation fails with the main process's message where
 * the main process throws.
 */
export interface GigLoom extends Operations<typeof requests>, Subscriptions<typeof pushes> {
	app: Operations<typeof appRequests>;
	consent: Operations<typeof consentRequests>;
	updater: Operations<typeof updaterRequests> & Subscriptions<typeof updaterPushes>;
	lightshow: Operations<typeof lightshowRequests>;
	cuepoints: Operations<typeof cuePointsRequests>;
	/** Where a dropped file or folder lies; "" where the shell cannot tell. */
	getPathForFile(file: File): Promise<string>;
	/** The address under which the page can play and fetch a registered audio file. */
	getStemMediaUrl(filePath: string): string;
}

declare global {
	interface Window {
		/** Missing where the page is opened without a desktop shell. */
		gigLoom?: GigLoom;
	}
}

/** What a desktop shell brings to carry the tables above. */
export interface Wire {
	ask<Answer>(channel: string, payload: unknown): Promise<Answer>;
	listen<Payload>(channel: string, listener: (payload: Payload) => void): Unsubscribe;
	getPathForFile(file: File): Promise<string>;
	/** Stands before a file's path, encoded as one URL component. */
	mediaAddress: string;
}

export function createBridge(wire: Wire): GigLoom {
	return {
		...operations(requests, wire),
		...subscriptions(pushes, wire),
		app: operations(appRequests, wire),
		consent: operations(consentRequests, wire),
		updater: { ...operations(updaterRequests, wire), ...subscriptions(updaterPushes, wire) },
		lightshow: operations(lightshowRequests, wire),
		cuepoints: operations(cuePointsRequests, wire),
		getPathForFile: (file) => wire.getPathForFile(file).catch(() => ""),
		getStemMediaUrl: (filePath) => wire.mediaAddress + encodeURIComponent(filePath),
	};
}

export function operations<Table extends Record<string, { channel: string }>>(
	table: Table,
	wire: Wire,
): Operations<Table> {
	return eachMember(table, (channel) => (payload: unknown) => wire.ask(channel, payload ?? {}));
}

export function subscriptions<Table extends Record<string, { channel: string }>>(
	table: Table,
	wire: Wire,
): Subscriptions<Table> {
	return eachMember(table, (channel) => (listener: (payload: unknown) => void) => {
		return wire.listen(channel, listener);
	});
}

/** Untyped on purpose: the two types above say what each table becomes. */
function eachMember(table: Record<string, { channel: string }>, make: (channel: string) => unknown) {
	return Object.fromEntries(
		Object.entries(table).map(([name, { channel }]): unknown[] => [name, make(channel)]),
	);
}

/** What the page does for the menu. */
export type MenuAction =
	| `set-language-${Language}`
	| "check-for-updates"
	| "open-settings"
	| "new-project"
	| "open-project"
	| "save-project"
	| "save-project-as"
	| "import-folder"
	| "import-stems"
	| "import-zip"
	| "simple-create-als-and-open"
	| "create-ableton"
	| "reveal-project-folder"
	| "lightshow-export-wizard"
	| "cuepoints-export-wizard"
	| "edit-project-name"
	| "add-song"
	| "delete-selected-song"
	| "move-song-up"
	| "move-song-down"
	| "analyze-map"
	| "analyze-all-songs"
	| "clear-setlist"
	| "open-existing-als-in-ableton"
	| "reveal-als-in-finder"
	| "reveal-ltc-map"
	| "rerun-cue-click"
	| "toggle-theme"
	| "write-manifest-file"
	| "read-manifest-file"
	| "generate-diagnostic-bundle";

export interface MenuChoice {
	action: MenuAction;
	/** False for a click. A text field may want the key for itself. */
	byKey: boolean;
}

/** Whether the texts are accepted as they are today, and which are not. */
export interface ConsentValidity {
	valid: boolean;
	/** Accepted in another version. */
	outdated: LegalKind[];
	missing: LegalKind[];
}

export interface ConsentStatus extends ConsentValidity {
	ok: true;
	currentVersions: Readonly<Record<LegalKind, string>>;
	/** Of what was accepted last, as the next two. */
	acceptedAt: string | null;
	locale: string | null;
	processingConsent: boolean;
	/** Where the texts can be read at any time: a web page, or a folder of this machine. */
	textsAt: string;
}

export interface LegalTextRequest {
	kind: LegalKind;
	locale: Language;
	version: string;
}

export type LegalText = { ok: true; markdown: string } | { ok: false; error: string };

export interface UpdateState {
	status: "idle" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error";
	/** The version on offer. */
	version: string | null;
	releaseDate: string | null;
	downloadPercent: number;
	bytesPerSecond: number;
	/** In bytes, as is what has come so far. */
	total: number;
	transferred: number;
	errorMessage: string | null;
	/** False for a copy that has nowhere to ask for a new version. */
	updatesItself: boolean;
}

/** For requests that name stems by their saved paths: the project knows where their audio is today. */
export interface OfProject {
	/** Null while the project has no folder. */
	projectPath: string | null;
}

/** Messages are German; the page shows its own texts where it has them. */
export type LocationResult =
	| { ok: true; canceled: false; path: string; message: string }
	| { ok: false; canceled: true; message: string };

export interface NewProjectRequest {
	projectName: string;
	parentFolder: string;
	/** The open project, when its songs go on in the new one. What only its folder has of their stems comes along. */
	from?: { projectPath: string; stemPaths: string[] } | null;
}

export type NewProjectResult =
	| {
			ok: true;
			canceled: false;
			project: ProjectFileSnapshot;
			projectPath: string;
			gigLoomPath: string;
			message: string;
	  }
	| {
			ok: false;
			canceled: false;
			message: string;
			error?: string;
			/** The folder of that name when it holds a project already; it was left as it is. */
			existingProjectPath?: string;
	  };

export type ProjectLoadResult =
	| {
			ok: true;
			canceled: false;
			/** The file's `project`, else the whole file. */
			project: unknown;
			raw: unknown;
			/** The project file. */
			path: string;
			message: string;
	  }
	| { ok: false; canceled: boolean; message: string; error?: string };

export interface MediaPathsResult {
	ok: true;
	count: number;
	/** By path, a text that changes with the file. */
	versions: Record<string, string>;
}

export type SaveResult =
	| {
			ok: true;
			path: string;
			/** Somebody else has saved the project, too, since it was opened here. Their file is kept there. */
			othersWorkAt: string | null;
	  }
	| {
			ok: false;
			reason: "missing_input" | "linked_folder" | "no_folder" | "newer_version";
			error: string;
	  };

export type NewFolderResult =
	| { ok: true; canceled: false; projectPath: string; gigLoomPath: string; message: string }
	| { ok: false; canceled: boolean; message: string; error?: string };

/** "cancel_requested", "not_found" or "invalid_import_id". */
export interface CancelImportResult {
	ok: boolean;
	status: string;
	importId?: string;
}

/**
 * The template, the click and the version of Live stand in the project. Build settings that stand here go before
 * the project's.
 */
export interface ExportRequestPayload extends BuildSettings {
	/** The project folder. */
	outputRoot: string;
	project: ProjectModel;
	buildPlan: BuildPlan;
	/** Measured loudness in LUFS, of the songs that have one. */
	loudnessSourcesBySongId: Record<string, number> | null;
}

export interface EmbeddedCues extends StepOutcome {
	/** By track, for those that were to get some. */
	clipsWritten?: Record<string, number>;
}

export type ExportResult = ProjectArtifactsResult;

/** What is left out is as an export has it, but without timecode. */
export type SessionRequest = Pick<SessionOptions, "projectPath" | "defaultAlsPath"> &
	Partial<
		Omit<SessionOptions, "writeLoopMarkers" | "writeAutoTuneClips" | "writeAbleSetClips" | "writeMidiDevices">
	>;

export interface SetShellRequest {
	/** The folder of the project, or the one around it. */
	outputRoot: string;
	projectName: string;
	templatePath: string;
}

export type SetShellResult =
	| {
			ok: boolean;
			/** "generated_with_template_copy", or why there is no set. */
			status: string;
			projectPath: string;
			targetAlsPath: string | null;
			hasAls: boolean;
			mode: "template_copy" | "assisted_only";
			warning: string | null;
	  }
	| { ok: false; status: "invalid_input" | "error"; message: string };

export type SetInspectionResult =
	| {
			ok: true;
			status: "written_structure_present" | "written_structure_missing";
			path: string;
			/** SHA-256 of the file. */
			hash: string;
			containsRequiredTracks: boolean;
			missingTrackNames: string[];
			foundTrackNames: string[];
	  }
	| {
			ok: false;
			status: "missing_path" | "inspect_error";
			path?: string;
			error?: string;
			containsRequiredTracks: false;
	  };

export interface OpenStatus {
	/** Missing before the first attempt. */
	ok?: boolean;
	status: "idle" | "missing_file" | "invalid_file_type" | "file_ok" | "failed_to_open" | "open_requested";
	path: string | null;
	message: string;
	/** The operating system's words. */
	error?: string;
	/** Whether the project's folder was shown in the set's place. */
	folderOpened?: boolean;
	at: string | null;
}

export interface RevealFolderResult {
	ok: boolean;
	status: "opened_by_os" | "failed_to_open";
	path: string;
	message: string;
	error: string | null;
}

export type RevealFileResult =
	{ ok: true; path: string } | { ok: false; reason: "no_path" | "no_file" | "shell_threw"; error?: string };

export type OutputDirResult =
	{ ok: true; canceled: boolean; path: string | null } | { ok: false; error: "pick_failed"; message: string };

export interface CuesBesideSet extends CuePointsExportResult {
	/** Of the timecode that the last set with any sends. It can come from a computer with other settings. */
	setFrameRate?: number;
}

/** Nothing was written. */
export interface DeskExportRefusal {
	ok: false;
	error: "invalid_payload" | "export_runs" | "export_failed";
	message: string;
}

export type SettingsResult =
	({ ok: true } & CheckedSettings) | { ok: false; reason: "save_failed" | "reset_failed"; error: string };

export type GenreProfilesResult =
	| { ok: true; genres: GenreProfile[]; compliance: SoundLevelCompliance }
	| { ok: false; reason: "genre_profiles_load_failed"; error: string };

interface PresetFailure {
	ok: false;
	canceled: boolean;
	message: string;
}

export type PresetFileResult = { ok: true; path: string } | PresetFailure;

export type PresetImportResult = { ok: true; preset: PresetModel } | PresetFailure;

export type WriteResult = { ok: true; path: string } | { ok: false; path: string | null; error: string };

/** A project that the operating system handed over. */
export interface ExternalProject {
	kind: "project";
	path: string;
	/** The project file to load. */
	jsonPath: string;
}

/** A failure that nothing in the main process caught. */
export interface ErrorSummary {
	kind: "uncaughtException" | "unhandledRejection";
	message: string;
	stack: string | null;
	ts: string;
}
