import type { FailedAudioClip, SkippedAudioClip, StemWithoutClip } from "../report/audioClipReport.ts";
import type { PlacedAudioClips } from "./audioClipPlacement.ts";
import type { ClipPlans } from "./clipPlans.ts";

export const NO_TRACK = "weil das Template keine Spur für ihn hat. Ein anderes Template wählen.";

/** What to tell the user. Planning has warned already of the stems that it left out itself. */
const EXPLANATIONS: Record<FailedAudioClip["reason"] | SkippedAudioClip["reason"] | "not_planned", string> = {
	audio_file_not_found: "weil die Datei nicht da ist. Die Datei zurücklegen oder neu importieren.",
	asd_ignored: "weil es keine Audiodatei ist. Die Audiodatei selbst importieren.",
	skipped_review_required_assignment: "weil die Rolle nicht erkannt wurde. Im Song eine Rolle wählen.",
	guide_donor_missing_deferred: NO_TRACK,
	failed_clip_target_track_mismatch: NO_TRACK,
	failed_clip_target_track_missing: NO_TRACK,
	failed_clip_target_group_mismatch: NO_TRACK,
	failed_clip_target_track_taken: NO_TRACK,
	arranger_automation_missing: NO_TRACK,
	not_planned: "weil er in keinem Plan steht. Das Projekt neu exportieren.",
};

/** Every stem of the show that did not become a clip, with the reason. */
export function listStemsWithoutClip(
	{ timeline, stemDeepAnalysis, laneAssignmentPlan }: ClipPlans,
	{ clipFileRefs, skippedClips, failedClips }: PlacedAudioClips,
): StemWithoutClip[] {
	const titles = new Map(timeline.songs.map(({ songId, title }) => [songId, title]));
	const { overflowAssignments, reviewRequiredAssignments } = laneAssignmentPlan;
	const leftOut = [...overflowAssignments, ...reviewRequiredAssignments, ...skippedClips, ...failedClips];
	const reasons = new Map(leftOut.map(({ stemId, reason }) => [stemId, reason]));
	const written = new Set(clipFileRefs.map(({ stemId }) => stemId));
	const unplayable = stemDeepAnalysis.skippedStems.map((stem) => ({
		...stem,
		reason: "unsupported_file_format" as const,
	}));
	const silent = stemDeepAnalysis.stems
		.filter(({ stemId }) => !written.has(stemId))
		.map((stem) => ({ ...stem, reason: reasons.get(stem.stemId) ?? ("not_planned" as const) }));
	return [...unplayable, ...silent].map(({ stemId, songId, fileName, reason }) => ({
		stemId,
		song: titles.get(songId) ?? songId,
		fileName,
		reason,
	}));
}

export function warnOfStemsWithoutClip(stems: readonly StemWithoutClip[]): string[] {
	const explanations = new Map(Object.entries(EXPLANATIONS));
	return stems.flatMap(({ song, fileName, reason }) => {
		const explanation = explanations.get(reason);
		return explanation ? [`Song "${song}": "${fileName}" fehlt im Set, ${explanation}`] : [];
	});
}
