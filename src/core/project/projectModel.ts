import { makeId, nowIso } from "../ids.ts";
import { fillRecord, type RecordInput } from "../records.ts";
import type { SongModel } from "./songModel.ts";
import type { StemModel } from "./stemModel.ts";
import type { SyncStateModel } from "./syncState.ts";
import type { TemplateRoutingConfig } from "./templateRoutingRecords.ts";
import {
	normalizeValidationSettings,
	type ValidationSettings,
	type ValidationSettingsInput,
} from "./validationSettings.ts";

export const CONFIDENCE_LEVELS = ["confirmed", "high", "medium", "low", "needs_review", "unknown"] as const;
export type ConfidenceLevel = (typeof CONFIDENCE_LEVELS)[number];

/** Who owns an element of a set. */
export const OWNERS = ["gigloom", "ableton", "user", "unknown"] as const;
export type Owner = (typeof OWNERS)[number];

export const BUILD_MODES = [
	"template_copy",
	"generated_als",
	"hybrid",
	"assisted",
	"deep_als_experimental",
] as const;
export type BuildMode = (typeof BUILD_MODES)[number];

export const AUTOMATION_WRITE_MODES: readonly string[] = [
	"generated_als",
	"template",
	"maxforlive_runtime",
	"maxforlive_patch",
	"remote_script_patch",
	"manual",
	"unsupported",
];

/** The project as planning and the build see it. */
export interface ProjectModel {
	id: string;
	name: string;
	createdAt: string;
	updatedAt: string;
	setlist: Setlist;
	showTemplate: string | null;
	outputTemplate: string;
	buildSettings: BuildSettings;
	/** "bundled_default", "project_specific" or "assisted_only". */
	templateSource: string;
	defaultTemplateId: string;
	templateSettings: TemplateSettings;
	templateRoutingConfig: TemplateRoutingConfig | null;
	knownSongs: KnownSong[];
	knownSongsUpdatedAt: string | null;
	stemValidationReport: StemValidationFindings | null;
	validationSettings: ValidationSettings;
	/** Of the last build; empty before the first. */
	syncState: Partial<SyncStateModel>;
	validationReport: object | null;
	sessionHealth: object | null;
	abletonConnection: { mode: string; status: string };
	appVersion: string;
	projectSchemaVersion: string;
	settings: ProjectSettings | null;
	/** The project folder, in a project that the main process made. */
	projectPath?: string;

	// The page's projects have neither; where one is there, it is checked.
	importResult?: { stems: StemModel[] } | null;
	templateVerifyReport?: TemplateVerifyFindings | null;
}

export interface Setlist {
	id: string;
	name: string;
	songs: SongModel[];
	/** Song ids in play order; songs that it does not name follow in list order. */
	order: string[];
}

export interface BuildSettings extends Partial<BuildChoices> {
	mode?: BuildMode;
	/** Asks for the older direct set writer. */
	experimentalAlsWriteEnabled?: boolean;
	enableAudioEngine?: boolean;

	// The page sets these for every export.
	timelineGapBars?: number;
	warpEnabled?: boolean;
	ableSet?: boolean;
	deepSections?: boolean;
	autoMixStems?: boolean;
	midiEnabled?: boolean;
	midiDevices?: MidiDeviceEntry[];

	// No screen sets these; the build has a default for each.
	alsWriteStage?: string;
	referenceAlsPath?: string;
	timelineStartBeat?: number;
	sectionConfidenceThreshold?: number;
	sectionLocatorMode?: string;
	stemMixProfile?: string;
	/** Goes into the build's runtime trace as it is. */
	runtimeTrace?: object | null;
}

/** With these, somebody who looks for a fault in a set stops its build at a stage. No screen sets them. */
export interface BuildChoices {
	/** How far the build goes, and where it waits for the user's check in Live. */
	fullBuildMode: string;
	/** Otherwise the set is a copy of its template. */
	simpleAlsAction: boolean;
	playbackProfileId: string;
	/** A later stage than the first asks for a structure that was checked in Live. */
	referenceBuildStage: string;
	manualVerify: ManualVerify;
	// What may be written without that check.
	allowUnverifiedLocatorWrite: boolean;
	allowUnverifiedClipWrite: boolean;
	allowUnverifiedMidiWrite: boolean;
	allowUnverifiedAutomationWrite: boolean;
}

/** What the user has checked in Live. */
export interface ManualVerify {
	verifiedByAbleton?: boolean;
	verifiedStage?: string;
}

export interface TemplateSettings {
	/** The template set; the default path stands for the one among the application's assets. */
	templatePath: string | null;
	templateName: string | null;
	templateSelectedAt?: string | null;
	templateManifestPath?: string;
	/** As read from its file; the manifest verification judges it. */
	templateManifest?: unknown;
	templateManifestStatus?: string;
	/** The user accepted the manifest's blockers: planning reports them as warnings. */
	templateManifestOverrideUsed?: boolean;
}

/** The project's own options as the page holds them and the project file stores them. */
export interface ProjectSettings {
	/** "Live 11" or "Live 12". */
	abletonVersion: string;
	sampleRate: string;
	bitDepth: string;
	songGapBars: number;
	warp: boolean;
	ableSet: boolean;
	deepSections: boolean;
	autoMixStems: boolean;
	midiEnabled: boolean;
	midiDevices: MidiDeviceEntry[];
}

/** One MIDI-controlled device on stage. */
export interface MidiDeviceEntry {
	id: string;
	name: string;
	/** Name of the system's MIDI output; empty when it is chosen in Live. */
	port: string;
	/** 1 to 16. */
	channel: number;
	profileId: string;
	cc?: number;
	sceneCount?: number;
	/** By scene value, for the page only. */
	sceneNames?: string[];
}

/** A song title that the import looks for in file names. */
export interface KnownSong {
	id?: string;
	title: string;
	aliases?: string[];
	order?: number | null;
	artist?: string | null;
	notes?: string | null;
}

/** What planning and the build read of a template's verification. */
export interface TemplateVerifyFindings {
	status: string;
	overrideUsed?: boolean;
	compatibility?: { status: string };
	templateStructureMode?: string;
}

/** What planning reads of a stem validation report. */
export interface StemValidationFindings {
	status: string;
	summary: { songsChecked: number; stemsChecked: number };
	issues: { severity: string }[];
	hardBlockersCount: number;
	reviewRequiredCount: number;
	infosCount: number;
	blockers: string[];
	warnings: string[];
	settingsSnapshot: ValidationSettings;
}

export type ProjectModelInput = RecordInput<Omit<ProjectModel, "validationSettings">> & {
	readonly validationSettings?: ValidationSettingsInput | null;
	/** Counts only without `templateSettings`. */
	readonly templatePath?: string | null;
};

export function createProjectModel(input: ProjectModelInput = {}): ProjectModel {
	const now = nowIso();
	return fillRecord<ProjectModel>(
		{
			id: input.id ?? makeId("project"),
			name: "Untitled Project",
			createdAt: now,
			updatedAt: now,
			setlist: input.setlist ?? { id: makeId("setlist"), name: "Setlist", songs: [], order: [] },
			showTemplate: null,
			outputTemplate: "default",
			buildSettings: {
				mode: "template_copy",
				experimentalAlsWriteEnabled: false,
				enableAudioEngine: true,
			},
			templateSource: "bundled_default",
			defaultTemplateId: "gig_loom_default",
			templateSettings: {
				templatePath: input.templatePath ?? "assets/templates/default/GIG_LOOM_Default.als",
				templateName: "GIG LOOM Default Ableton Template",
				templateManifestPath: "assets/templates/default/template-manifest.json",
				templateManifest: null,
				templateManifestStatus: "generated_from_profile",
				templateManifestOverrideUsed: false,
			},
			templateRoutingConfig: null,
			knownSongs: [],
			knownSongsUpdatedAt: null,
			stemValidationReport: null,
			validationSettings: normalizeValidationSettings(input.validationSettings),
			syncState: {},
			validationReport: null,
			sessionHealth: null,
			abletonConnection: { mode: "mock", status: "disconnected" },
			appVersion: "1.0.0",
			projectSchemaVersion: "1.0.0",
			settings: null,
		},
		{ ...input, validationSettings: null },
	);
}
