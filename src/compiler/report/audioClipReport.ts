/*
 * Declares the shapes in which the work on audio clips is reported: counts, written clips, stems
 * left out with a reason, and the results of the checks. It holds no logic, only types and one
 * constant with a value for each required member for when no clips were handled. Skipped, failed
 * and unresolved entries are separate types, and the list of stems without a clip draws its
 * reasons from them. Most rules appear twice, as a count and as a flag, and the types do not tie
 * the two together, so code that sets one has to set the other.
 */
import type { UnassignedStem } from "../../planning/laneAssignment.ts";
import type { PlannedAudioClip } from "../clips/plannedAudioClips.ts";

/** What the audio clips stage says of its work. */
export interface AudioClipReport {
	clipWriteStatus: "not_attempted" | "written_experimental" | "written_experimental_with_failures";

	inputStemCount: number;
	inputLaneAssignmentCount: number;
	reviewRequiredInputCount: number;
	compilerReceivedPlannedAudioClipCount: number;
	compilerReceivedFirstFivePlannedAudioClips: PlannedClipSummary[];
	firstFivePlannedAudioClips: PlannedClipSummary[];
	/**
	 * False together with an empty list of failures is the starting state: the prerequisites were
	 * not checked yet. Once they were found wanting, the list names them.
	 */
	audioStagePrerequisitesSatisfied: boolean;
	audioStagePrerequisiteFailures: string[];

	plannedAudioClipCount: number;
	safeAssignableStemCount: number;
	attemptedClipWriteCount: number;
	attemptedInjectionCount: number;
	successfulInjectionCount: number;
	writtenClipCount: number;
	writtenAudioClipCount: number;
	transplantedAudioClipCount: number;
	donorDerivedAudioClipCount: number;
	/** Clips on each track, by the track's name. */
	transplantedClipTargetTrackCounts: Record<string, number>;
	/** The same by group and track: "DRUMS/Drums 1". */
	transplantedClipTargetTrackCountsByPath: Record<string, number>;
	/**
	 * One entry for each written clip, with the track, the file and the position in beats.
	 */
	clipFileRefs: ClipFileRef[];
	/** Every stem of the show that the set does not play, also those that planning left out. */
	stemsWithoutClip: StemWithoutClip[];

	skippedClipCount: number;
	skippedClips: SkippedAudioClip[];
	skippedReviewRequiredCount: number;
	skippedCueDueToMissingDonorCount: number;
	/**
	 * Uses the same entry type as `skippedClips`, whose reason "guide_donor_missing_deferred" is
	 * the one for a missing donor.
	 */
	skippedCueDueToMissingDonor: SkippedAudioClip[];
	failedClipCount: number;
	blockedClipCount: number;
	injectionFailureReasons: { stemId: string; reason: string; targetTrack: string | null }[];

	targetTrackResolutionCount: number;
	resolvedTargetTracks: ResolvedTargetTrack[];
	unresolvedTargetTracks: UnresolvedTargetTrack[];
	/**
	 * The type `never[]` allows nothing but an empty list.
	 */
	resolvedTargetsWithParentGroups: never[];
	/**
	 * This and the other flags for a kept rule start as true, because without clips nothing breaks
	 * a rule. Read them together with `clipWriteStatus`: true in a report that says
	 * "not_attempted" proves nothing about a written set.
	 */
	audioClipTargetsMatchLanePlan: boolean;
	audioClipTargetsAreGoldChildAudioTracks: boolean;
	/**
	 * Null as long as no validation has been made, which differs from a validation with an empty
	 * list of blockers.
	 */
	audioClipTargetValidation: AudioClipTargetValidation | null;
	clipsOnGroupTracks: number;
	noClipsOnGroupTracks: boolean;
	unknownRoleAutoAssignedCount: number;
	noUnknownRoleToInst1: boolean;

	sampleRefValidation: SampleRefValidation | null;
	missingSampleFileCount: number;
	noMissingSampleFiles: boolean;
	staleSampleRefCount: number;
	staleReferenceFileRefs: { index: number; path: string | null; relativePath: string | null }[];
	noStaleSampleRefs: boolean;
	asdFilesReferencedCount: number;
	usedAsdFiles: string[];
	noAsdFilesWritten: boolean;

	audioClipTemplateFound: boolean;
	audioClipTemplateFailureReason: string | null;
	audioClipTemplateSource: string | null;
	selectedAudioClipTemplateTrack: string | null;
	selectedAudioClipTemplateName: string | null;
	/**
	 * What the search for a template looked at, one entry for each candidate. The two flags are
	 * separate because a clip can be there without a reference to a sample.
	 */
	audioClipTemplateSearchCandidates: {
		trackName: string | null;
		hasAudioClip: boolean;
		hasSampleRefInClip: boolean;
	}[];
	usedSyntheticAudioClipPath: boolean;

	/** Members from here on are there only when the stage wrote clips. */
	warpedAudioClipCount?: number;
	/**
	 * Can be true or absent, but not false. Test for its presence.
	 */
	warpEnabled?: true;
	warpMode?: "complex_pro";
	touringWarpOffEnforced?: boolean;
	touringWarpOffViolation?: string;
}

/**
 * Takes the type of each member from `PlannedAudioClip` and adds null. A changed type there
 * carries over by itself, and a renamed member stops this from compiling.
 */
export type PlannedClipSummary = {
	[Member in "stemId" | "role" | "targetTrack" | "groupTarget" | "startBeat" | "durationBeats"]:
		| PlannedAudioClip[Member]
		| null;
};

/** A clip that the stage wrote. The checks find it in the set by its paths. */
export interface ClipFileRef {
	targetParentGroupName: string;
	targetTrackPath: string;
	songId: string;
	stemId: string;
	targetTrack: string;
	clipName: string;
	filePath: string;
	/**
	 * Null when there is no relative path. `filePath` is required, so it is the one to rely on.
	 */
	relativePath: string | null;
	startBeat: number;
	durationBeats: number;
	/**
	 * The literal type leaves no room for a clip whose file is absent. Such a stem is reported as
	 * a `FailedAudioClip` with "audio_file_not_found".
	 */
	fileExists: true;
}

export interface StemWithoutClip {
	stemId: string;
	/** The song's title. */
	song: string;
	fileName: string;
	/**
	 * Built from the reasons of the other types, so a reason added to one of them is accepted here
	 * without an edit. The last two literals exist only in this union and cover stems that never
	 * became a planned clip.
	 */
	reason:
		| SkippedAudioClip["reason"]
		| FailedAudioClip["reason"]
		| UnassignedStem["reason"]
		| "unsupported_file_format"
		| "not_planned";
}

export interface SkippedAudioClip {
	stemId: string;
	reason: "guide_donor_missing_deferred" | "skipped_review_required_assignment" | "asd_ignored";
	targetTrack?: string;
	role?: string;
}

/**
 * `stemId` and `reason` are the only members to count on. The others give details that do not
 * apply to every reason, such as the expected and the actual group for a mismatch.
 */
export interface FailedAudioClip {
	stemId: string;
	reason:
		| "audio_file_not_found"
		| "failed_clip_target_track_mismatch"
		| "failed_clip_target_track_missing"
		| "failed_clip_target_group_mismatch"
		| "failed_clip_target_track_taken"
		| "arranger_automation_missing";
	filePath?: string | null;
	role?: string;
	/**
	 * May be absent, or present with null when no target is known. Handle both.
	 */
	targetTrack?: string | null;
	groupTarget?: string | null;
	/** Why the track was not found. */
	resolveReason?: string;
	expectedGroup?: string;
	parentGroup?: string;
}

export interface ResolvedTargetTrack {
	stemId: string;
	targetTrack: string;
	groupTarget: string;
	parentGroupName: string;
}

/**
 * A narrower view of a failure: `filePath`, `role` and `resolveReason` are not carried over.
 */
export type UnresolvedTargetTrack = Pick<
	FailedAudioClip,
	"stemId" | "targetTrack" | "groupTarget" | "reason" | "expectedGroup" | "parentGroup"
>;

/**
 * The part that both validations share. `stage` is a literal, so a result of another stage cannot
 * be assigned here by mistake.
 */
interface ClipValidation {
	requestedBuildMode: string | null;
	stage: "audio_clips";
	attemptedClipWriteCount: number;
	writtenClipCount: number;
	blockers: string[];
	warnings: string[];
}

/**
 * Members that also occur in `AudioClipReport` are declared here a second time and not derived
 * from it, so a change of name or type has to be made in both places.
 */
export interface AudioClipTargetValidation extends ClipValidation {
	skippedReviewRequiredCount: number;
	blockedClipCount: number;
	clipsOnGroupTracks: number;
	unknownRoleAutoAssignedCount: number;
	fake127TimelineDetected: boolean;
	fake128SpacingDetected: boolean;
	audioClipTargetsMatchLanePlan: boolean;
	audioClipTargetsAreGoldChildAudioTracks: boolean;
}

export interface SampleRefValidation extends ClipValidation {
	staleSampleRefCount: number;
	asdFilesReferencedCount: number;
	missingSampleFileCount: number;
}

/**
 * `Readonly` guards the members against being reassigned, but not the contents of the lists and
 * records. A spread copies only the references, so a push to `clipFileRefs` of such a copy would
 * show up in every other copy. Put a new list in place instead. The optional members are left out,
 * as no clips were written.
 */
export const noAudioClips: Readonly<AudioClipReport> = {
	clipWriteStatus: "not_attempted",
	inputStemCount: 0,
	inputLaneAssignmentCount: 0,
	reviewRequiredInputCount: 0,
	compilerReceivedPlannedAudioClipCount: 0,
	compilerReceivedFirstFivePlannedAudioClips: [],
	firstFivePlannedAudioClips: [],
	audioStagePrerequisitesSatisfied: false,
	audioStagePrerequisiteFailures: [],
	plannedAudioClipCount: 0,
	safeAssignableStemCount: 0,
	attemptedClipWriteCount: 0,
	attemptedInjectionCount: 0,
	successfulInjectionCount: 0,
	writtenClipCount: 0,
	writtenAudioClipCount: 0,
	transplantedAudioClipCount: 0,
	donorDerivedAudioClipCount: 0,
	transplantedClipTargetTrackCounts: {},
	transplantedClipTargetTrackCountsByPath: {},
	clipFileRefs: [],
	stemsWithoutClip: [],
	skippedClipCount: 0,
	skippedClips: [],
	skippedReviewRequiredCount: 0,
	skippedCueDueToMissingDonorCount: 0,
	skippedCueDueToMissingDonor: [],
	failedClipCount: 0,
	blockedClipCount: 0,
	injectionFailureReasons: [],
	targetTrackResolutionCount: 0,
	resolvedTargetTracks: [],
	unresolvedTargetTracks: [],
	resolvedTargetsWithParentGroups: [],
	audioClipTargetsMatchLanePlan: true,
	audioClipTargetsAreGoldChildAudioTracks: true,
	audioClipTargetValidation: null,
	clipsOnGroupTracks: 0,
	noClipsOnGroupTracks: true,
	unknownRoleAutoAssignedCount: 0,
	noUnknownRoleToInst1: true,
	sampleRefValidation: null,
	missingSampleFileCount: 0,
	noMissingSampleFiles: true,
	staleSampleRefCount: 0,
	staleReferenceFileRefs: [],
	noStaleSampleRefs: true,
	asdFilesReferencedCount: 0,
	usedAsdFiles: [],
	noAsdFilesWritten: true,
	audioClipTemplateFound: false,
	audioClipTemplateFailureReason: null,
	audioClipTemplateSource: null,
	selectedAudioClipTemplateTrack: null,
	selectedAudioClipTemplateName: null,
	audioClipTemplateSearchCandidates: [],
	usedSyntheticAudioClipPath: false,
};
