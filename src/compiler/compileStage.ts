import type { StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import type { ManualVerify } from "../core/project/projectModel.ts";
import type { SetText } from "../live-set/openSets.ts";
import type { FinalAlsIntegrity } from "../live-set/setIntegrity.ts";
import type { LaneAssignmentPlan } from "../planning/laneAssignment.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { AutomationPlan } from "./automation/automationPlan.ts";
import type { PlannedAudioClip } from "./clips/plannedAudioClips.ts";
import type { MidiControlPlan } from "./clips/sectionControlPlan.ts";
import type { CompileFailure, CompileReport, ReportedOptions } from "./compileReport.ts";

/**
 * One step on the way from the reference set to the show's set. A stage decides: it gets texts and plans
 * and returns the new text. Reading, checking and writing files is done around it, the same for all stages.
 */
export type CompileStage = (input: StageInput) => StageResult;

export interface StageInput {
	/** The set to edit. The positions of its tracks hold for all edits of the stage: splice them once. */
	readonly set: SetText;
	/** The reference set, for donors. */
	readonly reference: SetText;
	/** The folder that holds the project's set. */
	readonly projectPath: string;
	readonly show: PlannedShow;
	/** Used instead of the one that the automation stage would make. */
	readonly automationPlan: AutomationPlan | null;
	readonly options: CompileOptions;
	readonly manualVerify: ManualVerify | null;
	readonly existingIntegrity: ExistingIntegrity | null;
}

export type StageResult = EditedSet | StageRefusal;

export interface EditedSet {
	xml: string;
	/** The members of the compile report that this stage fills. */
	report: Partial<CompileReport>;
	sideFiles?: SideFiles;
}

/** The stage could not do its work; the project's set stays as it is. */
export interface StageRefusal {
	failureCode: CompileFailure;
	report?: Partial<CompileReport>;
	sideFiles?: SideFiles;
}

/** Files for support by their names in the project: texts and bytes as they are, records as JSON. */
export type SideFiles = Record<string, string | Uint8Array | object>;

export interface CompileOptions extends ReportedOptions {
	/** The title that AbleSet shows; without one, the set file's name. */
	projectName?: string;
	requestedBuildMode?: string | null;
	allowFallbackTimeline?: boolean;
	allowUnverifiedLocatorWrite?: boolean;
	allowUnverifiedClipWrite?: boolean;
	allowUnverifiedMidiWrite?: boolean;
	allowUnverifiedAutomationWrite?: boolean;
	laneAssignmentPlan?: LaneAssignmentPlan | null;
	stemDeepAnalysis?: StemDeepAnalysis | null;
	mvpPlannedAudioClips?: readonly PlannedAudioClip[];
	plannedAudioClips?: readonly PlannedAudioClip[];
	reviewRequiredInputCount?: number;
	/** Audio clips follow the set's tempo. */
	warpEnabled?: boolean;
	midiControlPlan?: MidiControlPlan;
	minMidiConfidence?: number;
	sectionConfidenceThreshold?: number;
	/** The output of each track that does not keep the reference set's, by the track's name. */
	outputs?: ReadonlyMap<string, string>;
	/** In dB, on top of the faders of the song's stems. */
	loudnessGainsBySongId?: Readonly<Record<string, number>> | null;
}

/** What an inspection of the project's set found before this call. */
export type ExistingIntegrity = Partial<
	Pick<
		FinalAlsIntegrity,
		"finalFileEqualsDefault" | "groupTrackCount" | "missingRequiredGoldTracks" | "audioClipCount"
	>
> & {
	midiClipCount?: number;
	remainingAudioClipCount?: number;
	remainingMidiClipCount?: number;
	remainingAutomationEventCount?: number;
};
