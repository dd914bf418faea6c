import { existsSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { buildLoudnessPlan } from "../../analysis/mix/loudnessNormalizer.ts";
import type { TellProgress } from "../../build/exportProgress.ts";
import { changeExportedSet } from "../../build/project/exportedFiles.ts";
import type { AppSettings } from "../../core/appSettings.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import type { BuildSettings, ProjectModel } from "../../core/project/projectModel.ts";
import { fillRecord } from "../../core/records.ts";
import { MIDI_FEATURE_RELEASED } from "../../core/releasedFeatures.ts";
import { createOpenSets } from "../../live-set/openSets.ts";
import { getApplicationFolders } from "../../services/applicationPaths.ts";
import { loadSettings } from "../../services/settings.ts";
import { finalizeCueClick } from "../../writers/cues/cueClickStep.ts";
import {
	type EmbeddedCues,
	type ExportRequestPayload,
	type ExportResult,
	pushes,
	requests,
} from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { finishBeforeQuit } from "../unfinishedWork.ts";
import { runGenerateProjectArtifactsOffMain } from "./buildProcess.ts";
import { buildInProject } from "./projectFolders.ts";

export function registerExportRequests(desktop: Pick<Desktop, "answer" | "startProcess">): void {
	desktop.answer(requests.generateProjectFolder, (request, page) => {
		const tellPage: TellProgress = (event) => page.push(pushes.onExportProgress, event);
		return finishBeforeQuit(exportProject(desktop, request, tellPage));
	});
	desktop.answer(requests.rerunCueClick, (request) => finishBeforeQuit(rerunCueClick(request)));
}

function exportProject(
	desktop: Pick<Desktop, "startProcess">,
	{ outputRoot, project, buildPlan, loudnessSourcesBySongId, ...choices }: ExportRequestPayload,
	tellPage: TellProgress,
): Promise<ExportResult> {
	const settings = loadSettings();
	const options = {
		loudnessGainsBySongId: planLoudness(settings, loudnessSourcesBySongId),
		ltcFps: settings.ltcFps,
		useAudioEngine: true,
		withMidiDevices: MIDI_FEATURE_RELEASED,
	};
	const buildSettings = fillRecord<BuildSettings>({ ...choices, ...project.buildSettings }, choices);
	const job = {
		outputRoot,
		project: { ...project, buildSettings },
		buildPlan,
		options,
		applicationFolders: getApplicationFolders(),
	};
	return buildInProject(outputRoot, () => runGenerateProjectArtifactsOffMain(desktop, job, tellPage));
}

/**
 * What every measured song lacks of the target in dB, where the user wants them equally loud. The build knows how
 * much of it the faders have left.
 */
export function planLoudness(
	{ loudnessNormalize, loudnessTargetLufs: targetLufs }: AppSettings,
	measured: ExportRequestPayload["loudnessSourcesBySongId"],
): Record<string, number> | null {
	if (!loudnessNormalize || !measured) return null;
	const songs = Object.entries(measured).map(([songId, integratedLufs]) => ({ songId, integratedLufs }));
	const { rows } = buildLoudnessPlan({ songs, targetLufs });
	return Object.fromEntries(rows.map(({ songId, computedGainDb }) => [songId, computedGainDb ?? 0]));
}

/** For a set whose click and cues were disturbed in Live. */
async function rerunCueClick(request: {
	projectPath: string;
	alsPath: string;
	project: ProjectModel;
}): Promise<EmbeddedCues> {
	const { projectPath, alsPath, project } = request;
	if (!projectPath || !alsPath || !project) return { ok: false, reason: "missing_args" };
	if (dirname(resolve(alsPath)) !== resolve(projectPath)) return { ok: false, reason: "set_outside_project" };
	if (!existsSync(alsPath)) return { ok: false, reason: "missing_input" };
	try {
		const sets = createOpenSets();
		const embed = () => finalizeCueClick({ sets, projectPath, alsPath, project, songs: null });
		return await buildInProject(projectPath, () => changeExportedSet(projectPath, alsPath, embed));
	} catch (error) {
		return { ok: false, reason: "threw", error: errorMessage(error) };
	}
}
