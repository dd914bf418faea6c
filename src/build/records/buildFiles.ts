import { basename } from "node:path";
import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { createSyncStateModel } from "../../core/project/syncState.ts";
import { normalizeValidationSettings } from "../../core/project/validationSettings.ts";
import { readJson } from "../../import/projectFs.ts";
import type { PlannedShow } from "../../planning/plannedShow.ts";
import { hashObject } from "../../services/digest.ts";
import { inspectAlsTemplate } from "../../templates/alsTemplateInspector.ts";
import { getBundledDefaultManifestPath } from "../../templates/bundledDefaultTemplate.ts";
import type { M4LPackageReport } from "../project/m4lPackageWriter.ts";
import type { ProjectTemplate } from "../project/projectTemplate.ts";
import type { StemAssetPlacement } from "../project/stemAssetManager.ts";
import type { ProjectArtifactsResult } from "../projectArtifacts.ts";
import { finalizeTelemetrySession, pushTelemetryEvent, type TelemetrySession } from "../telemetry.ts";
import { generateAcceptanceReport } from "./acceptanceReport.ts";
import { filesOfAnalysis } from "./analysisFiles.ts";
import {
	createBuildManifest,
	createPendingVerifyReport,
	createStemManifest,
	createValidationReport,
} from "./buildManifests.ts";
import { recordFinalSet } from "./finalSet.ts";
import { finishPlan } from "./finishedPlan.ts";
import type { GoldWriteReport } from "./goldWriteReport.ts";
import { writeBoth } from "./projectRecords.ts";
import { traceRuntime } from "./runtimeTrace.ts";
import type { AlsWriteReport } from "./setWriteReport.ts";

/** All that an export leaves a record of. */
export interface FinishedBuild extends ProjectArtifactsResult {
	projectPath: string;
	project: ProjectModel;
	buildPlan: BuildPlan;
	placement: StemAssetPlacement;
	template: ProjectTemplate;
	m4lPackageReport: M4LPackageReport;
	show: PlannedShow;
	alsWriteReport: GoldWriteReport | AlsWriteReport;
	telemetry: TelemetrySession;
}

/** What lies in the project for its next export, the verify scan and support, beside what the stages left. */
const RECORDS: Record<string, (build: FinishedBuild) => object | null> = {
	"build-plan.json": ({ buildPlan }) => buildPlan,
	"build-operations.json": ({ buildPlan }) => buildPlan.buildExecutionPlan?.commands ?? [],
	"template-contract.json": ({ buildPlan }) => buildPlan.templateContract ?? null,
	"build-execution-plan.json": ({ buildPlan }) => buildPlan.buildExecutionPlan ?? null,
	"build-manifest.json": createBuildManifest,
	"template-manifest.used.json": findTemplateManifest,
	"template-verify-report.json": ({ project, buildPlan }) =>
		project.templateVerifyReport ?? buildPlan.templateVerifySummary,
	"asset-copy-report.json": ({ placement: { copies, ...assets } }) => assets,
	"template-health-report.json": ({ template }) => template.health,
	"template-introspection-report.json": ({ template }) => inspectAlsTemplate(template.path ?? ""),
	"m4l-package-report.json": ({ m4lPackageReport }) => m4lPackageReport,
	"als-write-report.json": ({ alsWriteReport }) => alsWriteReport,
	"runtime-trace.json": traceRuntime,
	"sync-state.json": createSyncState,
	"stem-manifest.json": ({ project, placement }) => createStemManifest(project, placement.copiedAssets),
	"validation-settings.json": ({ project }) => normalizeValidationSettings(project.validationSettings),
	"stem-validation-report.json": ({ project }) => project.stemValidationReport ?? STEMS_NOT_VALIDATED,
	"validation-report.json": ({ warnings, blockers }) => createValidationReport(warnings, blockers),
	"verify-report.json": createPendingVerifyReport,
};

const STEMS_NOT_VALIDATED = {
	status: "needs_review",
	fileResults: [],
	songResults: [],
	summary: { songsChecked: 0, stemsChecked: 0, ok: 0, warnings: 0, blockers: 0, needsReview: 0 },
	warnings: ["Stem Validation wurde vor Build nicht ausgeführt."],
	blockers: [],
	suggestions: ["Stem Validation starten, bevor das Projekt in die Show geht."],
};

export function writeBuildFiles(finished: FinishedBuild): void {
	const build = { ...finished, buildPlan: finishPlan(finished) };
	const { projectPath, alsWriteReport, show } = build;
	// Where there was no set to build, no stage has filed what it would have been made from.
	const plans = alsWriteReport.writerInvoked ? {} : filesOfAnalysis(show);
	for (const [fileName, record] of Object.entries(plans)) writeBoth(projectPath, fileName, record);
	for (const [fileName, makeRecord] of Object.entries(RECORDS)) {
		writeBoth(projectPath, fileName, makeRecord(build));
	}
	recordFinalSet(build);
	generateAcceptanceReport(projectPath);
	const { buildMode, buildStatus, telemetry } = build;
	pushTelemetryEvent(telemetry, "reports_written", { buildMode, buildStatus });
	writeBoth(projectPath, "build-telemetry.json", finalizeTelemetrySession(telemetry));
}

function findTemplateManifest({ project, template }: FinishedBuild): object {
	const { templateManifest } = project.templateSettings;
	if (isRecord(templateManifest)) return templateManifest;
	const missing = {
		status: "manifest_missing",
		message: "Kein GIG_LOOM_Template_Manifest.json für dieses Template gefunden.",
	};
	if (template.source !== "bundled_default") return missing;
	try {
		const manifest = readJson(getBundledDefaultManifestPath());
		return isRecord(manifest) ? manifest : missing;
	} catch (error) {
		return { ...missing, error: errorMessage(error) };
	}
}

function createSyncState({
	project,
	buildPlan,
	placement,
	template,
	warnings,
	targetAlsPath,
}: FinishedBuild) {
	return {
		...createSyncStateModel({
			lastBuildHash: hashObject(buildPlan),
			managedElements: Array.from(placement.copies.values(), ({ path }) => path),
			warnings,
			appVersion: project.appVersion,
		}),
		projectId: project.id,
		buildId: buildPlan.buildId,
		templateVersion: targetAlsPath && template.path ? basename(template.path) : null,
		abletonStatus: "not_opened",
		verifyStatus: "pending",
		lastBuildAt: nowIso(),
	};
}
