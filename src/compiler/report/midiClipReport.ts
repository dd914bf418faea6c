/*
 * Describes the outcome of writing MIDI clips: how many were planned, tried, written, failed,
 * blocked or skipped, and what two validations found. Each validation repeats some of the report's
 * counts beside its own blockers and warnings, so a count that changes has to change in both
 * places. A constant gives the report for a stage that has not run.
 */
import type { MidiControlPlan } from "../clips/sectionControlPlan.ts";

/** What the section clips stage says of its work. */
export interface MidiClipReport {
	midiClipWriteStatus: "not_attempted" | "written_experimental" | "written_experimental_with_failures";
	/** Controller data is planned, never written. */
	ccWriteStatus: "planned_not_written";
	/**
	 * Null in the starting value, where no plan has been made part of the report.
	 */
	midiControlPlan: MidiControlPlan | null;

	midiClipTemplateSource: string | null;
	selectedMidiClipTemplateTrack: string | null;
	selectedMidiClipTemplateName: string | null;

	plannedMidiClipCount: number;
	attemptedMidiClipWriteCount: number;
	writtenMidiClipCount: number;
	writtenMidiClips: WrittenMidiClip[];
	failedMidiClipCount: number;
	blockedMidiClipCount: number;
	skippedMidiClipCount: number;
	skippedLowConfidenceCount: number;
	/**
	 * Mixes two shapes: controls that the plan itself skipped, and clips left out for low
	 * confidence. Code that reads an entry has to tell them apart before it uses a member that one
	 * of them lacks.
	 */
	skippedControls: (MidiControlPlan["skippedControls"][number] | SkippedMidiClip)[];

	midiClipsOnAudioTracks: number;
	/**
	 * States the count above it as a yes or no. The two are separate members that no type ties
	 * together, so whoever sets the count must set the flag too: 0 goes with true.
	 */
	noMidiClipsOnAudioTracks: boolean;
	midiClipsOnGroupTracks: number;
	noMidiClipsOnGroupTracks: boolean;
	unknownMidiTargetCount: number;
	noUnknownMidiTargets: boolean;
	midiClipTargetsMatchPlan: boolean;
	midiClipTargetsAreGoldMidiTracks: boolean;
	midiClipTargetValidation: MidiClipTargetValidation | null;

	staleReferenceMidiClipCount: number;
	noStaleReferenceMidiClips: boolean;
	malformedMidiClipCount: number;
	/**
	 * Can hold nothing but an empty list; malformed clips are told by the count above and by the
	 * blockers of the schema validation.
	 */
	invalidMidiNotes: never[];
	duplicateMidiClipIdCount: number;
	duplicateMidiClipIds: never[];
	noDuplicateMidiClipIds: boolean;
	duplicateMidiEventIdCount: number;
	noDuplicateMidiEventIds: boolean;
	midiClipSchemaValid: boolean;
	midiClipSchemaValidation: MidiClipSchemaValidation | null;
}

export interface WrittenMidiClip {
	name: string | null;
	targetTrack: string;
	startBeat: number;
	durationBeats: number;
	noteCount: number;
}

export interface SkippedMidiClip {
	name: string | null;
	targetTrack: string;
	confidence: number;
	reason: "skipped_low_confidence";
}

/**
 * Serves as a blocker of the schema validation, although its reasons also cover target tracks and
 * automation, not just notes.
 */
export interface FailedMidiClip {
	name: string | null;
	reason:
		| "failed_midi_target_track_unknown"
		| "failed_midi_target_track_mismatch"
		| "failed_midi_target_track_missing"
		| "failed_midi_note_invalid"
		| "arranger_automation_missing";
	targetTrack: string;
	plannedType?: string;
}

/**
 * Stops a clip because of where it would go: the target is unknown, or it is known but not allowed
 * for the planned type.
 */
export interface MidiTargetBlocker {
	name: string | null;
	targetTrack: string;
	plannedType?: string;
	reason: "unknown_midi_target" | "target_not_allowed_for_type";
}

export interface MidiClipTargetValidation {
	requestedBuildMode: string | null;
	stage: "midi_clips";
	attemptedMidiClipWriteCount: number;
	writtenMidiClipCount: number;
	skippedLowConfidenceCount: number;
	blockedMidiClipCount: number;
	midiClipsOnAudioTracks: number;
	midiClipsOnGroupTracks: number;
	unknownMidiTargetCount: number;
	staleReferenceMidiClipCount: number;
	fake127TimelineDetected: boolean;
	fake128SpacingDetected: boolean;
	blockers: MidiTargetBlocker[];
	warnings: string[];
}

export interface MidiClipSchemaValidation {
	requestedBuildMode: string | null;
	stage: "midi_clips";
	malformedMidiClipCount: number;
	duplicateMidiClipIdCount: number;
	duplicateMidiEventIdCount: number;
	midiClipSchemaValid: boolean;
	blockers: FailedMidiClip[];
	warnings: string[];
}

/**
 * The flags start as true because no offending clip has been counted, not because a check has
 * passed. Whether one ran is told by the two validation members, which are null here, and by the
 * status "not_attempted".
 */
export const noMidiClips: Readonly<MidiClipReport> = {
	midiClipWriteStatus: "not_attempted",
	ccWriteStatus: "planned_not_written",
	midiControlPlan: null,
	midiClipTemplateSource: null,
	selectedMidiClipTemplateTrack: null,
	selectedMidiClipTemplateName: null,
	plannedMidiClipCount: 0,
	attemptedMidiClipWriteCount: 0,
	writtenMidiClipCount: 0,
	writtenMidiClips: [],
	failedMidiClipCount: 0,
	blockedMidiClipCount: 0,
	skippedMidiClipCount: 0,
	skippedLowConfidenceCount: 0,
	skippedControls: [],
	midiClipsOnAudioTracks: 0,
	noMidiClipsOnAudioTracks: true,
	midiClipsOnGroupTracks: 0,
	noMidiClipsOnGroupTracks: true,
	unknownMidiTargetCount: 0,
	noUnknownMidiTargets: true,
	midiClipTargetsMatchPlan: true,
	midiClipTargetsAreGoldMidiTracks: true,
	midiClipTargetValidation: null,
	staleReferenceMidiClipCount: 0,
	noStaleReferenceMidiClips: true,
	malformedMidiClipCount: 0,
	invalidMidiNotes: [],
	duplicateMidiClipIdCount: 0,
	duplicateMidiClipIds: [],
	noDuplicateMidiClipIds: true,
	duplicateMidiEventIdCount: 0,
	noDuplicateMidiEventIds: true,
	midiClipSchemaValid: true,
	midiClipSchemaValidation: null,
};
