import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Marks where songs begin and end, and gives the set its time signatures and first tempo. */
export function buildLocators(build: StagedBuild): StageOutcome {
	const { report } = compileStage("locators", build);
	const { insertedLocatorCount, failureCode } = report;
	return {
		files: { "locator-write-report.json": report },
		summary: { insertedLocatorCount },
		failureCode,
	};
}
