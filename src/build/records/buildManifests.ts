import { nowIso } from "../../core/ids.ts";
import type { Message } from "../../core/messages.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";
import { isIgnoredStem } from "../../import/songs/songArrangement.ts";
import type { PlacedAsset } from "../project/stemAssetManager.ts";
import type { FinishedBuild } from "./buildFiles.ts";
import type { VerifyReport } from "./verifyScan.ts";

/** What an export put into the project folder, and from what. */
export function createBuildManifest(build: FinishedBuild) {
	const { project, buildPlan, projectPath, template, alsWriteReport, buildStatus } = build;
	const { copiedAssets, skippedAssets, missingSourceFiles, renamedFiles, conflicts } = build.placement;
	const { songs, groups, tracks, stemPlacements, markers, tempoEvents, automationIntents } = buildPlan;
	const isBundled = template.source === "bundled_default";
	return {
		projectId: project.id,
		buildId: buildPlan.buildId,
		projectName: project.name,
		generatedAt: nowIso(),
		buildMode: build.buildMode,
		buildStatus,
		targetAlsPath: build.targetAlsPath,
		targetProjectFolder: projectPath,
		templateSource: template.source,
		templateId: project.defaultTemplateId,
		templateHash: template.health.templateHash,
		bundledTemplatePath: isBundled ? template.path : null,
		manifestSource: isBundled ? "bundled_default_manifest" : "project_manifest",
		alsWriteMode: "experimental_als_write",
		alsWriteStatus: alsWriteReport.status,
		alsWriteReportPath: "GigLoom/als-write-report.json",
		experimentalAlsWriteEnabled: true,
		m4lVerifyRequired: true,
		copiedAssets,
		skippedAssets,
		missingSourceFiles,
		renamedFiles,
		conflicts,
		songs,
		groups,
		tracks,
		clips: stemPlacements,
		markers,
		tempoEvents,
		automationIntents,
		warnings: build.warnings,
		blockers: build.blockers,
		capabilities: describeCapabilities(buildStatus === "generated_with_real_als"),
		verifyReport: createPendingVerifyReport(build),
		templateHealthReport: template.health,
		m4lPackageReport: build.m4lPackageReport,
	};
}

function describeCapabilities(hasNewSet: boolean) {
	const done = { supported: true, implementationStatus: "done", riskLevel: "safe", fallback: null };
	const missing = { supported: false, implementationStatus: "partial", fallback: "assisted_build" };
	const noSet = "No Live set was made.";
	return {
		canCreateProjectFolder: { ...done, reason: "filesystem" },
		canCopyTemplate: hasNewSet
			? { ...done, reason: "Template .als copied." }
			: { ...missing, reason: noSet, riskLevel: "safe" },
		canCopyStems: { ...done, reason: "file copy" },
		canWriteManifest: { ...done, reason: "JSON write" },
		canGenerateAls: hasNewSet
			? { ...done, reason: "Live set built from the reference set.", riskLevel: "medium" }
			: { ...missing, reason: noSet, riskLevel: "medium" },
		canVerifyAbletonSet: {
			supported: "partial",
			reason: "Mock verify before open.",
			implementationStatus: "mock",
			riskLevel: "low",
			fallback: "manual_verify",
		},
	};
}

/** Where every stem came from, and what became of it. */
export function createStemManifest({ id, setlist }: ProjectModel, copiedAssets: readonly PlacedAsset[]) {
	const assets = new Map(copiedAssets.map((asset) => [asset.sourcePath, asset]));
	return {
		projectId: id,
		generatedAt: nowIso(),
		stems: setlist.songs.flatMap((song) =>
			song.stemAssignments.map((stem) => {
				const asset = assets.get(stem.filePath);
				return {
					stemId: stem.id,
					originalFileName: stem.originalFileName,
					sourcePath: stem.filePath,
					targetPath: asset?.targetPath ?? null,
					song: song.name,
					stemSlot: stem.assignedStemSlot ?? stem.detectedRole,
					confidence: stem.confidence ?? "unknown",
					reviewStatus: stem.reviewStatus,
					userOverrides: stem.userOverrides ?? {},
					copyStatus: asset?.status ?? (isIgnoredStem(stem) ? "ignored" : "not_copied"),
				};
			}),
		),
	};
}

export function createValidationReport(warnings: readonly Message[], blockers: readonly Message[]) {
	const status = blockers.length > 0 ? "blocker" : warnings.length > 0 ? "warning" : "ok";
	return { status, warnings, blockers, suggestions: SUGGESTIONS[status], generatedAt: nowIso() };
}

const SUGGESTIONS = {
	blocker: ["Blocker beheben und Build erneut ausführen."],
	warning: ["Warnungen prüfen und ggf. Mapping/Analyse verbessern."],
	ok: [],
};

/** Until the first scan. */
export function createPendingVerifyReport(build: FinishedBuild): VerifyReport {
	return {
		id: `verify_pending_${Date.now()}`,
		projectId: build.project.id,
		buildId: build.buildPlan.buildId,
		generatedAt: nowIso(),
		status: "pending",
		reason: "Ableton project not opened yet",
		localChecks: [],
		remoteChecks: [],
		checkedItems: [],
		missingItems: [],
		mismatches: [],
		warnings: [],
		blockers: [],
		suggestions: ["Ableton öffnen und Verify Scan starten."],
		canContinueToMaintenance: false,
		requiresRemoteVerify: true,
		targetProjectFolder: build.projectPath,
		targetAlsPath: build.targetAlsPath,
	};
}
