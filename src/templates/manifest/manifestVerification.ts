/*
 * Turns a template manifest into one report that says whether the template may be copied into a
 * project. The manifest is checked by itself and against the profile, the routing and the expected
 * versions; the issues found are merged into a single deduplicated list, and status, counts,
 * target lists and permissions are all derived from that list. The template path picks the
 * structure mode, and on the bundled default template missing required items are lowered to
 * warnings before anything is counted. Without a manifest the comparisons are skipped, and a
 * report built on one warning is returned.
 */
import { countIssues, type Issue } from "../../core/issues.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { type FindingStatus, findingStatus } from "../findings.ts";
import { GIG_LOOM_TEMPLATE_PROFILE, type TemplateProfile } from "../gigLoomAbletonTemplateProfile.ts";
import { DEFAULT_TEMPLATE_PATH, isBundledDefaultTemplatePathString } from "../templatePathHints.ts";
import {
	compareManifestToRoutingConfig,
	compareManifestToTemplateProfile,
	type ResolutionRow,
} from "./manifestComparison.ts";
import {
	buildTemplateCompatibilityReport,
	DEFAULT_GIG_LOOM_VERSION,
	TEMPLATE_MANIFEST_SCHEMA_VERSION,
	type TemplateCompatibilityReport,
} from "./manifestCompatibility.ts";
import {
	dedupeIssues,
	detailForIssue,
	type IssueDetail,
	type IssueLists,
	isMismatch,
	isMissingOptional,
	isMissingRequired,
	issueListsFromIssues,
	manifestIssue,
	warning,
} from "./manifestIssues.ts";
import { validateTemplateManifest } from "./templateManifest.ts";

/** On a simple base template, the build itself makes the targets that are missing. */
export type TemplateStructureMode = "simple_base_template" | "prebuilt_template";

/**
 * A report on the bundled template with a manifest lists all of these, whatever the manifest
 * itself holds.
 */
export const SIMPLE_BASE_WRITER_TARGETS = [
	"FULL MIX",
	"BACKING TRACK",
	"INSTRUMENTAL",
	"CLICK",
	"CUE",
	"LTC",
	"GUIDE",
	"STEM GROUPS",
	"TECHNICAL TRACKS",
	"MARKER TRACK",
	"LISTEN BUS",
];

/**
 * Rows come from two sources: names the comparisons resolved, and, on the bundled template, the
 * fixed writer targets, which have no resolved name and the match type "none".
 */
export interface TargetAvailabilityRow {
	expected: string;
	resolvedTargetName: string | null;
	matchType: "exact" | "alias" | "none";
	targetAvailability: "exists_in_template" | "alias_resolved" | "writer_created" | "optional_missing";
}

/** Whether a template may be copied into the project, and everything that speaks against it. */
export interface TemplateVerifyReport extends IssueLists {
	id: string;
	projectId: string | null;
	templatePath: string | null;
	templateSource: "bundled_default" | "project_specific";
	templateStructureMode: TemplateStructureMode;
	manifestPath: string | null;
	generatedAt: string;
	/**
	 * "manifest_missing" is set only when no manifest was passed; otherwise the status follows
	 * from the issues.
	 */
	status: FindingStatus | "manifest_missing";
	issues: Issue[];
	checkedItems: string[];
	/**
	 * Holds missing required items of whatever severity, whereas `missingBlockerTargets` and
	 * `summary.missingRequiredCount` cover only those that are still blockers.
	 */
	missingRequiredDetails: IssueDetail[];
	requiredResolutionDetails: ResolutionRow[];
	targetResolutionDetails: TargetAvailabilityRow[];
	requiredExistingTargets: string[];
	writerCreatedTargets: string[];
	optionalMissingTargets: string[];
	missingBlockerTargets: string[];
	missingOptionalDetails: IssueDetail[];
	mismatchDetails: IssueDetail[];
	blockerReasons: string[];
	suggestions: string[];
	/**
	 * True when there are no blockers, with the override left out of account.
	 * `canUseForTemplateCopyWithoutOverride` has the same value; `effectiveCanUseForTemplateCopy`
	 * and `canUseForTemplateCopy` are also true when the override is used.
	 */
	baseCanUseForTemplateCopy: boolean;
	effectiveCanUseForTemplateCopy: boolean;
	canUseForTemplateCopyWithoutOverride: boolean;
	/**
	 * Constantly true: an override lifts every blocker, so this says what an override would allow,
	 * not that one was given.
	 */
	canUseForTemplateCopyWithOverride: boolean;
	canUseForTemplateCopy: boolean;
	overrideUsed: boolean;
	/**
	 * Blockers or a used override give "high", else warnings give "medium", else "low". A report
	 * without a manifest is graded apart: "medium" with the override, "low" without.
	 */
	riskLevel: "high" | "medium" | "low";
	compatibility: TemplateCompatibilityReport;
	summary: {
		blockers: number;
		warnings: number;
		infos: number;
		missingRequiredCount: number;
		missingOptionalCount: number;
		mismatchCount: number;
	};
}

export interface VerifyOptions {
	projectId?: string | null;
	templatePath?: string | null;
	manifestPath?: string | null;
	/**
	 * Unvalidated input; any falsy value counts as no manifest.
	 */
	manifest?: unknown;
	templateProfile?: TemplateProfile;
	templateRoutingConfig?: TemplateRoutingConfig | null;
	/** The user accepted the blockers. */
	overrideUsed?: boolean;
	appVersion?: string;
	expectedAbletonVersion?: string;
}

/**
 * The path alone decides; nothing in the manifest can change the mode.
 */
export function getTemplateStructureMode(templatePath: string | null): TemplateStructureMode {
	return isBundledDefaultTemplatePathString(templatePath) ? "simple_base_template" : "prebuilt_template";
}

/** Judges a template's manifest against the template profile, the project's routing and the versions in use. */
export function verifyTemplateManifest(options: VerifyOptions = {}): TemplateVerifyReport {
	// These defaults replace undefined only, so a null routing config stays null until it is
	// handled below.
	const {
		manifest,
		templatePath = null,
		templateProfile = GIG_LOOM_TEMPLATE_PROFILE,
		templateRoutingConfig = null,
		overrideUsed = false,
		appVersion = DEFAULT_GIG_LOOM_VERSION,
		expectedAbletonVersion = "12",
	} = options;
	// An empty object is truthy and passes this line, so it goes through the full checks and earns
	// blockers for its missing fields instead of the single "manifest_missing" warning.
	if (!manifest) return reportWithoutManifest(options, templateProfile, appVersion);

	const profileComparison = compareManifestToTemplateProfile(manifest, templateProfile);
	// The comparison gets an empty object in place of null, while the compatibility report below
	// is handed the null itself.
	const routingComparison = compareManifestToRoutingConfig(manifest, templateRoutingConfig ?? {});
	const compatibility = buildTemplateCompatibilityReport(manifest, {
		appVersion,
		templateProfile,
		templateRoutingConfig,
		expectedAbletonVersion,
	});
	// The four checks look at the same manifest and may report the same fault, which is why the
	// merged list is deduplicated before it is counted.
	const issues = [
		...validateTemplateManifest(manifest).issues,
		...profileComparison.issues,
		...routingComparison.issues,
		...compatibility.issues,
	];
	// The override adds a warning and removes nothing: the blockers stay in the list, so the
	// report still shows what was overridden and `baseCanUseForTemplateCopy` stays false.
	if (overrideUsed) {
		const message = "Template Manifest Blocker werden per Override ignoriert.";
		issues.push(manifestIssue(warning("manifest_override_used", message)));
	}
	// The lowering has to come before `createReport`, which counts severities as it finds them.
	// Later, a missing required item would already have blocked the copy of the bundled template.
	const isSimpleBase = getTemplateStructureMode(templatePath) === "simple_base_template";
	return createReport(options, {
		issues: dedupeIssues(isSimpleBase ? issues.map(leaveToWriter) : issues),
		resolutionDetails: [...profileComparison.resolutionDetails, ...routingComparison.resolutionDetails],
		compatibility,
	});
}

/**
 * Returns a changed copy, so the issue lists held by the comparison results keep their original
 * severity. Issues other than missing required items pass through untouched, and blockers among
 * them still block.
 */
function leaveToWriter(issue: Issue): Issue {
	if (!isMissingRequired(issue)) return issue;
	// The spread comes first so that the new severity, message and suggestion win, while the
	// remaining fields, such as `entityName`, are kept for the target lists.
	return {
		...issue,
		severity: "warning",
		message: `${issue.message} (simple_base_template: wird beim Build als writer_created geplant)`,
		suggestion: "Kein Blocker im Simple-Base-Modus. Writer-created Targets im BuildPlan prüfen.",
	};
}

/** A template without a manifest may be used: nothing is known against it. */
function reportWithoutManifest(
	options: VerifyOptions,
	templateProfile: TemplateProfile,
	appVersion: string,
): TemplateVerifyReport {
	// A warning and not a blocker, so the copy stays allowed even without an override.
	const message = "Kein Template Manifest gefunden. Template-Struktur kann nicht bestätigt werden.";
	const report = createReport(options, {
		issues: [manifestIssue(warning("manifest_missing", message))],
		resolutionDetails: [],
		compatibility: {
			status: "unknown",
			manifestSchemaVersion: null,
			expectedSchemaVersion: TEMPLATE_MANIFEST_SCHEMA_VERSION,
			gigLoomVersion: appVersion,
			compatibleGigLoomVersions: null,
			templateProfileId: templateProfile.id,
			templateProfileVersion: templateProfile.version,
			compatibleTemplateProfileIds: [],
			compatibleTemplateProfileVersions: null,
			templateVersion: null,
			expectedTemplateVersion: null,
			abletonTargetVersion: null,
			expectedAbletonVersion: null,
			issues: [],
		},
	});
	// The spread must come first, because the fields after it replace what `createReport` filled
	// in. On the bundled template that clears the writer targets, and the risk, which the warning
	// alone would have made "medium", becomes "low".
	return {
		...report,
		status: "manifest_missing",
		checkedItems: [],
		targetResolutionDetails: [],
		writerCreatedTargets: [],
		suggestions: ["GIG_LOOM_Template_Manifest.json hinzufügen oder generieren."],
		riskLevel: report.overrideUsed ? "medium" : "low",
	};
}

/**
 * Both paths end here. The issues must already be lowered and deduplicated, since they are counted
 * and listed as given.
 */
function createReport(
	{ projectId = null, templatePath = null, manifestPath = null, overrideUsed = false }: VerifyOptions,
	{
		issues,
		resolutionDetails,
		compatibility,
	}: { issues: Issue[]; resolutionDetails: ResolutionRow[]; compatibility: TemplateCompatibilityReport },
): TemplateVerifyReport {
	// One clock reading serves both the id and `generatedAt`, so the two agree.
	const now = new Date();
	const templateStructureMode = getTemplateStructureMode(templatePath);
	const isSimpleBase = templateStructureMode === "simple_base_template";
	const counts = countIssues(issues);
	// With 0 blockers and 2 warnings the copy is allowed at "medium" risk. With 1 blocker and the
	// override, the base flag is false, the effective flag true and the risk "high".
	const canUse = counts.blockers === 0;
	const canUseWithOverride = canUse || overrideUsed;
	const missingRequired = issues.filter(isMissingRequired);
	// Items lowered to warnings for the bundled template drop out here, so they do not count as
	// missing required targets in the summary.
	const missingBlockers = missingRequired.filter(({ severity }) => severity === "blocker");
	const missingOptional = issues.filter(isMissingOptional);
	const mismatches = issues.filter(isMismatch);
	const details = (found: Issue[]) => found.map((issue) => detailForIssue(issue, "manifest/profile/routing"));
	// Spread into the report before `missingRequiredItems` is set, so the narrower list of blocker
	// messages replaces the one that comes with these lists.
	const lists = issueListsFromIssues(issues);
	return {
		id: `template_verify_${now.getTime()}`,
		projectId,
		templatePath: isSimpleBase ? DEFAULT_TEMPLATE_PATH : templatePath,
		templateSource: isSimpleBase ? "bundled_default" : "project_specific",
		templateStructureMode,
		manifestPath,
		generatedAt: now.toISOString(),
		status: findingStatus(issues),
		issues,
		checkedItems: [
			"manifest_basic_validation",
			"required_technical_tracks",
			"required_groups_and_lanes",
			"bus_tracks",
			"output_routing",
			"automation_targets",
		],
		...lists,
		missingRequiredItems: missingBlockers.map(({ message }) => message),
		missingRequiredDetails: details(missingRequired),
		requiredResolutionDetails: resolutionDetails,
		targetResolutionDetails: [
			...resolutionDetails.map(availabilityRow),
			...(isSimpleBase ? SIMPLE_BASE_WRITER_TARGETS.map(writerTargetRow) : []),
		],
		requiredExistingTargets: isSimpleBase
			? []
			: resolutionDetails.filter(({ matchType }) => matchType === "exact").map(({ expected }) => expected),
		writerCreatedTargets: isSimpleBase ? [...SIMPLE_BASE_WRITER_TARGETS] : [],
		optionalMissingTargets: entityNames(missingOptional),
		missingBlockerTargets: entityNames(missingBlockers),
		missingOptionalDetails: details(missingOptional),
		mismatchDetails: details(mismatches),
		blockerReasons: lists.blockers,
		suggestions: [
			canUse
				? "Template Manifest aktuell. Optional fehlende Elemente bei Bedarf ergänzen."
				: "Required Template-Elemente im Manifest/Template ergänzen oder Routing anpassen.",
		],
		baseCanUseForTemplateCopy: canUse,
		effectiveCanUseForTemplateCopy: canUseWithOverride,
		canUseForTemplateCopyWithoutOverride: canUse,
		canUseForTemplateCopyWithOverride: true,
		canUseForTemplateCopy: canUseWithOverride,
		overrideUsed,
		riskLevel: !canUse || overrideUsed ? "high" : counts.warnings > 0 ? "medium" : "low",
		compatibility,
		summary: {
			blockers: counts.blockers,
			warnings: counts.warnings,
			infos: counts.info,
			missingRequiredCount: missingBlockers.length,
			missingOptionalCount: missingOptional.length,
			mismatchCount: mismatches.length,
		},
	};
}

/**
 * Issues without an entity name are skipped; order and repeated names are kept.
 */
function entityNames(issues: Issue[]): string[] {
	return issues.flatMap(({ entityName }) => entityName ?? []);
}

/**
 * An exact match becomes "exists_in_template", an alias match "alias_resolved".
 */
function availabilityRow({ expected, resolvedTargetName, matchType }: ResolutionRow): TargetAvailabilityRow {
	const targetAvailability = matchType === "exact" ? "exists_in_template" : "alias_resolved";
	return { expected, resolvedTargetName, matchType, targetAvailability };
}

/**
 * "CLICK" gives "writer_created"; "LISTEN BUS" is the one name reported as "optional_missing".
 */
function writerTargetRow(expected: string): TargetAvailabilityRow {
	const targetAvailability = expected === "LISTEN BUS" ? "optional_missing" : "writer_created";
	return { expected, resolvedTargetName: null, matchType: "none", targetAvailability };
}
