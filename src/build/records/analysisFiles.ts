import { buildSessionAnalysisSummary } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";

/** The names under which later steps and the next export find it. */
export function filesOfAnalysis(show: PlannedShow): Record<string, object> {
	const { songDeepAnalysis, stemDeepAnalysis, laneAssignmentPlan } = show;
	return {
		"song-deep-analysis.json": songDeepAnalysis,
		"stem-deep-analysis.json": stemDeepAnalysis,
		"session-analysis-summary.json": buildSessionAnalysisSummary(
			songDeepAnalysis,
			stemDeepAnalysis,
			laneAssignmentPlan,
		),
		"timeline-plan.json": show.timelinePlan,
		"lane-assignment-plan.json": laneAssignmentPlan,
		"locator-plan.json": show.locatorPlan,
		"meter-plan.json": show.meterPlan,
		"tempo-plan.json": show.tempoPlan,
	};
}
