import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { ExportProgressEvent, TellProgress } from "../../build/exportProgress.ts";
import type { ExportOptions } from "../../build/projectGenerator.ts";
import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { tell, wordMessage } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import type { ApplicationFolders } from "../../services/applicationPaths.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { getLanguage } from "../../services/language.ts";
import { writeMainLog } from "../../services/log.ts";
import type { ExportResult } from "../bridge.ts";
import type { ChildProcess, Desktop } from "../desktop/desktop.ts";
import { parentProcess } from "../desktop/parentProcess.ts";

export interface BuildJob {
	outputRoot: string;
	project: ProjectModel;
	buildPlan: BuildPlan;
	options: Omit<ExportOptions, "onProgress" | "buildSet">;
	applicationFolders: ApplicationFolders | null;
}

export type Build = (job: BuildJob, onProgress: TellProgress) => ExportResult | Promise<ExportResult>;

/** From the build process. It gets one job, and is ended once it has answered with anything but progress. */
type BuildWorkerMessage =
	| { type: "progress"; event: ExportProgressEvent }
	| { type: "result"; result: ExportResult }
	| { type: "error"; error: string; stack: string | null };

const BUILD_WORKER = join(applicationRoot, "dist", "workers", "build.js");

/**
 * Runs an export's build in a process of its own: it reads and writes large sets in one go, which would
 * freeze the window for many seconds. Fails with the build's own message.
 */
export async function runGenerateProjectArtifactsOffMain(
	desktop: Pick<Desktop, "startProcess">,
	job: BuildJob,
	onProgress: TellProgress,
	worker: string = BUILD_WORKER,
): Promise<ExportResult> {
	let child: ChildProcess;
	try {
		child = desktop.startProcess(worker, "gigloom-build-worker");
	} catch (error) {
		writeMainLog("warn", `[build] no process of its own: ${errorMessage(error)}`);
		writeMainLog(
			"warn",
			"[build] the build runs in the main process; the window may freeze until it is done",
		);
		const { build }: { build: Build } = await import(pathToFileURL(worker).href);
		return build(job, onProgress);
	}
	try {
		return await answerOf(child, job, onProgress);
	} finally {
		child.end();
	}
}

function answerOf(child: ChildProcess, job: BuildJob, onProgress: TellProgress): Promise<ExportResult> {
	return new Promise((resolve, reject) => {
		let answered = false;
		child.onMessage((message: BuildWorkerMessage) => {
			if (message.type === "progress") return onProgress(message.event);
			answered = true;
			if (message.type === "result") return resolve(message.result);
			writeMainLog("error", `[build] worker error: ${message.error}`, { stack: message.stack });
			reject(new Error(message.error));
		});
		child.onExit((code) => {
			if (answered) return;
			writeMainLog("error", `[build] worker exited unexpectedly (code=${code})`);
			reject(new Error(wordMessage(tell("build_process_ended", { code: String(code) }), getLanguage())));
		});
		child.post(job);
	});
}

/** The worker script's side of the function above. */
export function answerBuildJob(build: Build): void {
	const tell = (message: BuildWorkerMessage) => parentProcess?.post(message);
	parentProcess?.onMessage(async (job: BuildJob) => {
		try {
			tell({ type: "result", result: await build(job, (event) => tell({ type: "progress", event })) });
		} catch (error) {
			const stack = error instanceof Error ? (error.stack ?? null) : null;
			tell({ type: "error", error: errorMessage(error), stack });
		}
	});
}
