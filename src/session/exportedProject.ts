import { buildMeterPlan, buildTempoPlan } from "../analysis/songs/sessionAnalysisBuilder.ts";
import { analyzeSongDeep } from "../analysis/songs/songDeepAnalyzer.ts";
import { readPlans } from "../compiler/givenPlans.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { buildGoldLaneAssignmentPlan } from "../planning/laneAssignment.ts";
import { buildGoldLocatorPlan } from "../planning/locatorPlan.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import { buildProjectModel } from "../planning/setlist/exportModel.ts";
import { readSavedProject } from "../planning/setlist/savedProject.ts";
import { readJsonFromGigLoom } from "../services/projectFiles.ts";

/** A project with its show as the last export planned it. */
export interface ExportedProject {
	project: ProjectModel;
	show: PlannedShow;
}

/** What an export files, and no set can be filled without. */
export const PLAN_FILES = [
	"project.gigloom.json",
	"stem-deep-analysis.json",
	"lane-assignment-plan.json",
	"timeline-plan.json",
] as const;

/** Throws when a file is damaged. */
export function readExportedProject(projectPath: string, minSectionConfidence: number): ExportedProject {
	const plans = readPlans(projectPath);
	const { timelinePlan, laneAssignmentPlan, stemDeepAnalysis } = plans;
	const savedProject = readSavedProject(readJsonFromGigLoom(projectPath, "project.gigloom.json"));
	if (!savedProject || !timelinePlan || !laneAssignmentPlan || !stemDeepAnalysis) {
		throw new Error("The plans of the last export are damaged. Export the project again.");
	}
	const project = buildProjectModel(savedProject);
	// Older exports did not file the songs' analysis.
	const songDeepAnalysis = plans.songDeepAnalysis ?? analyzeSongDeep(project, stemDeepAnalysis);
	const { ableSet, warpEnabled } = project.buildSettings;
	// Records hold the warnings in German only.
	const { warnings } = buildGoldLaneAssignmentPlan(stemDeepAnalysis, timelinePlan, {
		warpEnabled: warpEnabled === true,
	});
	return {
		project,
		show: {
			stemDeepAnalysis,
			songDeepAnalysis,
			stemMixPlan: null,
			timelinePlan,
			laneAssignmentPlan: { ...laneAssignmentPlan, warnings },
			locatorPlan: buildGoldLocatorPlan(timelinePlan, songDeepAnalysis, {
				minSectionConfidence,
				ableSet: ableSet === true,
			}),
			meterPlan: plans.meterPlan ?? buildMeterPlan(songDeepAnalysis),
			tempoPlan: plans.tempoPlan ?? buildTempoPlan(songDeepAnalysis, timelinePlan),
		},
	};
}
