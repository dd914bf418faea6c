import { applyAutoMixToStemAnalysis } from "../../analysis/stemAutoMixPlanner.ts";
import { getStemMixProfile } from "../../analysis/stemMixProfiles.ts";
import { detectFakeTimeline } from "../../compiler/fakeTimeline.ts";
import { check, checkMembers } from "../acceptanceMatrix.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

/** Mixes the stems, and files what the set will be made from. */
export function fileAnalysis({ analysis, project }: StagedBuild): StageOutcome {
	const { stemDeepAnalysis, songDeepAnalysis, timelinePlan, laneAssignmentPlan } = analysis;
	const { autoMixStems, stemMixProfile } = project.buildSettings;
	const files: StageOutcome["files"] = {};
	if (autoMixStems !== false) {
		const profile = getStemMixProfile(stemMixProfile);
		files["stem-auto-mix-plan.json"] = applyAutoMixToStemAnalysis(
			stemDeepAnalysis,
			songDeepAnalysis,
			profile,
		);
	}
	const hasLengths = songDeepAnalysis.songs.every(({ durationSeconds }) => durationSeconds > 0);
	return {
		files: {
			...files,
			"song-deep-analysis.json": songDeepAnalysis,
			"stem-deep-analysis.json": stemDeepAnalysis,
			"session-analysis-summary.json": analysis.sessionAnalysisSummary,
			"timeline-plan.json": timelinePlan,
			"lane-assignment-plan.json": laneAssignmentPlan,
			"locator-plan.json": analysis.locatorPlan,
			"meter-plan.json": analysis.meterPlan,
			"tempo-plan.json": analysis.tempoPlan,
		},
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
