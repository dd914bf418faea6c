/*
 * Names the plans that the clip stages need and narrows a stage's input once all of them are
 * present. The types and the run-time check draw on the same table, so a row added there both
 * demands the plan and takes its null out of `ClipPlans`.
 */
import type { CompilePlans, StageInput } from "../compileStage.ts";

/** What the clip stages cannot do without, and how the report names its absence. */
const NEEDED_PLANS = [
	["timeline", "timeline_missing"],
	["songDeepAnalysis", "song_deep_analysis_missing"],
	["locatorPlan", "locator_plan_missing"],
	["meterPlan", "meter_plan_missing"],
	["tempoPlan", "tempo_plan_missing"],
	["laneAssignmentPlan", "lane_assignment_plan_missing"],
	["stemDeepAnalysis", "stem_deep_analysis_missing"],
] as const satisfies [keyof CompilePlans, string][];

export type ClipPlans = {
	[Plan in (typeof NEEDED_PLANS)[number][0]]: NonNullable<CompilePlans[Plan]>;
};

export type ClipStageInput = StageInput & { readonly plans: ClipPlans };

export function hasClipPlans(input: StageInput): input is ClipStageInput {
	return findMissingPlans(input.plans).length === 0;
}

export function findMissingPlans(plans: CompilePlans): string[] {
	return NEEDED_PLANS.filter(([plan]) => !plans[plan]).map(([, failure]) => failure);
}
