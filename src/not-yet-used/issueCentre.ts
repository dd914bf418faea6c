import { isRecord } from "../core/isRecord.ts";
import { ISSUE_SEVERITY } from "../core/issueCatalog.ts";
import type { Issue } from "../core/issues.ts";
import { normalizeIssue } from "./looseIssues.ts";

// All findings of an application's state in one list. Waits for a screen that shows them.

const FROM_PLANS: readonly [report: string, list: string, source: string, category?: string][] = [
	["project.buildPlan", "warnings", "build_plan"],
	["project.buildPlan", "blockers", "build_plan"],
	["project.buildPlan.schemaValidation", "issues", "schema_validation"],
	["templateVerifyReport", "issues", "template_manifest"],
	["project.stemValidationReport", "issues", "stem_validation"],
	["desktop.lastGeneration", "warnings", "generator"],
	["desktop.lastGeneration", "blockers", "generator"],
	["desktop.lastGeneration.templateHealthReport", "issues", "template_health"],
	["desktop.lastGeneration.m4lPackageReport", "issues", "m4l_package"],
	["desktop.lastGeneration.alsWriteReport", "warnings", "als_write", "generator"],
	["desktop.lastGeneration.alsWriteReport", "blockers", "als_write", "generator"],
	["desktop.lastAcceptanceReport", "blockers", "acceptance_report"],
	["desktop.lastAcceptanceReport", "warnings", "acceptance_report"],
	["desktop.lastAcceptanceReport", "infos", "acceptance_report"],
	["rebuildPlan", "issues", "rebuild_plan"],
	["rebuildPlan", "warnings", "rebuild_plan"],
	["rebuildPlan", "blockers", "rebuild_plan"],
	["maintenance.patchPlan", "issues", "patch_plan"],
	["maintenance.patchPlan", "warnings", "patch_plan"],
	["maintenance.patchPlan", "blockers", "patch_plan"],
	["desktop.lastVerifyReport", "issues", "verify"],
];

/** Whatever is missing has no issues; one that several reports repeat is listed once. */
export function collectIssuesFromState(state: unknown): Issue[] {
	const reports: Record<string, unknown> = {
		...(isRecord(state) ? state : {}),
		templateVerifyReport:
			memberOf(state, "project.templateVerifyReport") ??
			memberOf(state, "project.project.templateVerifyReport"),
		rebuildPlan: memberOf(state, "maintenance.rebuildPlan") ?? memberOf(state, "project.rebuildPlan"),
	};
	const listAt = (path: string): unknown[] => {
		const list = memberOf(reports, path);
		return Array.isArray(list) ? list : [];
	};
	const issues = [
		...FROM_PLANS.flatMap(([report, list, source, category = source]) =>
			fromIssueList(listAt(`${report}.${list}`), source, category),
		),
		...fromVerifyChecks(listAt("desktop.lastVerifyReport.localChecks"), "verify"),
		...fromVerifyChecks(listAt("desktop.lastVerifyReport.remoteChecks"), "verify"),
	];
	const byKey = new Map<string, Issue>();
	for (const issue of issues) {
		const { code, category, source, entityType, entityId, entityName } = issue;
		const key = [code, category ?? source ?? "-", entityType ?? "-", entityId ?? entityName ?? "-"].join("|");
		if (!byKey.has(key)) byKey.set(key, issue);
	}
	return [...byKey.values()];
}

function memberOf(value: unknown, path: string): unknown {
	return path.split(".").reduce((found, name) => (isRecord(found) ? found[name] : undefined), value);
}

function fromIssueList(list: readonly unknown[], source: string, category: string): Issue[] {
	return list.flatMap((entry) => {
		if (entry == null) return [];
		const found = isRecord(entry) ? entry : { code: "unknown_issue", message: entry };
		const { source: own = null, category: ownCategory = null } = found;
		return normalizeIssue({ ...found, source: own ?? source, category: ownCategory ?? category }) ?? [];
	});
}

const CHECK_SEVERITIES = new Map<string, string>([
	["warning", ISSUE_SEVERITY.WARNING],
	["blocker", ISSUE_SEVERITY.BLOCKER],
	["failed", ISSUE_SEVERITY.BLOCKER],
	["error", ISSUE_SEVERITY.BLOCKER],
]);

function fromVerifyChecks(rows: readonly unknown[], source: string): Issue[] {
	return rows.filter(isRecord).flatMap(({ id, label, status, message }) => {
		const severity = CHECK_SEVERITIES.get(String(status).toLowerCase());
		if (!severity) return [];
		const issue = normalizeIssue({
			code: id ?? `${source}_check`,
			category: source,
			severity,
			title: label ?? id ?? "Verify Check",
			message: message ?? "Verify-Check meldet Problem.",
			suggestion: "Verify-Details prüfen.",
			source,
			entityType: "verify_check",
			entityName: label ?? id,
			userFixable: true,
		});
		return issue ?? [];
	});
}

export interface IssueFilters {
	severity?: string | null;
	source?: string | null;
	/** "yes", "no" or "all" */
	userFixable?: string | null;
	query?: string | null;
}

export function filterIssues(issues: readonly Issue[], filters: IssueFilters = {}): Issue[] {
	const wanted = (filter?: string | null) => filter?.toLowerCase() ?? "all";
	const [severity, source, fixable] = [filters.severity, filters.source, filters.userFixable].map(wanted);
	const query = filters.query?.trim().toLowerCase() ?? "";
	return issues.filter((issue) => {
		const words = [issue.code, issue.message, issue.entityName, issue.entityType, issue.source];
		return (
			(severity === "all" || issue.severity.toLowerCase() === severity) &&
			(source === "all" || issue.source.toLowerCase() === source) &&
			(fixable === "all" || issue.userFixable === (fixable === "yes")) &&
			words.filter(Boolean).join(" ").toLowerCase().includes(query)
		);
	});
}

export interface IssueCentreSummary {
	blockers: number;
	warnings: number;
	infos: number;
	userFixable: number;
	systemOrPending: number;
	total: number;
}

/** A severity that nobody knows counts as a warning. */
export function summarizeIssues(issues: readonly Issue[]): IssueCentreSummary {
	const severities = issues.map(({ severity }) => severity.toLowerCase());
	const blockers = severities.filter((severity) => severity === ISSUE_SEVERITY.BLOCKER).length;
	const infos = severities.filter((severity) => severity === ISSUE_SEVERITY.INFO).length;
	const userFixable = issues.filter((issue) => issue.userFixable).length;
	const total = issues.length;
	return {
		blockers,
		warnings: total - blockers - infos,
		infos,
		userFixable,
		systemOrPending: total - userFixable,
		total,
	};
}

const SEVERITY_ORDER: readonly string[] = [
	ISSUE_SEVERITY.BLOCKER,
	ISSUE_SEVERITY.WARNING,
	ISSUE_SEVERITY.INFO,
];

const PRIORITY_CODE_ORDER: readonly string[] = [
	"build_template_manifest_blockers",
	"build_stem_validation_blockers",
	"manifest_missing_required_track",
	"manifest_missing_required_group",
	"manifest_missing_required_lane",
	"stem_missing_required_slot",
	"stem_hard_duration_mismatch",
	"stem_file_unreadable",
	"build_missing_template_config",
	"build_invalid_mapping",
];

/** The most serious first, then what the user can mend. */
export function getTopCriticalIssues(issues: readonly Issue[], limit = 5): Issue[] {
	const rank = (order: readonly string[], value: string) => order.indexOf(value) + 1 || order.length + 1;
	const severityRank = ({ severity }: Issue) => rank(SEVERITY_ORDER, severity.toLowerCase());
	const codeRank = ({ code }: Issue) => rank(PRIORITY_CODE_ORDER, code);
	return issues
		.toSorted(
			(a, b) =>
				severityRank(a) - severityRank(b) ||
				Number(b.userFixable) - Number(a.userFixable) ||
				codeRank(a) - codeRank(b),
		)
		.slice(0, Math.max(0, limit));
}

/** Where in the application an issue can be dealt with. */
export interface JumpTarget {
	tab: string;
	templateTab?: string;
	action: string;
	mainScreen: string;
	sectionAnchor: string;
	label: string;
}

const inTemplate = (templateTab: string, sectionAnchor: string, label: string): JumpTarget => ({
	tab: "template",
	templateTab,
	action: "open-template-routing",
	mainScreen: "template_routing",
	sectionAnchor,
	label,
});
const inMapping = (action: string, sectionAnchor: string, label: string): JumpTarget => ({
	tab: "analysis",
	action,
	mainScreen: "mapping_review",
	sectionAnchor,
	label,
});
const inMaintenance = (sectionAnchor: string, label: string): JumpTarget => ({
	tab: "maintenance",
	action: "enter-maintenance",
	mainScreen: "maintenance",
	sectionAnchor,
	label,
});

const MISSING_REQUIRED = inTemplate(
	"template_manifest",
	"missing-required",
	"Template Manifest Missing Required",
);
const SONG_CHECKS = inMapping("run-stem-validation", "song-checks", "Stem Validation Song Checks");

const QUICK_JUMP: ReadonlyMap<string, JumpTarget> = new Map([
	["manifest_missing_required_track", MISSING_REQUIRED],
	["manifest_missing_required_group", MISSING_REQUIRED],
	["manifest_output_mismatch", inTemplate("template_manifest", "mismatches", "Template Manifest Mismatches")],
	[
		"build_template_manifest_missing",
		inTemplate("template_manifest", "manifest-status", "Template Manifest Status"),
	],
	["stem_hard_duration_mismatch", SONG_CHECKS],
	["stem_duration_mismatch", SONG_CHECKS],
	["stem_clipping_detected", inMapping("run-stem-validation", "file-checks", "Stem Validation File Checks")],
	["stem_missing_required_slot", inMapping("review-mapping", "conflicts", "Mapping Konflikte")],
	["build_missing_template_config", inTemplate("validation", "blockers", "Template & Routing Blocker")],
	[
		"build_unknown_bpm_fallback",
		{
			tab: "analysis",
			action: "analyze-map",
			mainScreen: "analysis",
			sectionAnchor: "bpm-warnings",
			label: "BPM Warnings",
		},
	],
	["build_lane_overflow", inTemplate("lanes", "lane-overflow", "Template & Routing / Lanes")],
	["patch_missing_capability", inMaintenance("missing-capabilities", "Maintenance / Patch")],
	["rebuild_required", inMaintenance("rebuild-summary", "Maintenance / Rebuild")],
	["rebuild_affected_automation", inMaintenance("affected-automation", "Maintenance / Rebuild")],
]);

export function quickJumpForIssueCode(code: string): JumpTarget | null {
	return QUICK_JUMP.get(code) ?? null;
}
