import { buildMeterPlan } from "../analysis/songs/sessionAnalysisBuilder.ts";
import { analyzeSongDeep } from "../analysis/songs/songDeepAnalyzer.ts";
import type { BuildAnalysis } from "../build/analysisPass.ts";
import { completePlans } from "../compiler/compilePlans.ts";
import type { CompilePlans } from "../compiler/compileStage.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { buildGoldLocatorPlan } from "../planning/locatorPlan.ts";
import { buildProjectModel } from "../planning/setlist/exportModel.ts";
import { readSavedProject } from "../planning/setlist/savedProject.ts";
import { readJsonFromGigLoom } from "../services/projectFiles.ts";

/** A project as its last export planned it. */
export interface ExportedShow {
	project: ProjectModel;
	analysis: Omit<BuildAnalysis, "tempoPlan">;
}

/** What an export files, and no set can be filled without. */
export const PLAN_FILES = [
	"project.gigloom.json",
	"stem-deep-analysis.json",
	"lane-assignment-plan.json",
	"timeline-plan.json",
] as const;

const NO_PLANS: CompilePlans = {
	timeline: null,
	songDeepAnalysis: null,
	locatorPlan: null,
	meterPlan: null,
	tempoPlan: null,
	laneAssignmentPlan: null,
	stemDeepAnalysis: null,
	automationPlan: null,
};

/** Throws when a file is damaged. */
export function readExportedShow(projectPath: string, minSectionConfidence: number): ExportedShow {
	const plans = completePlans("audio_clips", projectPath, NO_PLANS);
	const { timeline: timelinePlan, laneAssignmentPlan, stemDeepAnalysis } = plans;
	const savedProject = readSavedProject(readJsonFromGigLoom(projectPath, "project.gigloom.json"));
	if (!savedProject || !timelinePlan || !laneAssignmentPlan || !stemDeepAnalysis) {
		throw new Error("The plans of the last export are damaged. Export the project again.");
	}
	const project = buildProjectModel(savedProject);
	// Older exports did not file the songs' analysis.
	const songDeepAnalysis = plans.songDeepAnalysis ?? analyzeSongDeep(project, stemDeepAnalysis);
	const meterPlan = plans.meterPlan ?? buildMeterPlan(songDeepAnalysis);
	const locatorPlan = buildGoldLocatorPlan(timelinePlan, songDeepAnalysis, { minSectionConfidence });
	return {
		project,
		analysis: {
			timelinePlan,
			laneAssignmentPlan,
			stemDeepAnalysis,
			songDeepAnalysis,
			meterPlan,
			locatorPlan,
		},
	};
}
