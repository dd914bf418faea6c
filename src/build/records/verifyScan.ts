import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { makeId, nowIso } from "../../core/ids.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { writeJson } from "../../import/projectFs.ts";
import { readProjectRecord } from "../../services/projectFiles.ts";
import { type AcceptanceReport, generateAcceptanceReport } from "./acceptanceReport.ts";
import { listOf, recordOf, textOf } from "./projectRecords.ts";
import { checkProject, FILE_LABEL, type ScannedProject, type VerifyCheck } from "./verifyChecks.ts";

/** Whether an exported project is all there, as far as that can be told without Live. */
export interface VerifyReport {
	id: string;
	projectId: string | null;
	buildId: string | null;
	generatedAt: string;
	/** "pending" until the first scan. */
	status: "pending" | "blocker" | "warning" | "pending_remote";
	/** Why there was no scan yet. */
	reason?: string;
	localChecks: VerifyCheck[];
	remoteChecks: RemoteVerifyCheck[];
	checkedItems: string[];
	missingItems: string[];
	mismatches: string[];
	warnings: string[];
	blockers: string[];
	suggestions: string[];
	canContinueToMaintenance: boolean;
	requiresRemoteVerify: true;
	targetProjectFolder: string | null;
	targetAlsPath: string | null;
}

export interface RemoteVerifyCheck {
	id: string;
	label: string;
	status: "pending";
	adapterRequired: string;
	message: string;
}

export interface VerifyScanResult extends VerifyReport {
	writeResult: { ok: boolean; path: string | null };
	acceptanceReport: AcceptanceReport | null;
	acceptanceReportStatus: "fresh" | "missing";
}

export interface VerifyRequest {
	projectPath?: string | null;
	projectId?: string | null;
}

const MISMATCHES = new Map([
	["build_id_consistency", "buildId"],
	["project_name_consistency", "projectName"],
]);

/** What only the device inside Live can tell. */
const REMOTE_CHECKS: readonly (readonly [id: string, label: string, adapterRequired: string])[] = [
	["ableton_set_opened", "Ableton Set geöffnet", "MaxForLive/Remote"],
	["remote_adapter_connected", "Remote Adapter verbunden", "MaxForLive/Remote"],
	["m4l_core_connected", "M4L Core verbunden", "MaxForLive"],
	["tracks_verified_in_live", "Tracks in Live verifiziert", "MaxForLive/Remote"],
	["clips_verified_in_live", "Clips in Live verifiziert", "MaxForLive/Remote"],
	["markers_verified_in_live", "Marker in Live verifiziert", "MaxForLive/Remote"],
	["tempo_verified_in_live", "Tempo in Live verifiziert", "MaxForLive/Remote"],
];

/** Scans the project, and files the result there; without a project there is only the answer. */
export function runAndWriteProjectVerifyScan(request: VerifyRequest): VerifyScanResult {
	const report = runLocalVerifyScan(request);
	const { projectPath, projectId } = request;
	if (!projectPath) {
		const writeResult = { ok: false, path: null };
		return { ...report, writeResult, acceptanceReport: null, acceptanceReportStatus: "missing" };
	}
	const writeResult = writeVerifyReport(projectPath, report);
	const acceptanceReport = generateAcceptanceReport(projectPath, { projectId });
	return { ...report, writeResult, acceptanceReport, acceptanceReportStatus: "fresh" };
}

function writeVerifyReport(projectPath: string, report: VerifyReport) {
	return writeJson(resolveWritePath(projectPath, "verify-report.json"), report);
}

export function runLocalVerifyScan({ projectPath, projectId }: VerifyRequest): VerifyReport {
	const scanned = scanProject(projectPath ?? "");
	const { project, plan, manifest, missingStems, missingDeviceFiles } = scanned;
	const checks = checkProject(scanned);
	const files = checks.filter(({ label }) => label.startsWith(FILE_LABEL));
	const labelsOf = (exists: boolean) =>
		files.filter(({ actual }) => actual === exists).map(({ label }) => label);
	const findingsOf = (severity: string) =>
		checks.filter(({ status }) => status === severity).flatMap(({ finding }) => finding ?? []);
	const blockers = findingsOf("blocker");
	const isWhole = blockers.length === 0;
	const warnings = findingsOf("warning");
	return {
		id: makeId("verify"),
		projectId: projectId ?? textOf(recordOf(project.project).id) ?? textOf(manifest.projectId),
		buildId: textOf(manifest.buildId) ?? textOf(plan.buildId) ?? textOf(plan.id),
		generatedAt: nowIso(),
		status: !isWhole ? "blocker" : warnings.length > 0 ? "warning" : "pending_remote",
		localChecks: checks.map(({ finding: _, ...check }) => check),
		remoteChecks: REMOTE_CHECKS.map(([id, label, adapterRequired]) => ({
			id,
			label,
			status: "pending",
			adapterRequired,
			message: "Remote Verify noch nicht verfügbar.",
		})),
		checkedItems: labelsOf(true),
		missingItems: [...labelsOf(false), ...missingStems.flatMap((path) => path ?? []), ...missingDeviceFiles],
		mismatches: checks.flatMap(({ id, status }) => (status === "ok" ? [] : (MISMATCHES.get(id) ?? []))),
		warnings,
		blockers,
		suggestions: [
			isWhole
				? "Lokaler Verify OK. Ableton-Live-Remote-Verify steht noch aus."
				: "Blocker beheben und Verify erneut starten.",
		],
		canContinueToMaintenance: isWhole,
		requiresRemoteVerify: true,
		targetProjectFolder: scanned.path || null,
		targetAlsPath: textOf(manifest.targetAlsPath),
	};
}

function scanProject(path: string): ScannedProject {
	const read = (fileName: string) => (path ? readProjectRecord(path, fileName) : null);
	const manifest = read("build-manifest.json") ?? {};
	const m4lPackage = read("m4l-package-report.json");
	const stems = listOf(manifest.copiedAssets).map((asset) => textOf(recordOf(asset).targetPath));
	return {
		path,
		project: read("project.gigloom.json") ?? {},
		plan: read("build-plan.json") ?? {},
		manifest,
		templateHealth: read("template-health-report.json") ?? {},
		m4lPackage,
		stemCount: stems.length,
		missingStems: stems.filter((stem) => !path || !stem || !existsSync(resolve(path, stem))),
		missingDeviceFiles: listOf(m4lPackage?.missingFiles).map(String),
	};
}
