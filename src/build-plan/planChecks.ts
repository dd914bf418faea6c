import type { Issue } from "../core/issues.ts";
import type { ProjectModel, StemValidationFindings } from "../core/project/projectModel.ts";
import type { ValidationSettings } from "../core/project/validationSettings.ts";
import type { TemplateVerifyReport } from "../templates/manifest/manifestVerification.ts";
import type { TemplateRoutingValidation } from "../templates/templateValidator.ts";
import { createBlocker, createWarning, findIssues } from "./planIssues.ts";

export interface TemplateVerifySummary {
	status: TemplateVerifyReport["status"];
	manifestFound: boolean;
	missingRequiredCount: number;
	missingOptionalCount: number;
	mismatchCount: number;
	canUseForTemplateCopy: boolean;
	overrideUsed: boolean;
	compatibilityStatus: string;
	schemaVersion: string | null;
	templateVersion: string | null;
	gigLoomVersion: string;
	compatibilityIssuesCount: number;
}

export interface StemValidationSummary {
	/** "pending" until the stems have been validated. */
	status: string;
	warnings: number;
	blockers: number;
	hardBlockersCount: number;
	reviewRequiredCount: number;
	infosCount: number;
	songsChecked: number;
	stemsChecked: number;
	buildBlockedByValidationBlockers: boolean;
	buildBlockedByReviewRequired: boolean;
	blockersIgnoredBySettings: boolean;
}

export function checkProject(
	{ name, projectPath, setlist }: ProjectModel,
	requireTargetFolder: boolean,
): Issue[] {
	return findIssues([
		[!name.trim(), createBlocker, "build_no_project", "Projektname fehlt."],
		[setlist.songs.length === 0, createBlocker, "build_no_songs", "Keine Songs im Projekt."],
		[
			requireTargetFolder && !projectPath,
			createBlocker,
			"missing_target_folder",
			"Zielordner fehlt.",
			"Zielordner wählen.",
		],
	]);
}

/** Hard blockers always stop the export, the others where the settings say so. */
export function checkStemValidation(
	report: StemValidationFindings | null,
	{ buildBlockedByValidationBlockers, buildBlockedByReviewRequired }: ValidationSettings,
): Issue[] {
	if (!report) return [];
	const { hardBlockersCount, reviewRequiredCount, blockers, warnings } = report;
	const hasHardBlockers = hardBlockersCount > 0;
	const hasBlockers = !hasHardBlockers && blockers.length > 0;
	return findIssues([
		[
			hasHardBlockers,
			createBlocker,
			"build_stem_validation_blockers",
			`Stem Validation enthält ${hardBlockersCount} Hard Blocker.`,
		],
		[
			hasBlockers && buildBlockedByValidationBlockers,
			createBlocker,
			"build_stem_validation_blockers",
			`Stem Validation enthält ${blockers.length} Blocker.`,
		],
		[
			hasBlockers && !buildBlockedByValidationBlockers,
			createWarning,
			"build_stem_validation_blockers",
			`Stem Validation enthält ${blockers.length} Blocker, aber Build-Blockierung ist in den Projektsettings deaktiviert.`,
		],
		[
			reviewRequiredCount > 0 && buildBlockedByReviewRequired,
			createBlocker,
			"build_invalid_mapping",
			`Stem Validation enthält ${reviewRequiredCount} Review-Required Einträge.`,
		],
		[
			warnings.length > 0,
			createWarning,
			"stem_validation_warnings",
			`Stem Validation enthält ${warnings.length} Warnungen.`,
		],
	]);
}

export function checkTemplate(
	{ templateRoutingConfig }: ProjectModel,
	{ status, blockers, issues, overrideUsed, mismatches }: TemplateVerifyReport,
	routing: TemplateRoutingValidation,
): Issue[] {
	const isBlocked = blockers.length > 0 && !overrideUsed;
	return [
		...findIssues([
			[
				templateRoutingConfig === null,
				createWarning,
				"build_missing_template_config",
				"Template/Routing Config fehlte, Default-Profil wurde verwendet.",
			],
			[
				status === "manifest_missing",
				createWarning,
				"build_template_manifest_missing",
				"Kein Template Manifest gefunden. Template Copy nur mit Unsicherheitswarnung.",
			],
			[
				blockers.length > 0 && overrideUsed,
				createWarning,
				"build_template_manifest_blockers",
				`Template Manifest Blocker ignoriert (${blockers.length}).`,
			],
			[
				isBlocked,
				createBlocker,
				"build_template_manifest_blockers",
				`Template Manifest Blocker vorhanden (${blockers.length}).`,
			],
		]),
		...issues.filter(({ severity }) => severity === "warning" || (severity === "blocker" && isBlocked)),
		...mismatches.map((message) => createWarning("template_manifest_mismatch", message)),
		...routing.warnings.map((message) => createWarning("template_routing_warning", message)),
		...routing.blockers.map((message) =>
			createBlocker("template_routing_blocker", message, "Template & Routing anpassen."),
		),
	];
}

export function summarizeVerification(report: TemplateVerifyReport): TemplateVerifySummary {
	const { status, compatibility } = report;
	return {
		status,
		manifestFound: status !== "manifest_missing",
		missingRequiredCount: report.missingRequiredItems.length,
		missingOptionalCount: report.missingOptionalItems.length,
		mismatchCount: report.mismatches.length,
		canUseForTemplateCopy: report.canUseForTemplateCopy,
		overrideUsed: report.overrideUsed,
		compatibilityStatus: compatibility.status,
		schemaVersion: compatibility.manifestSchemaVersion,
		templateVersion: compatibility.templateVersion,
		gigLoomVersion: compatibility.gigLoomVersion,
		compatibilityIssuesCount: compatibility.issues.length,
	};
}

export function summarizeStemValidation(
	report: StemValidationFindings | null,
	{ buildBlockedByValidationBlockers, buildBlockedByReviewRequired }: ValidationSettings,
): StemValidationSummary {
	const blockers = report?.blockers.length ?? 0;
	const hardBlockersCount = report?.hardBlockersCount ?? 0;
	return {
		status: report?.status ?? "pending",
		warnings: report?.warnings.length ?? 0,
		blockers,
		hardBlockersCount,
		reviewRequiredCount: report?.reviewRequiredCount ?? 0,
		infosCount: report?.infosCount ?? 0,
		songsChecked: report?.summary.songsChecked ?? 0,
		stemsChecked: report?.summary.stemsChecked ?? 0,
		buildBlockedByValidationBlockers,
		buildBlockedByReviewRequired,
		blockersIgnoredBySettings: blockers > 0 && hardBlockersCount === 0 && !buildBlockedByValidationBlockers,
	};
}
