import { existsSync } from "node:fs";
import type { Message } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import type { BuildPlan } from "../../planning/buildPlan/buildPlan.ts";
import { pushTelemetryEvent, type TelemetrySession } from "../../planning/telemetry.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import type { BuildAnalysis } from "../analysisPass.ts";
import type { TellProgress } from "../exportProgress.ts";
import { copyTemplateAlsIntoProject } from "../project/abletonProjectWriter.ts";
import type { ProjectTemplate } from "../project/projectTemplate.ts";
import type { ProjectArtifactsResult } from "../projectArtifacts.ts";
import type { GoldWriteReport } from "../records/goldWriteReport.ts";
import { type AlsWriteReport, createAlsWriteReport } from "../records/setWriteReport.ts";
import { runSimpleGoldBuild } from "./simpleGoldBuildPipeline.ts";

interface SetRequest {
	projectPath: string;
	project: ProjectModel;
	buildPlan: BuildPlan;
	template: ProjectTemplate;
	analysis: BuildAnalysis;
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

/** Builds the project's set, if there is a template for it. */
export function buildSet({ template, telemetry, ...request }: SetRequest): ProjectSet {
	const { projectPath, project } = request;
	const copy = copyTemplateAlsIntoProject(projectPath, project.name, template.path);
	pushTelemetryEvent(telemetry, "template_result", { ...copy });
	const { workingAlsPath, targetAlsPath, warning } = copy;
	if (!workingAlsPath || !targetAlsPath) return describeMissingSet(warning ? [warning] : []);

	const { failure, blockers, warnings, cueClick, live11Downgrade, alsWriteReport } = runSimpleGoldBuild({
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
		buildStatus: failure ? "failed" : "generated_with_real_als",
		blockers,
		warnings,
		cueClick,
		live11Downgrade,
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
