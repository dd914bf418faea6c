import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { decodeXml, findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { findTrackByName, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import { extractMidiClipDonor } from "../clips/clipDonors.ts";
import { hasClipPlans } from "../clips/clipPlans.ts";
import { type PlacedMidiClips, placeMidiClips } from "../clips/midiClipPlacement.ts";
import { buildMidiControlPlan, type MidiControlPlan } from "../clips/sectionControlPlan.ts";
import type { CompileReport } from "../compileReport.ts";
import type { StageInput, StageResult } from "../compileStage.ts";
import { detectFakeTimeline } from "../fakeTimeline.ts";
import type { MidiTargetBlocker } from "../report/midiClipReport.ts";
import { findGateFailures } from "../stageGate.ts";

/** Shows the sections of every song as clips that AbleSet can read. */
export function compileMidiClips(input: StageInput): StageResult {
	if (!hasClipPlans(input)) return { failureCode: "failed_midi_stage_prerequisites" };
	if (findGateFailures("midi_clips", input).length > 0) {
		return { failureCode: "failed_midi_stage_prerequisites", report: { manualVerifyRequired: true } };
	}
	const { set, reference, plans, options } = input;
	const fakeTimeline = detectFakeTimeline(plans.timeline);
	if (fakeTimeline.fake127TimelineDetected || fakeTimeline.fake128SpacingDetected) {
		return { failureCode: "failed_low_confidence_timeline", report: fakeTimeline };
	}

	const donor = extractMidiClipDonor(reference.tracks);
	const plan = options.midiControlPlan ?? buildMidiControlPlan({ ...plans, options });
	const allocId = createIdAllocator(set.xml);
	const placed = placeMidiClips(plan.generatedClips, {
		tracks: set.tracks,
		donor: donor.clipXml,
		leastConfidence: options.minMidiConfidence ?? 0.6,
		allocId,
	});
	return {
		xml: applyEdits(set.xml, [...placed.edits, ...nextPointeeIdEdits(set.xml, allocId.peekNext())]),
		report: {
			...describeClips(plan, placed, set.tracks, options.requestedBuildMode ?? null),
			midiClipTemplateSource: donor.source,
			selectedMidiClipTemplateTrack: donor.trackName,
			selectedMidiClipTemplateName: donor.clipName,
		},
		sideFiles: {
			"midi-clip-template-source.xml": donor.clipXml,
			"midi-control-plan.json": plan,
			"midi-clip-plan.json": plan,
		},
	};
}

function describeClips(
	plan: MidiControlPlan,
	{ writtenMidiClips, skippedClips, failedClips }: PlacedMidiClips,
	tracks: readonly TrackEntry[],
	requestedBuildMode: string | null,
): Partial<CompileReport> {
	const failedFor = (reason: string) => failedClips.filter((clip) => clip.reason === reason);
	const unknownTargets = failedFor("failed_midi_target_track_unknown");
	const wrongTypes = failedFor("failed_midi_target_track_mismatch");
	const malformed = failedFor("failed_midi_note_invalid");
	const missingTracks = failedFor("failed_midi_target_track_missing");
	const countAimedAt = (type: TrackType) =>
		missingTracks.filter(({ targetTrack }) => findTrackByName(tracks, targetTrack)?.type === type).length;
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
	const plannedNames = new Set(generatedClips.map(({ name }) => name));
	return tracks
		.filter(({ type }) => type === "MidiTrack")
		.flatMap(({ xml }) => Array.from(findTagBlocks(xml, "MidiClip")))
		.map(({ content }) => decodeXml(readAttrValue(content, "Name") ?? ""))
		.filter((name) => name.startsWith("REF_") || (name.includes("SECTION") && !plannedNames.has(name)))
		.length;
}
