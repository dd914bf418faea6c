/*
 * Describes a template manifest, builds a default one and checks the minimum that any manifest
 * must hold. The builder takes tracks, groups and buses from the routing, and identity, versions
 * and automation targets from the profile. The check accepts unknown input and gathers every fault
 * instead of stopping at the first, then derives the status and the blocker and warning lists from
 * the same issues. The two are independent: the builder does not run the check on its result.
 */
import { nowIso } from "../../core/ids.ts";
import { isRecord } from "../../core/isRecord.ts";
import type { Issue } from "../../core/issues.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { type FindingStatus, findingStatus } from "../findings.ts";
import { GIG_LOOM_TEMPLATE_PROFILE } from "../gigLoomAbletonTemplateProfile.ts";
import { TEMPLATE_MANIFEST_SCHEMA_VERSION } from "./manifestCompatibility.ts";
import { manifestText } from "./manifestFields.ts";
import { blocker, issueListsFromIssues, manifestIssue, warning } from "./manifestIssues.ts";
import { DEFAULT_TEMPLATE_TARGET_ALIASES, type TargetAliases } from "./templateTargets.ts";

/** What a template set holds and what it suits; stored as "template-manifest.json" beside the set. */
export interface TemplateManifest {
	manifestSchemaVersion: string;
	templateId: string;
	templateName: string;
	templateVersion: string;
	/**
	 * A range of comparisons parted by spaces, all of which must hold, such as ">=1.0.0 <2.0.0".
	 */
	compatibleGigLoomVersions: string;
	compatibleTemplateProfileIds: string[];
	compatibleTemplateProfileVersions: string;
	/** The bounds count only while `compatibleGigLoomVersions` is blank. */
	minGigLoomVersion: string;
	maxGigLoomVersion: string | null;
	migrationNotes: string[];
	abletonTargetVersion: string;
	createdAt: string;
	tracks: { name: string; role: string; required: boolean; output: string }[];
	groups: {
		name: string;
		/**
		 * In a default manifest this is derived from the name: "MAIN VOCALS" becomes
		 * "main_vocals_group".
		 */
		role: string;
		required: boolean;
		/**
		 * A default manifest takes only the first `laneCount` lane names: with four names and a
		 * count of 2, the last two are left out.
		 */
		lanes: string[];
		busTrack: string;
		output: string;
	}[];
	busTracks: { name: string; role: string; output: string }[];
	/**
	 * In a default manifest `optional` mirrors the profile's `doNotWriteBlindly`.
	 */
	automationTargets: { name: string; role: string; optional: boolean }[];
	/**
	 * In a default manifest, automation counts as prepared once a single config entry is enabled,
	 * and the M4L core once a technical track's name contains "GIG LOOM CORE" in exactly that
	 * case. With no routing both are false.
	 */
	capabilities: { templateCopy: boolean; preparedAutomationTargets: boolean; preparedM4LCore: boolean };
	/**
	 * A default manifest holds the shared built-in table itself, not a copy, so changing it there
	 * would change how `resolveTarget` works everywhere.
	 */
	targetAliases: TargetAliases;
}

export interface ManifestValidation {
	status: FindingStatus;
	issues: Issue[];
	blockers: string[];
	warnings: string[];
}

/** The manifest of a template that holds exactly what the routing and the profile name. */
export function createDefaultTemplateManifest(
	{
		technicalTracks = [],
		stemGroups = [],
		busTracks = [],
		automationConfig = [],
	}: Partial<TemplateRoutingConfig> = {},
	profile = GIG_LOOM_TEMPLATE_PROFILE,
): TemplateManifest {
	// Called without routing, this gives empty tracks, groups and buses but still the profile's
	// automation targets.
	return {
		manifestSchemaVersion: TEMPLATE_MANIFEST_SCHEMA_VERSION,
		templateId: profile.id,
		templateName: profile.name,
		templateVersion: profile.version,
		compatibleGigLoomVersions: ">=1.0.0 <2.0.0",
		compatibleTemplateProfileIds: [profile.id],
		compatibleTemplateProfileVersions: `>=${profile.version} <2.0.0`,
		minGigLoomVersion: "1.0.0",
		maxGigLoomVersion: null,
		migrationNotes: [],
		abletonTargetVersion: "12",
		createdAt: nowIso(),
		tracks: technicalTracks.map(({ name, role, required, output }) => ({ name, role, required, output })),
		groups: stemGroups.map(({ name, required, laneNames, laneCount, busTrack, output }) => ({
			name,
			role: `${name.toLowerCase().replace(/\s+/g, "_")}_group`,
			required,
			lanes: laneNames.slice(0, laneCount),
			busTrack,
			output,
		})),
		busTracks: busTracks.map(({ name, role, output }) => ({ name, role, output })),
		automationTargets: profile.automationTargets.map(({ targetTrack, role, doNotWriteBlindly }) => ({
			name: targetTrack,
			role,
			optional: doNotWriteBlindly,
		})),
		capabilities: {
			templateCopy: true,
			preparedAutomationTargets: automationConfig.some(({ enabled }) => enabled),
			preparedM4LCore: technicalTracks.some(({ name }) => name.includes("GIG LOOM CORE")),
		},
		targetAliases: DEFAULT_TEMPLATE_TARGET_ALIASES,
	};
}

/** Whether a manifest names itself and has its lists. */
export function validateTemplateManifest(manifest: unknown): ManifestValidation {
	const lacksText = (field: string) => manifestText(manifest, field) === "";
	// Only the presence of an array is checked: an empty list passes, and its entries are not
	// looked at.
	const lacksList = (field: string) => !isRecord(manifest) || !Array.isArray(manifest[field]);
	// Each entry is either a fault or false, and the false ones are filtered out before they
	// become issues. A manifest of null fails every check, so "manifest_invalid_json" appears
	// three times, each with its own message. Missing buses are only a warning.
	const issues = [
		!isRecord(manifest) && blocker("manifest_invalid_json", "Manifest ist nicht lesbar."),
		lacksText("templateId") && blocker("manifest_missing_template_id"),
		lacksText("templateName") && blocker("manifest_missing_template_name"),
		lacksText("templateVersion") && blocker("manifest_missing_template_version"),
		lacksList("tracks") && blocker("manifest_invalid_json", "tracks fehlt/ungültig."),
		lacksList("groups") && blocker("manifest_invalid_json", "groups fehlt/ungültig."),
		lacksList("busTracks") && warning("manifest_missing_required_bus", "busTracks fehlt/ungültig."),
	]
		.filter((fault) => fault !== false)
		.map(manifestIssue);
	const { blockers, warnings } = issueListsFromIssues(issues);
	return { status: findingStatus(issues), issues, blockers, warnings };
}
