/*
 * Judges from the version fields of a manifest whether a template fits the application, the
 * template profile, the project's routing and the version of Live. Five independent checks each
 * return the values they compared together with their issues, and the report merges them and takes
 * its status from the gravest issue. A missing schema version blocks, while most other missing
 * details are only reported as unknown compatibility. Ranges go through compareSemver, and the
 * template version is compared directly because the report tells older from newer.
 */
import type { Issue } from "../../core/issues.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { type FindingStatus, findingStatus } from "../findings.ts";
import type { TemplateProfile } from "../gigLoomAbletonTemplateProfile.ts";
import { cmpVersion, compareSemver, parseVersion } from "../semanticVersions.ts";
import { manifestList, manifestText } from "./manifestFields.ts";
import { blocker, type ManifestFinding, manifestIssue, warning } from "./manifestIssues.ts";

/**
 * A manifest must carry exactly this text, so raising it turns manifests of the earlier format
 * into blockers.
 */
export const TEMPLATE_MANIFEST_SCHEMA_VERSION = "1.0.0";
export const DEFAULT_GIG_LOOM_VERSION = "1.0.0";

/** What a manifest says of versions, beside what is expected; null where it says nothing. */
export interface TemplateCompatibilityReport {
	/** "unknown" when there is no manifest. */
	status: FindingStatus | "unknown";
	manifestSchemaVersion: string | null;
	expectedSchemaVersion: string;
	gigLoomVersion: string;
	/**
	 * Either the manifest's own range or one put together from its lowest and highest version.
	 */
	compatibleGigLoomVersions: string | null;
	templateProfileId: string;
	templateProfileVersion: string;
	compatibleTemplateProfileIds: string[];
	compatibleTemplateProfileVersions: string | null;
	templateVersion: string | null;
	/**
	 * Taken from the project's routing if there is one, otherwise from the template profile.
	 */
	expectedTemplateVersion: string | null;
	abletonTargetVersion: string | null;
	expectedAbletonVersion: string | null;
	issues: Issue[];
}

export interface CompatibilityContext {
	appVersion: string;
	templateProfile: TemplateProfile;
	/**
	 * Null when there is no project routing; the expected template version then comes from the
	 * profile.
	 */
	templateRoutingConfig: TemplateRoutingConfig | null;
	expectedAbletonVersion: string;
}

/** Whether a template suits this application, its template profile, the project's routing and Live. */
export function buildTemplateCompatibilityReport(
	manifest: unknown,
	{ appVersion, templateProfile, templateRoutingConfig, expectedAbletonVersion }: CompatibilityContext,
): TemplateCompatibilityReport {
	const schema = checkManifestSchemaVersion(manifest);
	const application = checkGigLoomVersionCompatibility(manifest, appVersion);
	const profile = checkTemplateProfileCompatibility(manifest, templateProfile);
	const template = checkTemplateVersionCompatibility(manifest, templateRoutingConfig, templateProfile);
	const live = checkAbletonVersionCompatibility(manifest, expectedAbletonVersion);
	// Gathered before the checks are spread into the report, because each of them has an issues
	// field of its own.
	const issues = [schema, application, profile, template, live].flatMap((check) => check.issues);
	const migrationNotes = manifestList(manifest, "migrationNotes");
	// Notes alone are enough for a warning, even if all versions fit. The issue is added before
	// the status is computed, so the status takes it into account.
	if (migrationNotes.length > 0) {
		const message = "Manifest enthält Migration Notes. Prüfung/Update empfohlen.";
		issues.push(
			manifestIssue(warning("manifest_migration_recommended", message, { details: { migrationNotes } })),
		);
	}
	// The order matters: each spread check brings its own issues and overwrites those of the one
	// before, and the full list at the end replaces them all. Moved further up, it would be lost
	// to the last check's issues.
	return {
		status: findingStatus(issues),
		...schema,
		...application,
		...profile,
		...template,
		...live,
		issues,
	};
}

/**
 * Needs no expected value from the caller, as the supported schema version is fixed in this
 * module.
 */
export function checkManifestSchemaVersion(manifest: unknown) {
	const actual = manifestText(manifest, "manifestSchemaVersion");
	return {
		manifestSchemaVersion: actual || null,
		expectedSchemaVersion: TEMPLATE_MANIFEST_SCHEMA_VERSION,
		issues: issuesOf(schemaFault(actual)),
	};
}

export function checkGigLoomVersionCompatibility(
	manifest: unknown,
	gigLoomVersion = DEFAULT_GIG_LOOM_VERSION,
) {
	// A written range wins over the bounds, which are then ignored. A blank range counts as
	// absent, because the text is trimmed before the test.
	const range = manifestText(manifest, "compatibleGigLoomVersions") || rangeFromBounds(manifest);
	return {
		gigLoomVersion,
		compatibleGigLoomVersions: range || null,
		issues: issuesOf(appFault(gigLoomVersion, range)),
	};
}

export function checkTemplateProfileCompatibility(manifest: unknown, { id, version }: TemplateProfile) {
	// Entries are turned into text and blank ones dropped, so [" a ", null, ""] leaves ["a"]. A
	// single id given as plain text instead of a list reads as an empty list, and so as unknown
	// compatibility.
	const profileIds = manifestList(manifest, "compatibleTemplateProfileIds")
		.map((profileId) => String(profileId ?? "").trim())
		.filter((profileId) => profileId !== "");
	const range = manifestText(manifest, "compatibleTemplateProfileVersions");
	return {
		templateProfileId: id,
		templateProfileVersion: version,
		compatibleTemplateProfileIds: profileIds,
		compatibleTemplateProfileVersions: range || null,
		issues: issuesOf(profileIdFault(id, profileIds), profileVersionFault(version, range)),
	};
}

export function checkTemplateVersionCompatibility(
	manifest: unknown,
	templateRoutingConfig: TemplateRoutingConfig | null,
	templateProfile: TemplateProfile,
) {
	const actual = manifestText(manifest, "templateVersion");
	// Only an absent profileVersion falls back to the profile. One that is present but blank stays
	// blank, is reported as null and switches the comparison off.
	const expected = (templateRoutingConfig?.profileVersion ?? templateProfile.version).trim();
	return {
		templateVersion: actual || null,
		expectedTemplateVersion: expected || null,
		issues: issuesOf(templateVersionFault(actual, expected)),
	};
}

export function checkAbletonVersionCompatibility(manifest: unknown, expectedAbletonVersion = "12") {
	// Reading it as text lets a manifest give the version as a number: 11 becomes "11" before it
	// is compared.
	const actual = manifestText(manifest, "abletonTargetVersion");
	return {
		abletonTargetVersion: actual || null,
		expectedAbletonVersion,
		issues: issuesOf(liveVersionFault(actual, expectedAbletonVersion)),
	};
}

/** The range of a manifest that gives only a lowest and a highest version, both inclusive. */
function rangeFromBounds(manifest: unknown): string {
	const lowest = manifestText(manifest, "minGigLoomVersion");
	const highest = manifestText(manifest, "maxGigLoomVersion");
	// With a lowest version of 1.0.0 and a highest of 1.4.0 this gives ">=1.0.0 <=1.4.0". A
	// missing bound is an empty string and is left out, so with neither the range is empty and
	// counts as not given.
	return [lowest && `>=${lowest}`, highest && `<=${highest}`].filter((bound) => bound !== "").join(" ");
}

type Fault = ManifestFinding | undefined;

/**
 * Lets a check pass on the result of each fault function as it is; undefined means that nothing
 * was found.
 */
function issuesOf(...faults: Fault[]): Issue[] {
	return faults.filter((fault) => fault !== undefined).map(manifestIssue);
}

function schemaFault(actual: string): Fault {
	const expected = TEMPLATE_MANIFEST_SCHEMA_VERSION;
	if (!actual) {
		return blocker("manifest_missing_schema_version", "manifestSchemaVersion fehlt im Template Manifest.");
	}
	// This is equality, not a version comparison: "1.0" is refused although it looks like the same
	// version.
	if (actual !== expected) {
		return blocker(
			"manifest_unsupported_schema_version",
			`Unsupported manifestSchemaVersion ${actual}. Erwartet: ${expected}.`,
			{ details: { actual, expected } },
		);
	}
}

function appFault(gigLoomVersion: string, compatibleGigLoomVersions: string): Fault {
	if (!compatibleGigLoomVersions)
		return unknownCompatibility("Keine GIG LOOM Kompatibilitätsrange angegeben.");
	// A version or range that compareSemver cannot read is not ok either, so a range such as
	// "^1.0.0" blocks instead of counting as unknown.
	if (!compareSemver(gigLoomVersion, compatibleGigLoomVersions).ok) {
		return blocker(
			"manifest_gigloom_version_incompatible",
			`GIG LOOM Version ${gigLoomVersion} ist nicht kompatibel mit ${compatibleGigLoomVersions}.`,
			{ details: { gigLoomVersion, compatibleGigLoomVersions } },
		);
	}
}

function profileIdFault(templateProfileId: string, compatibleTemplateProfileIds: string[]): Fault {
	if (compatibleTemplateProfileIds.length === 0) {
		return unknownCompatibility("compatibleTemplateProfileIds fehlt im Manifest.");
	}
	// The id must match in full, including its case.
	if (!compatibleTemplateProfileIds.includes(templateProfileId)) {
		return blocker(
			"manifest_template_profile_id_mismatch",
			`Template Profile ID mismatch: ${templateProfileId} nicht in [${compatibleTemplateProfileIds.join(", ")}].`,
			{ details: { templateProfileId, compatibleTemplateProfileIds } },
		);
	}
}

function profileVersionFault(profileVersion: string, compatibleTemplateProfileVersions: string): Fault {
	if (!compatibleTemplateProfileVersions) {
		return unknownCompatibility("compatibleTemplateProfileVersions fehlt im Manifest.");
	}
	if (!compareSemver(profileVersion, compatibleTemplateProfileVersions).ok) {
		return blocker(
			"manifest_template_profile_version_incompatible",
			`Template Profile Version ${profileVersion} ist nicht kompatibel mit ${compatibleTemplateProfileVersions}.`,
			{ details: { profileVersion, compatibleTemplateProfileVersions } },
		);
	}
}

/**
 * Never blocks: a difference in either direction is a warning, and so is a version that cannot be
 * parsed.
 */
function templateVersionFault(actual: string, expected: string): Fault {
	// If one of the two is missing there is nothing to compare, and unlike in the other checks
	// that is not reported.
	if (!actual || !expected) return;
	const [actualVersion, expectedVersion] = [parseVersion(actual), parseVersion(expected)];
	if (!actualVersion || !expectedVersion) {
		return unknownCompatibility("Template-Version konnte nicht sicher verglichen werden.");
	}
	// The sign gives the direction: 0.9.12 against an expected 1.0.0 is below zero and so older,
	// while 1.0.1 is newer.
	const order = cmpVersion(actualVersion, expectedVersion);
	if (order === 0) return;
	const [code, age] =
		order < 0 ? ["manifest_template_version_older", "älter"] : ["manifest_template_version_newer", "neuer"];
	return warning(code, `Manifest templateVersion ${actual} ist ${age} als erwartet ${expected}.`);
}

function liveVersionFault(actual: string, expected: string): Fault {
	if (!actual) return unknownCompatibility("abletonTargetVersion fehlt im Manifest.");
	// Compared as text, so "12.1" does not match an expected "12" and leads to a warning.
	if (actual !== expected) {
		return warning(
			"manifest_ableton_version_mismatch",
			`Ableton Target Version mismatch: ${actual} (Manifest) vs ${expected} (App/Profile).`,
		);
	}
}

/**
 * One code for each kind of gap in the information; only the message tells which field was missing
 * or unreadable.
 */
function unknownCompatibility(message: string): ManifestFinding {
	return warning("manifest_compatibility_unknown", message);
}
