import { describeLocators } from "../../records/stages/stageRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Marks where songs begin and end, and gives the set its time signatures and first tempo. */
export function buildLocators(build: StagedBuild): StageOutcome {
	const { report } = compileStage("locators", build);
	return { records: describeLocators(report), failureCode: report.failureCode };
}
