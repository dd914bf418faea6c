import type { MeterPlan, TempoPlan } from "../analysis/songs/sessionAnalysisBuilder.ts";
import type { SongDeepAnalysis } from "../analysis/songs/songDeepAnalyzer.ts";
import type { StemDeepAnalysis } from "../analysis/stems/stemDeepAnalyzer.ts";
import { isRecord } from "../core/isRecord.ts";
import type { LaneAssignmentPlan } from "../planning/laneAssignment.ts";
import type { LocatorPlan } from "../planning/locatorPlan.ts";
import type { TimelinePlan } from "../planning/setlistTimeline.ts";
import { readProjectRecord } from "../services/projectFiles.ts";
import type { CompilePlans } from "./compileStage.ts";

/**
 * The plans of a stage, with those that the caller did not pass read back from the project's folder where
 * the stage allows it. A file that is missing or broken gives no plan.
 */
export function completePlans(stage: string, projectPath: string, plans: CompilePlans): CompilePlans {
	if (stage !== "audio_clips" && stage !== "automation") return plans;
	const laneAssignmentPlan =
		plans.laneAssignmentPlan ??
		readPlan(projectPath, "lane-assignment-plan.json", isListOf<LaneAssignmentPlan>("laneAssignments"));
	const stemDeepAnalysis =
		plans.stemDeepAnalysis ??
		readPlan(projectPath, "stem-deep-analysis.json", isListOf<StemDeepAnalysis>("stems"));
	if (stage === "automation") return { ...plans, laneAssignmentPlan, stemDeepAnalysis };
	return {
		...plans,
		laneAssignmentPlan,
		stemDeepAnalysis,
		timeline: plans.timeline ?? readPlan(projectPath, "timeline-plan.json", isListOf<TimelinePlan>("songs")),
		songDeepAnalysis:
			plans.songDeepAnalysis ??
			readPlan(projectPath, "song-deep-analysis.json", isListOf<SongDeepAnalysis>("songs")),
		locatorPlan:
			plans.locatorPlan ?? readPlan(projectPath, "locator-plan.json", isListOf<LocatorPlan>("locatorPlan")),
		meterPlan: plans.meterPlan ?? readPlan(projectPath, "meter-plan.json", isListOf<MeterPlan>("songMeters")),
		tempoPlan: plans.tempoPlan ?? readPlan(projectPath, "tempo-plan.json", isListOf<TempoPlan>("songBpms")),
	};
}

function readPlan<Plan>(
	projectPath: string,
	fileName: string,
	isPlan: (value: unknown) => value is Plan,
): Plan | null {
	const plan: unknown = readProjectRecord(projectPath, fileName);
	return isPlan(plan) ? plan : null;
}

/** The program's own files are known by the list that they are made of. */
function isListOf<Plan>(list: keyof Plan & string) {
	return (value: unknown): value is Plan => isRecord(value) && Array.isArray(value[list]);
}
