import { applyAutoMixToStemAnalysis } from "../../../analysis/mix/stemAutoMixPlanner.ts";
import { getStemMixProfile } from "../../../analysis/mix/stemMixProfiles.ts";
import { describeAnalysis } from "../../records/stages/stageRecords.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

/** Mixes the stems, and files what the set will be made from: the analysis of the stems with their new levels. */
export function fileAnalysis(build: StagedBuild): StageOutcome {
	const stemMixPlan = mixStems(build);
	return {
		records: describeAnalysis(build.analysis, stemMixPlan),
		warnings: build.analysis.laneAssignmentPlan.warnings,
	};
}

function mixStems({ analysis, project }: StagedBuild): object | null {
	const { autoMixStems, stemMixProfile } = project.buildSettings;
	if (autoMixStems === false) return null;
	const { stemDeepAnalysis, songDeepAnalysis } = analysis;
	return applyAutoMixToStemAnalysis(stemDeepAnalysis, songDeepAnalysis, getStemMixProfile(stemMixProfile));
}
