import { applyAutoMixToStemAnalysis } from "../../../analysis/mix/stemAutoMixPlanner.ts";
import { getStemMixProfile } from "../../../analysis/mix/stemMixProfiles.ts";
import { detectFakeTimeline } from "../../../compiler/fakeTimeline.ts";
import { filesOfAnalysis } from "../../analysisPass.ts";
import { check, checkMembers } from "../../records/stages/acceptanceMatrix.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

/** Mixes the stems, and files what the set will be made from. */
export function fileAnalysis(build: StagedBuild): StageOutcome {
	const { songDeepAnalysis, timelinePlan, laneAssignmentPlan } = build.analysis;
	const hasLengths = songDeepAnalysis.songs.every(({ durationSeconds }) => durationSeconds > 0);
	return {
		// The analysis of the stems is filed with their new levels.
		files: { ...mixStems(build), ...filesOfAnalysis(build.analysis) },
		checks: [
			check("everySongHasDurationSeconds", true, hasLengths, "failed_song_duration_missing"),
			...checkMembers(detectFakeTimeline(timelinePlan), false, {
				fake127TimelineDetected: "failed_fake_127_timeline_detected",
				fake128SpacingDetected: "failed_fake_128_spacing_detected",
			}),
		],
		summary: {},
		warnings: laneAssignmentPlan.warnings,
	};
}

function mixStems({ analysis, project }: StagedBuild): StageOutcome["files"] {
	const { autoMixStems, stemMixProfile } = project.buildSettings;
	if (autoMixStems === false) return {};
	const { stemDeepAnalysis, songDeepAnalysis } = analysis;
	const profile = getStemMixProfile(stemMixProfile);
	return {
		"stem-auto-mix-plan.json": applyAutoMixToStemAnalysis(stemDeepAnalysis, songDeepAnalysis, profile),
	};
}
