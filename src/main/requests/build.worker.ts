import { generateProjectArtifacts } from "../../build/projectGenerator.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { answerBuildJob, type Build } from "./buildProcess.ts";

/** The whole of an export, also for the main process where there can be no other. */
export const build: Build = ({ outputRoot, project, buildPlan, options, applicationFolders }, onProgress) => {
	if (applicationFolders) setApplicationFolders(applicationFolders);
	return generateProjectArtifacts(outputRoot, project, buildPlan, { ...options, onProgress });
};

answerBuildJob(build);
