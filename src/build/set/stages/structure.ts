import { describeStructure } from "../../records/stages/structureRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Begins the set with the tracks, the routing and the mixer of the reference set. */
export function buildStructure(build: StagedBuild): StageOutcome {
	const result = compileStage("structure_clean", build);
	return { records: describeStructure(result, build), failureCode: result.report.failureCode };
}
