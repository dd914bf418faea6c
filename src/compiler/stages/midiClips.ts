/*
 * Turns a plan of section clips into edits on the set. A clip from the reference set provides the
 * XML pattern, and the plan is either passed in through the options or built from the show.
 * Placement decides which clips are written, and the report describes the plan next to that
 * outcome. The donor and the plan are also handed out as side files.
 */
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { extractMidiClipDonor } from "../clips/clipDonors.ts";
import { describeMidiClipWork } from "../clips/midiClipFindings.ts";
import { placeMidiClips } from "../clips/midiClipPlacement.ts";
import { buildMidiControlPlan } from "../clips/sectionControlPlan.ts";
import type { StageInput, StageResult } from "../compileStage.ts";
import { refuseFakeTimeline } from "../fakeTimeline.ts";
import { findGateFailures } from "../stageGate.ts";

/** Shows the sections of every song as clips that AbleSet can read. */
export function compileMidiClips(input: StageInput): StageResult {
	if (findGateFailures("midi_clips", input).length > 0) {
		return { failureCode: "failed_midi_stage_prerequisites", report: { manualVerifyRequired: true } };
	}
	const { set, reference, show, options } = input;
	const refusal = refuseFakeTimeline(show.timelinePlan);
	if (refusal) return refusal;

	// The pattern is taken from the reference's tracks, while the clips are placed on the tracks
	// of the set.
	const donor = extractMidiClipDonor(reference.tracks);
	const plan = options.midiControlPlan ?? buildMidiControlPlan(show, options);
	const allocId = createIdAllocator(set.xml);
	// Clips below the least confidence are skipped, not failed. A limit of 0 is respected, since
	// only null or undefined falls back to 0.6.
	const placed = placeMidiClips(plan.generatedClips, {
		tracks: set.tracks,
		donor: donor.clipXml,
		leastConfidence: options.minMidiConfidence ?? 0.6,
		allocId,
	});
	// Placement has to be finished before the next free id is read, because it draws ids for the
	// new clips.
	return {
		xml: applyEdits(set.xml, [...placed.edits, ...nextPointeeIdEdits(set.xml, allocId.peekNext())]),
		report: {
			...describeMidiClipWork(plan, placed, set.tracks, options.requestedBuildMode ?? null),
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
