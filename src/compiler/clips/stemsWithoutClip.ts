/*
 * Finds the stems that ended up without a clip and words the messages about them. The stems of the
 * analysis are matched by `stemId` with the reasons that lane planning and clip placement left
 * behind. The resulting list can be longer than the messages made from it, since some reasons have
 * no explanation here.
 */
import { type Message, tell } from "../../core/messages.ts";
import type { MessageCode } from "../../core/messageTexts.ts";
import { needsLane } from "../../planning/missingStem.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import type { FailedAudioClip, SkippedAudioClip, StemWithoutClip } from "../report/audioClipReport.ts";
import type { PlacedAudioClips } from "./audioClipPlacement.ts";

/** What to tell the user. Planning has warned already of the stems that it left out itself. */
const EXPLANATIONS = {
	audio_file_not_found: "stem_vanished",
	asd_ignored: "stem_without_audio",
	skipped_review_required_assignment: "stem_role_unknown",
	guide_donor_missing_deferred: "stem_without_track",
	failed_clip_target_track_mismatch: "stem_without_track",
	failed_clip_target_track_missing: "stem_without_track",
	failed_clip_target_group_mismatch: "stem_without_track",
	failed_clip_target_track_taken: "stem_without_track",
	arranger_automation_missing: "stem_without_track",
	not_planned: "stem_not_planned",
} as const satisfies Record<
	FailedAudioClip["reason"] | SkippedAudioClip["reason"] | "not_planned",
	MessageCode
>;

/** Every stem of the show that should have become a clip and did not, with the reason. */
export function listStemsWithoutClip(
	{ timelinePlan, stemDeepAnalysis, laneAssignmentPlan }: PlannedShow,
	{ clipFileRefs, skippedClips, failedClips }: PlacedAudioClips,
): StemWithoutClip[] {
	const titles = new Map(timelinePlan.songs.map(({ songId, title }) => [songId, title]));
	const { overflowAssignments, reviewRequiredAssignments } = laneAssignmentPlan;
	const leftOut = [...overflowAssignments, ...reviewRequiredAssignments, ...skippedClips, ...failedClips];
	// For a stem that occurs more than once the last entry wins, so a failure in placement
	// replaces a reason from planning.
	const reasons = new Map(leftOut.map(({ stemId, reason }) => [stemId, reason]));
	const written = new Set(clipFileRefs.map(({ stemId }) => stemId));
	// These stems are kept apart from `stems` in the analysis and bring no reason that is used
	// here, so all get the same one.
	const unplayable = stemDeepAnalysis.skippedStems.map((stem) => ({
		...stem,
		reason: "unsupported_file_format" as const,
	}));
	// A written clip settles the matter, whatever reasons exist for the stem. One that needs a
	// lane but appears in no list is "not_planned".
	const silent = stemDeepAnalysis.stems
		.filter((stem) => needsLane(stem) && !written.has(stem.stemId))
		.map((stem) => ({ ...stem, reason: reasons.get(stem.stemId) ?? ("not_planned" as const) }));
	return [...unplayable, ...silent].map(({ stemId, songId, fileName, reason }) => ({
		stemId,
		song: titles.get(songId) ?? songId,
		fileName,
		reason,
	}));
}

export function warnOfStemsWithoutClip(stems: readonly StemWithoutClip[]): Message[] {
	// A map, because a reason may have no entry: "unsupported_file_format" finds nothing and so
	// yields no message.
	const explanations = new Map(Object.entries(EXPLANATIONS));
	return stems.flatMap(({ song, fileName: file, reason }) => {
		const explanation = explanations.get(reason);
		return explanation ? [tell(explanation, { song, file })] : [];
	});
}
