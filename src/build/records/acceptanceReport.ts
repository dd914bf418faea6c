import { existsSync } from "node:fs";
import { makeId, nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import { fillRecord, type RecordInput } from "../../core/records.ts";
import { readProjectRecord } from "../../services/projectFiles.ts";
import { textOf, writeBoth } from "./projectRecords.ts";

/** How far an exported show has come, and what is still to be done by hand before it goes on stage. */
export interface AcceptanceReport {
	id: string;
	projectId: string | null;
	buildId: string | null;
	generatedAt: string;
	status: "blocker" | "warning" | "manual_required" | "ok";
	buildMode: string;
	alsStatus: string;
	templateHealthStatus: string;
	m4lPackageStatus: string;
	localVerifyStatus: string;
	/** "connected_real" once Live has answered. */
	remoteStatus: string;
	alsWriteStatus: string;
	alsWriteExperimental: boolean;
	m4lVerifyPending: boolean;
	bundledTemplateUsed: boolean;
	defaultTemplateStatus: string;
	issueSummary: { blockers: number; warnings: number; infos: number; total: number };
	manualRequiredSteps: string[];
	blockers: ReportedIssue[];
	warnings: ReportedIssue[];
	infos: ReportedIssue[];
	nextSteps: string[];
}

/** A finding of the report's own, or a whole record of the project's issue report. */
type ReportedIssue = AcceptanceFinding | Record<string, unknown>;

export interface AcceptanceFinding {
	code: string;
	severity: Severity;
	message: string;
}

type Severity = "blocker" | "warning" | "info";

export interface AcceptanceOptions {
	projectId?: string | null;
	buildId?: string | null;
	remoteStatus?: string | null;
}

const NEXT_STEPS = [
	"Template Copy bedeutet nicht Deep ALS Write.",
	"M4L .amxd ist manual_required, solange nicht manuell gebaut/geladen.",
	"Remote Verify bleibt pending, bis echte Bridge-Daten aus Ableton kommen.",
];

/** What a build and the verify scan left in the project; null where a report is missing or damaged. */
interface BuildReports {
	manifest: Fields | null;
	templateHealth: Fields | null;
	m4lPackage: Fields | null;
	verify: Fields | null;
	issues: Fields | null;
	setWrite: Fields | null;
}

type Fields = Record<string, unknown>;

/** A report with the given members, and what holds for a show of which nothing is known. */
export function createAcceptanceReport(input: RecordInput<AcceptanceReport> = {}): AcceptanceReport {
	return fillRecord<AcceptanceReport>(
		{
			id: makeId("acceptance"),
			projectId: null,
			buildId: null,
			generatedAt: nowIso(),
			status: "manual_required",
			buildMode: "assisted_only",
			alsStatus: "none",
			templateHealthStatus: "unknown",
			m4lPackageStatus: "manual_required",
			localVerifyStatus: "pending",
			remoteStatus: "pending_remote",
			alsWriteStatus: "skipped",
			alsWriteExperimental: false,
			m4lVerifyPending: true,
			bundledTemplateUsed: false,
			defaultTemplateStatus: "unknown",
			issueSummary: { blockers: 0, warnings: 0, infos: 0, total: 0 },
			manualRequiredSteps: [],
			blockers: [],
			warnings: [],
			infos: [],
			nextSteps: [],
		},
		input,
	);
}

/** Sums up the project's reports, and files the sum beside them. */
export function generateAcceptanceReport(
	projectPath: string,
	options: AcceptanceOptions = {},
): AcceptanceReport {
	if (!projectPath) throw new Error("Es ist kein Projektordner angegeben.");
	const read = (fileName: string) => readProjectRecord(projectPath, fileName);
	const report = sumUp(
		{
			manifest: read("build-manifest.json"),
			templateHealth: read("template-health-report.json"),
			m4lPackage: read("m4l-package-report.json"),
			verify: read("verify-report.json"),
			issues: read("issue-report.json"),
			setWrite: read("als-write-report.json"),
		},
		options,
	);
	writeBoth(projectPath, "acceptance-report.json", report);
	return report;
}

function sumUp(reports: BuildReports, options: AcceptanceOptions): AcceptanceReport {
	const { manifest, issues, setWrite } = reports;
	const statuses = readStatuses(reports, options);
	const ownFindings = findProblems(reports, statuses);
	const manualRequiredSteps = ownFindings.flatMap(({ code }) => MANUAL_STEPS.get(code) ?? []);
	const findings: ReportedIssue[] = [
		...ownFindings,
		...(Array.isArray(issues?.issues) ? issues.issues.filter(isRecord) : []),
	];
	const lists = {
		manualRequiredSteps,
		blockers: findings.filter(({ severity }) => severity === "blocker"),
		warnings: findings.filter(({ severity }) => severity === "warning"),
		infos: findings.filter(({ severity }) => severity !== "blocker" && severity !== "warning"),
	};
	return createAcceptanceReport({
		projectId: options.projectId ?? textOf(manifest?.projectId),
		buildId: options.buildId ?? textOf(manifest?.buildId),
		status: overallStatus(lists),
		buildMode: textOf(manifest?.buildMode),
		...statuses,
		alsWriteStatus: textOf(manifest?.alsWriteStatus) ?? textOf(setWrite?.status),
		alsWriteExperimental: Boolean(manifest?.experimentalAlsWriteEnabled ?? setWrite?.experimental),
		bundledTemplateUsed: manifest?.templateSource === "bundled_default",
		defaultTemplateStatus: statuses.templateHealthStatus,
		issueSummary: {
			blockers: lists.blockers.length,
			warnings: lists.warnings.length,
			infos: lists.infos.length,
			total: findings.length,
		},
		...lists,
		nextSteps: NEXT_STEPS,
	});
}

function overallStatus({
	blockers,
	warnings,
	manualRequiredSteps,
}: Pick<AcceptanceReport, "blockers" | "warnings" | "manualRequiredSteps">): AcceptanceReport["status"] {
	if (blockers.length > 0) return "blocker";
	if (warnings.length > 0) return "warning";
	return manualRequiredSteps.length > 0 ? "manual_required" : "ok";
}

function readStatuses(reports: BuildReports, { remoteStatus }: AcceptanceOptions) {
	const { templateHealth, m4lPackage, verify } = reports;
	return {
		alsStatus: inferAlsStatus(reports),
		templateHealthStatus: textOf(templateHealth?.status) ?? "warning",
		m4lPackageStatus: textOf(m4lPackage?.packageStatus) ?? "missing",
		localVerifyStatus: textOf(verify?.status) ?? "missing",
		remoteStatus: remoteStatus ?? "pending_remote",
	};
}

function inferAlsStatus({ manifest, verify, templateHealth }: BuildReports): string {
	if (templateHealth?.placeholderDetected === true) return "placeholder_blocked";
	if (textOf(verify?.openedAt) && textOf(verify?.status)?.includes("pending")) return "open_requested";
	const buildMode = textOf(manifest?.buildMode) ?? "assisted_only";
	if (buildMode === "assisted_only") return "none";
	if (buildMode !== "template_copy") return "not_verified";
	return existsSync(textOf(manifest?.targetAlsPath) ?? "") ? "template_copy_ready" : "missing";
}

/** What a person must do about a finding. */
const MANUAL_STEPS = new Map([
	["acceptance_m4l_manual_required", ["package_amxd", "load_m4l_device"]],
	["acceptance_remote_pending", ["start_udp_bridge", "send_hello_from_max", "run_remote_verify_later"]],
]);

function findProblems(
	{ templateHealth, m4lPackage, verify }: BuildReports,
	statuses: ReturnType<typeof readStatuses>,
): AcceptanceFinding[] {
	const { alsStatus, templateHealthStatus, m4lPackageStatus, localVerifyStatus, remoteStatus } = statuses;
	const amxdStatus = textOf(m4lPackage?.amxdStatus) ?? "manual_required";
	const rows: readonly (readonly [applies: boolean, Severity, code: string, message: string])[] = [
		[
			["placeholder_blocked", "missing"].includes(alsStatus),
			"blocker",
			"acceptance_template_not_verified",
			`ALS Status: ${alsStatus}`,
		],
		[alsStatus === "none", "info", "acceptance_als_not_opened", "Assisted Build ohne .als ist erwartbar."],
		[!templateHealth, "warning", "acceptance_diagnostic_incomplete", "template-health-report.json fehlt."],
		[
			templateHealthStatus === "blocker",
			"blocker",
			"template_health_blocker",
			"Template Health meldet Blocker.",
		],
		[
			templateHealth !== null && templateHealthStatus === "warning",
			"warning",
			"acceptance_template_not_verified",
			"Template Health mit Warnungen.",
		],
		[!m4lPackage, "warning", "acceptance_diagnostic_incomplete", "m4l-package-report.json fehlt."],
		[m4lPackageStatus === "missing", "warning", "m4l_package_missing_file", "M4L Package fehlt."],
		[
			amxdStatus === "manual_required",
			"warning",
			"acceptance_m4l_manual_required",
			".amxd Packaging manuell erforderlich.",
		],
		[!verify, "warning", "acceptance_diagnostic_incomplete", "verify-report.json fehlt."],
		[
			localVerifyStatus.startsWith("pending"),
			"info",
			"acceptance_als_not_opened",
			"Lokaler Verify noch pending.",
		],
		[remoteStatus !== "connected_real", "info", "acceptance_remote_pending", "Remote Verify ist pending."],
	];
	return rows
		.filter(([applies]) => applies)
		.map(([, severity, code, message]) => ({ code, severity, message }));
}
