import { buildSessionAnalysisSummary } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import type { BuildAnalysis } from "../analysisPass.ts";

/** The names under which later steps and the next export find it. */
export function filesOfAnalysis(analysis: BuildAnalysis): Record<string, object> {
	const { songDeepAnalysis, stemDeepAnalysis, laneAssignmentPlan } = analysis;
	return {
		"song-deep-analysis.json": songDeepAnalysis,
		"stem-deep-analysis.json": stemDeepAnalysis,
		"session-analysis-summary.json": buildSessionAnalysisSummary(
			songDeepAnalysis,
			stemDeepAnalysis,
			laneAssignmentPlan,
		),
		"timeline-plan.json": analysis.timelinePlan,
		"lane-assignment-plan.json": laneAssignmentPlan,
		"locator-plan.json": analysis.locatorPlan,
		"meter-plan.json": analysis.meterPlan,
		"tempo-plan.json": analysis.tempoPlan,
	};
}
