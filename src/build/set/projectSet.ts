import { existsSync, rmSync } from "node:fs";
import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { type Message, tell } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { createOpenSets, type OpenSets } from "../../live-set/openSets.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import type { TellProgress } from "../exportProgress.ts";
import { copyTemplateAlsIntoProject, putExportInPlace } from "../project/abletonProjectWriter.ts";
import type { ProjectTemplate } from "../project/projectTemplate.ts";
import type { StemAssetPlacement } from "../project/stemAssetManager.ts";
import type { ProjectArtifactsResult } from "../projectArtifacts.ts";
import type { GoldWriteReport } from "../records/goldWriteReport.ts";
import { type AlsWriteReport, createAlsWriteReport } from "../records/setWriteReport.ts";
import { pushTelemetryEvent, type TelemetrySession } from "../telemetry.ts";
import { readBuildChoices } from "./buildModes.ts";
import { fitLiveVersion } from "./lastSteps.ts";
import { runSimpleGoldBuild } from "./simpleGoldBuildPipeline.ts";

interface SetRequest {
	projectPath: string;
	project: ProjectModel;
	buildPlan: BuildPlan;
	placement: StemAssetPlacement;
	template: ProjectTemplate;
	show: PlannedShow;
	telemetry: TelemetrySession;
	loudnessGainsBySongId: Readonly<Record<string, number>> | null;
	ltcFps: number | null;
	withMidiDevices: boolean;
	onProgress: TellProgress;
	/** Where the progress bar stands when the work on the set begins. */
	progressBasePercent: number;
}

interface ProjectSet extends Omit<ProjectArtifactsResult, "projectPath"> {
	alsWriteReport: GoldWriteReport | AlsWriteReport;
}

/** Makes the set of an export. */
export type SetBuilder = typeof buildSet;

/** Where the progress bar stands when the set is there. Click and cues follow. */
const SET_ENDS_PERCENT = 96;

/** Nobody is to take a part for the show. */
const STATUS_OF_EXTENT = {
	whole: "generated_with_real_als",
	part: "generated_with_template_copy",
	no_set: "generated_with_template_copy",
} as const;

/** Builds the project's set, if there is a template for it. */
export function buildSet({ template, telemetry, ...request }: SetRequest): ProjectSet {
	const { projectPath, project } = request;
	const copy = copyTemplateAlsIntoProject(projectPath, project.name, template.path);
	pushTelemetryEvent(telemetry, "template_result", { ...copy });
	const { workingAlsPath, targetAlsPath, warning } = copy;
	if (!workingAlsPath || !targetAlsPath) return describeMissingSet(warning ? [warning] : []);
	if (!readBuildChoices(project.buildSettings).simpleAlsAction) {
		return keepTemplateCopy(request, workingAlsPath, targetAlsPath);
	}

	const { failure, extent, blockers, warnings, cueClick, live11Downgrade, alsWriteReport } =
		runSimpleGoldBuild({
			...request,
			projectAlsPath: targetAlsPath,
			workingAlsPath,
			referenceAlsPath: project.buildSettings.referenceAlsPath ?? null,
			defaultAlsPath: getBundledDefaultTemplateAssetPath(),
			progressOrchestratorSpan: SET_ENDS_PERCENT - request.progressBasePercent,
		});
	const hasAls = existsSync(targetAlsPath);
	return {
		alsWriteReport,
		targetAlsPath: hasAls ? targetAlsPath : null,
		hasAls,
		buildMode: "experimental_als_write",
		buildStatus: failure ? "failed" : STATUS_OF_EXTENT[extent],
		blockers,
		warnings,
		cueClick,
		live11Downgrade,
	};
}

/** The user makes the show in it. */
function keepTemplateCopy(
	request: Omit<SetRequest, "template" | "telemetry">,
	workingAlsPath: string,
	targetAlsPath: string,
): ProjectSet {
	const { projectPath, show } = request;
	const sets = createOpenSets();
	if (!holdsTracks(workingAlsPath, sets)) {
		rmSync(workingAlsPath, { force: true });
		return keepLastSet(targetAlsPath, tell("template_damaged"));
	}
	const { warnings, live11Downgrade } = fitLiveVersion({ ...request, workingAlsPath }, sets);
	const allWarnings = [tell("set_is_template_copy"), ...warnings];
	try {
		allWarnings.push(...putExportInPlace(projectPath, workingAlsPath, targetAlsPath, show.timelinePlan));
	} finally {
		rmSync(workingAlsPath, { force: true });
	}
	return {
		alsWriteReport: createAlsWriteReport({
			mode: "template_copy_only",
			inputAlsPath: targetAlsPath,
			outputAlsPath: targetAlsPath,
			writerExpected: false,
			writerInvoked: false,
			writerSkippedReason: "writer_disabled",
			warnings: allWarnings,
		}),
		targetAlsPath,
		hasAls: true,
		buildMode: "template_copy",
		buildStatus: "generated_with_template_copy",
		blockers: [],
		warnings: allWarnings,
		live11Downgrade,
	};
}

function holdsTracks(alsPath: string, sets: OpenSets): boolean {
	try {
		return sets.read(alsPath).tracks.length > 0;
	} catch {
		return false;
	}
}

function keepLastSet(targetAlsPath: string, reason: Message): ProjectSet {
	const hasAls = existsSync(targetAlsPath);
	return {
		...describeMissingSet([reason]),
		targetAlsPath: hasAls ? targetAlsPath : null,
		hasAls,
		buildMode: "template_copy",
		buildStatus: "failed",
	};
}

export function describeMissingSet(blockers: Message[]): ProjectSet {
	return {
		alsWriteReport: createAlsWriteReport({
			mode: "template_copy_only",
			writerExpected: false,
			writerInvoked: false,
			writerSkippedReason: "writer_no_target_als",
			blockers,
		}),
		targetAlsPath: null,
		hasAls: false,
		buildMode: "assisted_only",
		buildStatus: "assisted_only",
		blockers,
		warnings: [],
	};
}
