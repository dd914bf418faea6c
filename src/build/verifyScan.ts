import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { makeId, nowIso } from "../core/ids.ts";
import { isRecord } from "../core/isRecord.ts";
import { resolveWritePath } from "../core/projectLayout.ts";
import { writeJson } from "../import/projectFs.ts";
import { type AcceptanceReport, generateAcceptanceReport } from "./acceptanceReport.ts";
import { readProjectRecord, textOf } from "./projectRecords.ts";
import {
	checkDevice,
	checkFiles,
	checkFolders,
	checkIdentity,
	checkPlaceholder,
	checkSet,
	checkStems,
	type VerifyCheck,
} from "./verifyChecks.ts";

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
	const acceptanceReport = sumUp(projectPath, projectId);
	const acceptanceReportStatus = acceptanceReport ? "fresh" : "missing";
	return { ...report, writeResult, acceptanceReport, acceptanceReportStatus };
}

function sumUp(projectPath: string, projectId: string | null | undefined): AcceptanceReport | null {
	try {
		return generateAcceptanceReport(projectPath, { projectId });
	} catch {
		return null;
	}
}

export function writeVerifyReport(projectPath: string, report: VerifyReport) {
	return writeJson(resolveWritePath(projectPath, "verify-report.json"), report);
}

export function runLocalVerifyScan({ projectPath, projectId }: VerifyRequest): VerifyReport {
	const folder = projectPath ?? "";
	const read = (fileName: string) => (folder ? readProjectRecord(folder, fileName) : null);
	const project = read("project.gigloom.json") ?? {};
	const plan = read("build-plan.json") ?? {};
	const manifest = read("build-manifest.json") ?? {};
	const m4lPackage = read("m4l-package-report.json");
	const buildStatus = textOf(manifest.buildStatus) ?? "unknown";
	const targetAlsPath = textOf(manifest.targetAlsPath);
	const stems = listOf(manifest.copiedAssets)
		.filter(isRecord)
		.map(({ targetPath }) => textOf(targetPath));
	const missingStems = stems.filter((path) => !folder || !path || !existsSync(resolve(folder, path)));
	const missingDeviceFiles = listOf(m4lPackage?.missingFiles).map(String);
	const hasPlaceholder =
		buildStatus === "generated_with_template_copy" &&
		read("template-health-report.json")?.placeholderDetected === true;

	const files = checkFiles(folder);
	const checks = [
		...checkFolders(folder),
		...files,
		...checkIdentity(plan, manifest, project),
		...checkStems(stems.length, missingStems.length),
		...checkSet(buildStatus, targetAlsPath),
		...(hasPlaceholder ? checkPlaceholder() : []),
		...(m4lPackage
			? checkDevice(textOf(m4lPackage.amxdStatus) ?? "manual_required", missingDeviceFiles.length)
			: []),
	];
	const findingsOf = (status: string) =>
		checks.filter((check) => check.status === status).flatMap(({ finding }) => finding ?? []);
	const blockers = findingsOf("blocker");
	const warnings = findingsOf("warning");
	const labelsOf = (status: boolean) =>
		files.filter(({ actual }) => actual === status).map(({ label }) => label);
	return {
		id: makeId("verify"),
		projectId:
			projectId ??
			textOf(isRecord(project.project) ? project.project.id : null) ??
			textOf(manifest.projectId),
		buildId: textOf(manifest.buildId) ?? textOf(plan.buildId) ?? textOf(plan.id),
		generatedAt: nowIso(),
		status: blockers.length > 0 ? "blocker" : warnings.length > 0 ? "warning" : "pending_remote",
		localChecks: checks.map(({ finding: _, ...check }) => check),
		remoteChecks: REMOTE_CHECKS.map(([id, label, adapterRequired]) => ({
			id,
			label,
			status: "pending",
			adapterRequired,
			message: "Remote Verify noch nicht verfügbar.",
		})),
		checkedItems: labelsOf(true),
		missingItems: [
			...labelsOf(false),
			...missingStems.filter((path) => path !== null),
			...missingDeviceFiles,
		],
		mismatches: checks.flatMap(({ id, status }) => (status === "ok" ? [] : (MISMATCHES.get(id) ?? []))),
		warnings,
		blockers,
		suggestions: [
			blockers.length > 0
				? "Blocker beheben und Verify erneut starten."
				: "Lokaler Verify OK. Ableton-Live-Remote-Verify steht noch aus.",
		],
		canContinueToMaintenance: blockers.length === 0,
		requiresRemoteVerify: true,
		targetProjectFolder: folder || null,
		targetAlsPath,
	};
}

function listOf(value: unknown): unknown[] {
	return Array.isArray(value) ? value : [];
}
