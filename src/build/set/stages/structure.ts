import { scanSoundcheckInAls } from "../../records/setScans.ts";
import { describeStructure } from "../../records/stages/structureRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Begins the set with the tracks, the routing and the mixer of the reference set. */
export function buildStructure(build: StagedBuild): StageOutcome {
	const result = compileStage("structure_clean", build);
	const { failureCode, referenceVisibleEditBasis } = result.report;
	// A set for a local trial has no soundcheck.
	const soundcheck = referenceVisibleEditBasis ? scanSoundcheckInAls(build.workingAlsPath, build.sets) : null;
	const isLeft = soundcheck?.failedBecauseSoundcheckPresent;
	return {
		records: describeStructure(result, soundcheck, build),
		failureCode: failureCode ?? (isLeft ? "failed_mvp_soundcheck_not_removed" : null),
	};
}
