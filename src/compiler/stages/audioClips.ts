/*
 * Turns the planned clips into edits on the set's text and returns the new text with a report. Two
 * refusals come first: the gate, and then a timeline that looks made up. After them the clips are
 * chosen, placed with fresh ids, and applied together with the set's next id. What is learnt about
 * the reference set goes into side files, which a refused timeline returns as well but a closed
 * gate does not.
 */
import { createIdAllocator, nextPointeeIdEdits } from "../../live-set/ids.ts";
import type { SetText } from "../../live-set/openSets.ts";
import { findTagBlock } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { describeAudioClipWork } from "../clips/audioClipFindings.ts";
import { placeAudioClips } from "../clips/audioClipPlacement.ts";
import { extractAudioClipDonor } from "../clips/clipDonors.ts";
import { buildSafePlannedAudioClipsFromInputs, type PlannedAudioClip } from "../clips/plannedAudioClips.ts";
import type { CompileOptions, StageInput, StageResult } from "../compileStage.ts";
import { refuseFakeTimeline } from "../fakeTimeline.ts";
import { inspectReferenceVisiblePlacement } from "../referencePlacement.ts";
import { findGateFailures } from "../stageGate.ts";

/** Gives every stem of the show its clip on the track that the lane plan chose. */
export function compileAudioClips(input: StageInput): StageResult {
	const gateFailures = findGateFailures("audio_clips", input);
	if (gateFailures.length > 0) {
		return {
			failureCode: "failed_clip_stage_prerequisites",
			report: { audioStagePrerequisiteFailures: gateFailures, manualVerifyRequired: true },
		};
	}

	const { set, reference, show, options } = input;
	const donor = extractAudioClipDonor(reference.tracks);
	const sideFiles = {
		"reference-visible-placement-report.json": inspectReferenceVisiblePlacement(reference),
		"audio-clip-template-source.xml": donor.clipXml,
	};
	const refusal = refuseFakeTimeline(show.timelinePlan);
	if (refusal) return { ...refusal, sideFiles };

	const planned = choosePlannedClips(options, show);
	// One allocator serves the whole run. Placement draws ids from it, and its next id is read
	// afterwards; read earlier, it would not count the ids of the new clips.
	const allocId = createIdAllocator(set.xml);
	const placed = placeAudioClips(planned, input, allocId);
	return {
		xml: applyEdits(set.xml, [...placed.edits, ...nextPointeeIdEdits(set.xml, allocId.peekNext())]),
		report: {
			...describeAudioClipWork(planned, placed, input),
			audioClipTemplateFound: true,
			audioClipTemplateSource: donor.source,
			selectedAudioClipTemplateTrack: donor.trackName,
			selectedAudioClipTemplateName: donor.clipName,
			audioClipTemplateSearchCandidates: listDonorTracks(reference),
		},
		sideFiles,
	};
}

/**
 * Reports on the audio tracks of the reference, including those without a clip, so that a reader
 * can see which could have been a donor. A track without a clip gives false for both flags.
 */
function listDonorTracks({ tracks }: SetText) {
	return tracks
		.filter(({ type }) => type === "AudioTrack")
		.map(({ name = null, xml }) => {
			const clip = findTagBlock(xml, "AudioClip")?.content;
			return {
				trackName: name,
				hasAudioClip: clip !== undefined,
				hasSampleRefInClip: clip?.includes("<SampleRef") ?? false,
			};
		});
}

function choosePlannedClips(
	{ mvpPlannedAudioClips, plannedAudioClips }: CompileOptions,
	{ stemDeepAnalysis, laneAssignmentPlan }: PlannedShow,
): readonly PlannedAudioClip[] {
	// A first list that is given but empty still hides the second, because ?? passes over null and
	// undefined alone. The clips are then built from the lane plan, as they are when neither list
	// is given.
	const given = mvpPlannedAudioClips ?? plannedAudioClips ?? [];
	return given.length > 0
		? given
		: buildSafePlannedAudioClipsFromInputs(stemDeepAnalysis, laneAssignmentPlan);
}
