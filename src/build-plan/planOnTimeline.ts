import type { SongDeepRow } from "../analysis/songs/songDeepAnalyzer.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import type { LaneAssignment } from "../planning/laneAssignment.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { TimelineSong } from "../planning/setlistTimeline.ts";
import { createBuildExecutionPlan } from "./buildExecutionPlan.ts";
import { type BuildPlan, createBuildPlan, type StemPlacement } from "./buildPlan.ts";
import { describeShow } from "./buildPlanFromProject.ts";
import { normalizeSongs, planSongs, type SongRow } from "./planSongs.ts";

/**
 * The plan with the beats and tracks of the set. Before the build, the songs lie end to end in it, each on the
 * first lanes: what the engine still has to hear, and with it the timeline, is not known then.
 */
export function placePlanOnTimeline(
	plan: BuildPlan,
	project: ProjectModel,
	{ timelinePlan, songDeepAnalysis, laneAssignmentPlan }: PlannedShow,
): BuildPlan {
	const { templateRoutingConfig, templateContract, executionMode, writeStatus } = plan;
	// Only a plan that failed lacks them, and that one is not built.
	if (!templateRoutingConfig || !templateContract || !executionMode || !writeStatus) return plan;
	const places = new Map(timelinePlan.songs.map((song) => [song.songId, song]));
	const analysis = new Map(songDeepAnalysis.songs.map((song) => [song.songId, song]));
	const lanes = new Map(laneAssignmentPlan.laneAssignments.map((lane) => [lane.stemId, lane]));
	const songs = planSongs(normalizeSongs(project)).map((song) =>
		placeSong(song, places.get(song.songId), analysis.get(song.songId)),
	);
	const placed = createBuildPlan({
		...plan,
		...describeShow(songs, templateRoutingConfig),
		stemPlacements: plan.stemPlacements.map((stem) => ({
			...placeStem(stem, places.get(stem.songId)),
			...nameTrack(stem, lanes.get(stem.stemFileId)),
		})),
	});
	return {
		...plan,
		...placed,
		buildExecutionPlan: createBuildExecutionPlan(placed, templateContract, { executionMode, writeStatus }),
	};
}

function placeSong(row: SongRow, place?: TimelineSong, analysis?: SongDeepRow): SongRow {
	if (!place || !analysis) return row;
	const { startBeat, stopBeat, countInBeats } = place;
	const hasSections = !analysis.sectionsSource.includes("fallback");
	const sections = analysis.sections.map((section) => ({
		...section,
		startSeconds: section.startSeconds ?? 0,
		endSeconds: section.endSeconds ?? 0,
		localStartBeat: countInBeats + section.startBeat,
		localEndBeat: countInBeats + section.endBeat,
	}));
	return {
		...row,
		bpm: place.bpm,
		bpmSource: row.bpmSource === "fallback" ? analysis.bpmSource : row.bpmSource,
		key: analysis.key,
		timeSignature: place.meter,
		absoluteStartBeat: startBeat,
		absoluteEndBeat: stopBeat - 1,
		stopBeat,
		lengthBeats: stopBeat - startBeat,
		lengthTime: place.durationSeconds,
		model: { ...row.model, sections: hasSections ? sections : [] },
	};
}

function placeStem(stem: StemPlacement, song?: TimelineSong): StemPlacement {
	if (!song) return stem;
	const start = song.contentStartBeat;
	const end = song.endBeat - 1;
	return { ...stem, clipStartBeat: start, clipEndBeat: end, absoluteStartBeat: start, absoluteEndBeat: end };
}

/** A stem that the set leaves out has no more than its group. */
function nameTrack(
	{ targetGroupName }: StemPlacement,
	lane?: LaneAssignment,
): Pick<StemPlacement, "targetGroupName" | "targetTrackName" | "targetLaneName" | "laneIndex"> {
	const { groupTarget = targetGroupName, targetTrack = targetGroupName } = lane ?? {};
	return {
		targetGroupName: groupTarget,
		targetTrackName: targetTrack,
		targetLaneName: targetTrack,
		laneIndex: lane ? lane.assignmentIndexForRole - 1 : null,
	};
}
