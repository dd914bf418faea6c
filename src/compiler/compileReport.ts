import type { ReferenceSessionAnalysis } from "./referenceSessionAnalyzer.ts";
import { type AudioClipReport, type FailedAudioClip, noAudioClips } from "./report/audioClipReport.ts";
import { type AutomationReport, noAutomation } from "./report/automationReport.ts";
import { type LocatorReport, noLocators } from "./report/locatorReport.ts";
import { type FailedMidiClip, type MidiClipReport, noMidiClips } from "./report/midiClipReport.ts";
import { type SetCheckReport, uncheckedSet } from "./report/setCheckReport.ts";
import { type StructureReport, untouchedStructure } from "./report/structureReport.ts";

/** Why a stage wrote no set, or one that must not be used. */
export type CompileFailure =
	| "failed_reference_analysis"
	| "failed_project_als_path_missing"
	| "failed_missing_analysis_plan"
	| "failed_low_confidence_timeline"
	| "failed_structure_not_verified"
	| "failed_locator_container_missing"
	| "failed_clip_stage_prerequisites"
	| "failed_midi_stage_prerequisites"
	| "failed_automation_stage_prerequisites"
	| "failed_generated_als_scale_information_invalid"
	| "failed_generated_als_numeric_node_invalid"
	| "failed_generated_audio_clip_object_graph_invalid"
	| "failed_audio_clip_not_persisted"
	| "failed_visible_arrangement_audio_clip_mismatch"
	| "failed_visible_arrangement_locator_mismatch"
	| "failed_forbidden_device_present";

/**
 * What one call of the compiler did: every stage starts from the same record and fills in its own members.
 * Files and other parts of the program read the members by these names.
 */
export interface CompileReport
	extends StructureReport,
		LocatorReport,
		AudioClipReport,
		MidiClipReport,
		AutomationReport,
		SetCheckReport {
	stage: string;
	referenceAlsPath: string | null;
	referenceLoaded: boolean;
	referenceTrackCount: number;
	referenceGroupTrackCount: number;

	mvpAudioWriteStrategy: string;
	mvpLocatorWriteStrategy: string;
	referenceVisibleEditBasis: boolean;
	missingGuideDonorPolicy: string;

	/** What the clip stages share. */
	targetTracksUsed: string[];
	failedClips: (FailedAudioClip | FailedMidiClip)[];
	fake127TimelineDetected: boolean;
	fake128SpacingDetected: boolean;

	validationStatus: "pending" | "ok" | "failed";
	finalFileHash: string | null;
	finalFileEqualsReference: boolean | null;
	finalFileEqualsDefault: boolean | null;
	abletonAutoOpenSkipped: boolean;
	manualVerifyRequired: boolean;
	verifiedByAbleton: boolean;
	abletonOpenMode: "manual_only";
	failureCode: CompileFailure | null;

	warnings?: string[];
	blockers?: string[];
	/** Only when the locators stage wanted the set checked in Live first. */
	allowUnverifiedLocatorWrite?: boolean;
}

/** The caller's choices that the report repeats. */
export interface ReportedOptions {
	mvpMode?: boolean;
	mvpAudioWriteStrategy?: string;
	mvpLocatorWriteStrategy?: string;
	missingGuideDonorPolicy?: string;
}

/** The report of a call that has only read the reference set. */
export function createCompileReport(
	stage: string,
	{ referenceAlsPath, status, trackCount, groupTrackCount }: ReferenceSessionAnalysis,
	{
		mvpMode = false,
		mvpAudioWriteStrategy = mvpMode ? "reference_visible_edit" : "reference_visible_transplant",
		mvpLocatorWriteStrategy = mvpAudioWriteStrategy,
		missingGuideDonorPolicy = "defer_cue",
	}: ReportedOptions,
): CompileReport {
	return {
		stage,
		referenceAlsPath,
		referenceLoaded: status === "ok",
		referenceTrackCount: trackCount,
		referenceGroupTrackCount: groupTrackCount,
		...untouchedStructure,
		...noLocators,
		...noAudioClips,
		...noMidiClips,
		...noAutomation,
		...uncheckedSet,
		mvpAudioWriteStrategy,
		mvpLocatorWriteStrategy,
		referenceVisibleEditBasis: mvpMode,
		missingGuideDonorPolicy,
		targetTracksUsed: [],
		failedClips: [],
		fake127TimelineDetected: false,
		fake128SpacingDetected: false,
		validationStatus: "pending",
		finalFileHash: null,
		finalFileEqualsReference: null,
		finalFileEqualsDefault: null,
		abletonAutoOpenSkipped: true,
		manualVerifyRequired: true,
		verifiedByAbleton: false,
		abletonOpenMode: "manual_only",
		failureCode: null,
	};
}
