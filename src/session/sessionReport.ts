import { TIMECODE_GROUP } from "../analysis/stems/stemRoles.ts";
import type { LastSteps } from "../build/set/lastSteps.ts";
import { tellOfQuietSongs } from "../compiler/automation/songGains.ts";
import { listStemsWithoutClip, warnOfStemsWithoutClip } from "../compiler/clips/stemsWithoutClip.ts";
import { groupBy } from "../core/groupBy.ts";
import { nowIso } from "../core/ids.ts";
import { type Message, tell, wordNotes } from "../core/messages.ts";
import { getLanguage } from "../services/language.ts";
import { tellOfEmptyTracks } from "../writers/clips/emptyTracks.ts";
import { CLICK_TRACK } from "../writers/cues/cueClickPlanner.ts";
import { CONTROL_TRACKS } from "./controlClips.ts";
import type { ExportedProject } from "./exportedProject.ts";
import type { FilledSet, PlacedStems } from "./filledSet.ts";
import type {
	ControlClipReport,
	SessionBuildReport,
	SessionTimecodeReport,
	TrackClipCount,
} from "./sessionRecords.ts";

type FileIdentity = Pick<
	SessionBuildReport,
	"finalAlsPath" | "finalAlsSha256" | "defaultAlsPath" | "defaultAlsSha256"
>;

export interface FinishedSession {
	files: FileIdentity;
	exported: ExportedProject;
	stems: PlacedStems;
	filled: FilledSet;
	lastSteps: LastSteps;
	minSectionConfidence: number;
}

export function describeSession({
	files,
	exported,
	stems,
	filled,
	lastSteps,
	minSectionConfidence,
}: FinishedSession): SessionBuildReport {
	const { locatorPlan, laneAssignmentPlan, timelinePlan } = exported.show;
	const { songsWithoutReliableSections } = locatorPlan;
	const { overflowAssignments, reviewRequiredAssignments } = laneAssignmentPlan;
	const skipped = listSkippedStems(stems);
	const { controlTracks, locatorsWritten, automation, ltc, formerShow } = filled;
	const controlClips = Object.entries(controlTracks).map(([track, { written }]) => [track, written]);
	const warnings = [
		...laneAssignmentPlan.warnings,
		...explainMissingStems(exported, stems),
		...tellOfEmptyTracks(Object.fromEntries(controlClips)),
		...tellOfQuietSongs(automation.quietSongs, timelinePlan.songs),
		...warnOfTimecode(ltc),
		...tellOfTracks("own_clips_gone", formerShow.ownTracks),
		...tellOfTracks("other_show_plays", formerShow.otherTracks),
		...lastSteps.warnings,
	];
	return {
		ok: true,
		strategy: "default_session_clip_writer",
		...files,
		perTrack: countClips(stems),
		totalPlanned: stems.planned.length,
		totalWritten: stems.clipFileRefs.length,
		locatorsWritten,
		songStartLocatorCount: locatorPlan.songStartLocatorCount,
		stopLocatorCount: locatorPlan.stopLocatorCount,
		sectionLocatorCount: locatorPlan.sectionLocatorCount,
		songsWithoutReliableSectionsCount: songsWithoutReliableSections.length,
		songsWithoutReliableSections,
		minSectionConfidenceUsed: minSectionConfidence,
		midi: {
			...countControlClips(controlTracks, lastSteps),
			sectionsCcSongsWithRealSections:
				locatorPlan.songStartLocatorCount - songsWithoutReliableSections.length,
			sectionsCcSongsWithFallback: songsWithoutReliableSections.length,
		},
		automation,
		ltc,
		laneOverflowCount: overflowAssignments.length,
		laneOverflows: overflowAssignments,
		upstreamReviewRequired: {
			count: reviewRequiredAssignments.length,
			sample: reviewRequiredAssignments.slice(0, 10),
		},
		skippedCount: skipped.length,
		skipped,
		warnings: wordMessages(warnings),
		timestamp: nowIso(),
	};
}

/** In the user's language. */
export function wordMessages(messages: readonly Message[]): string[] {
	return wordNotes(messages, getLanguage());
}

/** What the set lacks is a track, not another template. */
export function explainMissingStems({ show }: ExportedProject, stems: PlacedStems): Message[] {
	const lanes = new Map(stems.planned.map(({ stemId, ...clip }) => [stemId, clip]));
	return listStemsWithoutClip(show, stems).flatMap((stem) => {
		const lane = lanes.get(stem.stemId);
		return warnOfStemsWithoutClip([stem]).map((warning) =>
			lane && warning.code === "stem_without_track"
				? tell("lane_missing", { group: lane.groupTarget, lane: lane.targetTrack })
				: warning,
		);
	});
}

function countClips({ planned, clipFileRefs }: PlacedStems): Record<string, TrackClipCount> {
	const written = groupBy(clipFileRefs, ({ targetTrackPath }) => targetTrackPath);
	const byTrack = groupBy(planned, ({ groupTarget, targetTrack }) => `${groupTarget}/${targetTrack}`);
	return Object.fromEntries(
		Array.from(byTrack, ([trackPath, clips]) => [
			trackPath,
			{ planned: clips.length, written: written.get(trackPath)?.length ?? 0 },
		]),
	);
}

function listSkippedStems({
	planned,
	skippedClips,
	failedClips,
}: PlacedStems): SessionBuildReport["skipped"] {
	const paths = new Map(
		planned.map(({ stemId, groupTarget, targetTrack }) => [stemId, `${groupTarget}/${targetTrack}`]),
	);
	return [...skippedClips, ...failedClips].map(({ stemId, reason }) => {
		return { trackPath: paths.get(stemId) ?? "", stemId, reason };
	});
}

function countControlClips(
	controlTracks: FilledSet["controlTracks"],
	{ cueClick, midiDevices }: LastSteps,
): Omit<ControlClipReport, "sectionsCcSongsWithRealSections" | "sectionsCcSongsWithFallback"> {
	const written = (...tracks: string[]) =>
		tracks.reduce((sum, track) => sum + (controlTracks[track]?.written ?? 0), 0);
	const { sections, loopMarkers, key, retuneSpeed, bypass, ableSet } = CONTROL_TRACKS;
	return {
		clickClipsWritten: cueClick.clipsWritten?.[CLICK_TRACK] ?? 0,
		sectionsCcClipsWritten: written(sections),
		loopMarkerClipsWritten: written(loopMarkers),
		autoTuneClipsWritten: written(key, retuneSpeed, bypass),
		ableSetClipsWritten: written(ableSet),
		midiDeviceClipsWritten: midiDevices && "clipCount" in midiDevices ? midiDevices.clipCount : 0,
		perTrack: controlTracks,
	};
}

function tellOfTracks(code: "own_clips_gone" | "other_show_plays", tracks: readonly string[]): Message[] {
	return tracks.length > 0 ? [tell(code, { tracks: tracks.join(", ") })] : [];
}

function warnOfTimecode({ skippedReason, error = "" }: SessionTimecodeReport): Message[] {
	if (!skippedReason || skippedReason === "ltc_no_writable_songs") return [];
	const donor = { group: TIMECODE_GROUP, lane: TIMECODE_GROUP };
	return [error ? tell("timecode_failed", { error }) : tell("lane_missing", donor)];
}
