import { runPostSteps } from "../../build/postSteps.ts";
import { generateProjectArtifacts } from "../../build/projectGenerator.ts";
import { answerBuildJob, type Build } from "./buildProcess.ts";

/** The whole of an export, also for the main process where there can be no other. */
export const build: Build = ({ outputRoot, project, buildPlan, options }, onProgress) => {
	const built = generateProjectArtifacts(outputRoot, project, buildPlan, { ...options, onProgress });
	return runPostSteps(built, project, onProgress);
};

answerBuildJob(build);
