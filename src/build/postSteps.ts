import { errorMessage } from "../core/errorMessage.ts";
import { type Message, tell } from "../core/messages.ts";
import type { ProjectModel } from "../core/project/projectModel.ts";
import { downgradeAlsFileToLive11 } from "../live-set/live11.ts";
import { createOpenSets } from "../live-set/openSets.ts";
import { CLICK_TRACK } from "../writers/cues/cueClickPlanner.ts";
import { type CueClickResult, finalizeCueClick } from "../writers/cues/cueClickStep.ts";
import { startStep, type TellProgress } from "./exportProgress.ts";
import type { ProjectArtifactsResult, StepOutcome } from "./projectArtifacts.ts";
import { recordFinalSet } from "./records/finalSet.ts";

/**
 * Ends an export: gives a new set its click and cues, and the form of Live 11 where the project is for that. A
 * step that fails leaves the set whole, and a warning.
 */
export function runPostSteps(
	result: ProjectArtifactsResult,
	project: ProjectModel,
	onProgress: TellProgress,
): ProjectArtifactsResult {
	const completed = completeSet(result, project, onProgress);
	recordFinalSet(completed);
	return completed;
}

function completeSet(
	result: ProjectArtifactsResult,
	project: ProjectModel,
	onProgress: TellProgress,
): ProjectArtifactsResult {
	const { projectPath, targetAlsPath: alsPath, buildStatus } = result;
	if (buildStatus !== "generated_with_real_als" || !projectPath || !alsPath) return result;

	startStep({ stage: "cue_click", percent: 96, nextPercent: 99 }, onProgress);
	const sets = createOpenSets();
	const cueClick = finalizeCueClick({ sets, projectPath, alsPath, project, keepsBackup: false });
	const completed: ProjectArtifactsResult = { ...result, cueClick };
	const warnings = [...result.warnings, ...warnOfCues(cueClick)];
	if (project.settings?.abletonVersion === "Live 11") {
		startStep({ stage: "live11_downgrade", percent: 99, nextPercent: 100 }, onProgress);
		completed.live11Downgrade = convertToLive11(alsPath);
		warnings.unshift(...warnOfLiveVersion(completed.live11Downgrade));
	}
	startStep({ stage: "finalize", percent: 100, nextPercent: 100 }, onProgress);
	return { ...completed, warnings };
}

function warnOfCues({
	ok,
	wantClick,
	clipsWritten = {},
	missingSounds = [],
	...result
}: CueClickResult): Message[] {
	if (!ok || (wantClick && !clipsWritten[CLICK_TRACK])) {
		const { reason = "no clips", error = reason } = result;
		return [tell("cues_missing", { error })];
	}
	if (missingSounds.length === 0) return [];
	return [tell("cue_sounds_missing", { sounds: missingSounds.join(", ") })];
}

function convertToLive11(alsPath: string): StepOutcome {
	try {
		const { reason } = downgradeAlsFileToLive11(alsPath);
		return { ok: true, reason };
	} catch (error) {
		return { ok: false, reason: "threw", error: errorMessage(error) };
	}
}

function warnOfLiveVersion({ ok, error = "" }: StepOutcome): Message[] {
	return ok ? [] : [tell("live11_failed", { error })];
}
