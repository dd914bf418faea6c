/*
 * Turns the outcome of MIDI clip placement into fields of the compile report. Failed clips are
 * sorted by reason first, then counted into two groups, targets and schema. Both groups enter the
 * report twice, flat at its top level and again inside a validation object, so the two views
 * cannot differ. The tracks serve to look up what lies behind a missing target and to count
 * leftover clips.
 */
import { decodeXml, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { findTrackByName, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import type { CompileReport } from "../compileReport.ts";
import type { MidiTargetBlocker } from "../report/midiClipReport.ts";
import type { PlacedMidiClips } from "./midiClipPlacement.ts";
import type { MidiControlPlan } from "./sectionControlPlan.ts";

/** What the compile report says of the stage's work. */
export function describeMidiClipWork(
	plan: MidiControlPlan,
	{ writtenMidiClips, skippedClips, failedClips }: PlacedMidiClips,
	tracks: readonly TrackEntry[],
	requestedBuildMode: string | null,
): Partial<CompileReport> {
	// Matches one exact reason. A clip that failed with a reason not asked for below, such as
	// "arranger_automation_missing", still counts in `failedClips` and in the blocked total.
	const failedFor = (reason: string) => failedClips.filter((clip) => clip.reason === reason);
	const unknownTargets = failedFor("failed_midi_target_track_unknown");
	const wrongTypes = failedFor("failed_midi_target_track_mismatch");
	const malformed = failedFor("failed_midi_note_invalid");
	const missingTracks = failedFor("failed_midi_target_track_missing");
	// Placement calls a target missing both when no track has the name and when the track is not a
	// MIDI one. Looking it up again without a type separates the two: a name that is not found
	// counts for neither type.
	const countAimedAt = (type: TrackType) =>
		missingTracks.filter(({ targetTrack }) => findTrackByName(tracks, targetTrack)?.type === type).length;
	// Joins controls that the plan left out with clips that placement skipped. Four such controls
	// and one unsure clip make `skippedMidiClipCount` 5, while `skippedLowConfidenceCount` stays
	// 1.
	const skippedControls = [...plan.skippedControls, ...skippedClips];
	const targets = {
		attemptedMidiClipWriteCount: plan.generatedClips.length,
		writtenMidiClipCount: writtenMidiClips.length,
		skippedLowConfidenceCount: skippedClips.length,
		blockedMidiClipCount: failedClips.length,
		midiClipsOnAudioTracks: countAimedAt("AudioTrack"),
		midiClipsOnGroupTracks: countAimedAt("GroupTrack"),
		unknownMidiTargetCount: unknownTargets.length,
		fake127TimelineDetected: false,
		fake128SpacingDetected: false,
	};
	const schema = {
		malformedMidiClipCount: malformed.length,
		duplicateMidiClipIdCount: 0,
		duplicateMidiEventIdCount: 0,
		midiClipSchemaValid: malformed.length === 0,
	};
	const staleReferenceMidiClipCount = countStaleClips(tracks, plan);
	const validation = { requestedBuildMode, stage: "midi_clips" as const, warnings: [] };
	// Mismatches keep their `plannedType`, because everything but the reason is copied. Invalid
	// notes are left to the blockers of the schema validation.
	const blockers = [
		...unknownTargets.map(
			({ name, targetTrack }): MidiTargetBlocker => ({ name, targetTrack, reason: "unknown_midi_target" }),
		),
		...wrongTypes.map(
			({ reason: _, ...clip }): MidiTargetBlocker => ({ ...clip, reason: "target_not_allowed_for_type" }),
		),
	];
	return {
		...targets,
		...schema,
		midiClipWriteStatus:
			failedClips.length > 0 ? "written_experimental_with_failures" : "written_experimental",
		midiControlPlan: plan,
		plannedMidiClipCount: plan.generatedClips.length,
		writtenMidiClips,
		failedMidiClipCount: failedClips.length,
		failedClips,
		skippedMidiClipCount: skippedControls.length,
		skippedControls,
		targetTracksUsed: Array.from(new Set(writtenMidiClips.map(({ targetTrack }) => targetTrack))),
		midiClipTargetsMatchPlan: wrongTypes.length === 0,
		midiClipTargetsAreGoldMidiTracks: targets.midiClipsOnAudioTracks + targets.midiClipsOnGroupTracks === 0,
		noMidiClipsOnAudioTracks: targets.midiClipsOnAudioTracks === 0,
		noMidiClipsOnGroupTracks: targets.midiClipsOnGroupTracks === 0,
		noUnknownMidiTargets: unknownTargets.length === 0,
		staleReferenceMidiClipCount,
		noStaleReferenceMidiClips: staleReferenceMidiClipCount === 0,
		midiClipTargetValidation: { ...validation, ...targets, staleReferenceMidiClipCount, blockers },
		midiClipSchemaValidation: { ...validation, ...schema, blockers: malformed },
	};
}

/** The example clips of a reference set, had they stayed: their names tell them. */
function countStaleClips(tracks: readonly TrackEntry[], { generatedClips }: MidiControlPlan): number {
	// Names in the set are XML-escaped and those of the plan are not, hence the decoding before
	// they are compared. A name with "REF_" in front counts even if it is planned; one that holds
	// "SECTION" counts only if it is not.
	const plannedNames = new Set(generatedClips.map(({ name }) => name));
	return tracks
		.filter(({ type }) => type === "MidiTrack")
		.flatMap(({ xml }) => Array.from(findTagBlocks(xml, "MidiClip")))
		.map(({ content }) => decodeXml(readAttrValue(content, "Name") ?? ""))
		.filter((name) => name.startsWith("REF_") || (name.includes("SECTION") && !plannedNames.has(name)))
		.length;
}
