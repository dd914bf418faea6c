import { join } from "node:path";
import type { MeterPlan, TempoPlan } from "../analysis/songs/sessionAnalysisBuilder.ts";
import type { SongDeepAnalysis } from "../analysis/songs/songDeepAnalyzer.ts";
import type { StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import { isRecord } from "../core/isRecord.ts";
import { fillRecord, type RecordInput } from "../core/records.ts";
import type { LaneAssignmentPlan } from "../planning/laneAssignment.ts";
import type { LocatorPlan } from "../planning/locatorPlan.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { TimelinePlan } from "../planning/setlistTimeline.ts";
import { readProjectRecord } from "../services/projectFiles.ts";
import type { CompileFailure } from "./compileReport.ts";
import type { CompileOptions, StageRefusal } from "./compileStage.ts";

/** How a caller passes a show: whole, or plan by plan, with those of the stems among the options. */
export interface GivenPlans
	extends RecordInput<Pick<PlannedShow, "songDeepAnalysis" | "locatorPlan" | "meterPlan" | "tempoPlan">> {
	readonly show?: PlannedShow;
	readonly timeline?: TimelinePlan | null;
	readonly options?: Pick<CompileOptions, "laneAssignmentPlan" | "stemDeepAnalysis">;
}

type PlanName = Exclude<keyof PlannedShow, "stemMixPlan">;

/** Null for a plan that is missing or damaged. */
type FoundPlans = { [Plan in PlanName]: PlannedShow[Plan] | null };

/** How the report names a plan that is missing. */
const MISSING_PLANS: readonly (readonly [PlanName, string])[] = [
	["timelinePlan", "timeline_missing"],
	["songDeepAnalysis", "song_deep_analysis_missing"],
	["locatorPlan", "locator_plan_missing"],
	["meterPlan", "meter_plan_missing"],
	["tempoPlan", "tempo_plan_missing"],
	["laneAssignmentPlan", "lane_assignment_plan_missing"],
	["stemDeepAnalysis", "stem_deep_analysis_missing"],
];

/** Of the stages that have a code of their own for it. */
const MISSING_PLAN_FAILURES: ReadonlyMap<string, CompileFailure> = new Map([
	["audio_clips", "failed_clip_stage_prerequisites"],
	["midi_clips", "failed_midi_stage_prerequisites"],
	["automation", "failed_automation_stage_prerequisites"],
]);

const NO_PLANS: FoundPlans = {
	timelinePlan: null,
	songDeepAnalysis: null,
	locatorPlan: null,
	meterPlan: null,
	tempoPlan: null,
	laneAssignmentPlan: null,
	stemDeepAnalysis: null,
};
const NO_LANES: LaneAssignmentPlan = {
	laneAssignments: [],
	overflowAssignments: [],
	reviewRequiredAssignments: [],
	warnings: [],
};
const NO_STEMS: StemDeepAnalysis = { generatedAt: "", stemCount: 0, stems: [], skippedStems: [] };

/** The whole show for a stage, or the stage's refusal where it cannot do without a plan that is missing. */
export function completeShow(
	stage: string,
	projectPath: string,
	{ show, timeline: timelinePlan, options = {}, ...plans }: GivenPlans,
): PlannedShow | StageRefusal {
	if (show) return show;
	const { laneAssignmentPlan, stemDeepAnalysis } = options;
	const given = { ...plans, timelinePlan, laneAssignmentPlan, stemDeepAnalysis };
	const found = fillRecord(findSubstitutes(stage, projectPath), given);
	if (isWhole(found)) return { ...found, stemMixPlan: null };
	const missing = MISSING_PLANS.filter(([plan]) => !found[plan]).map(([, name]) => name);
	return {
		failureCode: MISSING_PLAN_FAILURES.get(stage) ?? "failed_missing_analysis_plan",
		report: stage === "audio_clips" ? { audioStagePrerequisiteFailures: missing } : {},
	};
}

/** What a stage takes for plans that its caller did not pass. */
function findSubstitutes(stage: string, projectPath: string): FoundPlans {
	if (stage === "midi_clips") return NO_PLANS;
	const filed = readPlans(projectPath);
	if (stage === "audio_clips") return filed;
	const { laneAssignmentPlan, stemDeepAnalysis } = filed;
	return {
		...NO_PLANS,
		laneAssignmentPlan: laneAssignmentPlan ?? NO_LANES,
		stemDeepAnalysis: stemDeepAnalysis ?? NO_STEMS,
	};
}

function isWhole(plans: FoundPlans): plans is Pick<PlannedShow, PlanName> {
	return Object.values(plans).every((plan) => plan !== null);
}

/** The plans that the last export left in a project. */
export function readPlans(projectPath: string): FoundPlans {
	const stemDeepAnalysis = readPlan<StemDeepAnalysis>(projectPath, "stem-deep-analysis.json", "stems");
	return {
		timelinePlan: readPlan<TimelinePlan>(projectPath, "timeline-plan.json", "songs"),
		songDeepAnalysis: readPlan<SongDeepAnalysis>(projectPath, "song-deep-analysis.json", "songs"),
		locatorPlan: readPlan<LocatorPlan>(projectPath, "locator-plan.json", "locatorPlan"),
		meterPlan: readPlan<MeterPlan>(projectPath, "meter-plan.json", "songMeters"),
		tempoPlan: readPlan<TempoPlan>(projectPath, "tempo-plan.json", "songBpms"),
		laneAssignmentPlan: readPlan<LaneAssignmentPlan>(
			projectPath,
			"lane-assignment-plan.json",
			"laneAssignments",
		),
		stemDeepAnalysis: stemDeepAnalysis && findStems(stemDeepAnalysis, projectPath),
	};
}

/** The project may have moved since, or be a copy. */
function findStems(analysis: StemDeepAnalysis, projectPath: string): StemDeepAnalysis {
	const stems = analysis.stems.map((stem) =>
		stem.relativePath ? { ...stem, filePath: join(projectPath, stem.relativePath) } : stem,
	);
	return { ...analysis, stems };
}

/** The program's own files are known by the list that they are made of. */
function readPlan<Plan>(projectPath: string, fileName: string, list: keyof Plan & string): Plan | null {
	const isPlan = (value: unknown): value is Plan => isRecord(value) && Array.isArray(value[list]);
	const plan: unknown = readProjectRecord(projectPath, fileName);
	return isPlan(plan) ? plan : null;
}
