import { describeAnalysis } from "../../records/stages/stageRecords.ts";
import type { StagedBuild, StageOutcome } from "../buildStage.ts";

/** Files what the set will be made from. */
export function fileAnalysis({ show }: StagedBuild): StageOutcome {
	return { records: describeAnalysis(show), warnings: show.laneAssignmentPlan.warnings };
}
