/*
 * Checks the verification of a manifest from end to end, and the version ranges on their own. A
 * default manifest made from the default routing is the sound starting point, and each case
 * changes a few of its fields and looks for the issue that this must cause. Separate tests cover
 * the user's override, the application's own template, a missing manifest and malformed ones.
 */
import { describe, expect, test } from "vitest";
import { compareSemver } from "../semanticVersions.ts";
import { DEFAULT_TEMPLATE_PATH } from "../templatePathHints.ts";
import { createDefaultTemplateRoutingConfig } from "../templateRoutingConfig.ts";
import { verifyTemplateManifest } from "./manifestVerification.ts";
import { createDefaultTemplateManifest, type TemplateManifest } from "./templateManifest.ts";

const templateRoutingConfig = createDefaultTemplateRoutingConfig();
/**
 * Shared by all tests, so cases must build changed copies and leave this object as it is.
 */
const manifest = createDefaultTemplateManifest(templateRoutingConfig);
/**
 * Any path other than the application's own template will do, since that one is treated more
 * leniently.
 */
const otherTemplate = "/shows/tour.als";

/**
 * Changes replace whole top-level fields and may hold values of the wrong kind, hence unknown.
 * Options come last, so a test can replace the template path as well.
 */
function verify(changes: Partial<Record<keyof TemplateManifest, unknown>>, options = {}) {
	return verifyTemplateManifest({
		manifest: { ...manifest, ...changes },
		templatePath: otherTemplate,
		templateRoutingConfig,
		...options,
	});
}

const without = (name: string, targets: { name: string }[]) =>
	targets.filter((target) => target.name !== name);
/**
 * Gives a copy of the matching entry a new name and keeps its other fields, so only the name can
 * cause the finding.
 */
const renamed = (name: string, newName: string, targets: { name: string }[]) =>
	targets.map((target) => (target.name === name ? { ...target, name: newName } : target));

// The comparison with the profile also covers groups that are switched off. LISTEN ONLY names
// LISTEN BUS, which is not among the profile's bus tracks, and the group is optional, so this ends
// as a warning.
test("a manifest made for a project passes: only the bus of the optional group is missing", () => {
	const report = verify({});
	expect(report.issues.map(({ severity, message }) => [severity, message])).toEqual([
		["warning", "Optionaler Bus fehlt: LISTEN BUS"],
	]);
	expect(report).toMatchObject({ canUseForTemplateCopy: true, riskLevel: "medium" });
	expect(report.compatibility).toMatchObject({ status: "ok", issues: [] });
});

describe("a required track that the template lacks", () => {
	const changes = { tracks: without("11 CLICK", manifest.tracks) };

	// The profile and the routing both miss the track and word it differently, but code and entity
	// agree, so one issue remains. The text without "Required" shows that the profile's finding is
	// the one kept.
	test("blocks the template, once for both comparisons", () => {
		expect(verify(changes)).toMatchObject({
			status: "blocker",
			blockers: ["Track fehlt: 11 CLICK"],
			missingBlockerTargets: ["11 CLICK"],
			canUseForTemplateCopy: false,
			riskLevel: "high",
		});
	});

	// The override permits the copy but does not lower the risk, and it leaves an issue of its own
	// as a trace.
	test("is accepted at the user's risk", () => {
		const report = verify(changes, { overrideUsed: true });
		expect(report).toMatchObject({ canUseForTemplateCopy: true, riskLevel: "high" });
		expect(report.issues.map(({ code }) => code)).toContain("manifest_override_used");
	});

	// The Windows path is recognised as the default template and reported as
	// DEFAULT_TEMPLATE_PATH. The missing track is still listed in the details, but as something to
	// review and no longer as a blocker.
	test("is left to the build on the application's own template", () => {
		const report = verify(changes, {
			templatePath: "C:\\GigLoom\\assets\\templates\\default\\GIG_LOOM_Default.als",
		});
		expect(report).toMatchObject({
			status: "warning",
			templatePath: DEFAULT_TEMPLATE_PATH,
			missingBlockerTargets: [],
			missingRequiredDetails: [{ expectedName: "11 CLICK", type: "technicalTrack", currentStatus: "review" }],
		});
		// Buses do have rows in this list, and the optional one that is missing comes last.
		expect(report.targetResolutionDetails.at(-1)).toMatchObject({
			expected: "LISTEN BUS",
			targetAvailability: "optional_missing",
		});
	});
});

// Each row gives a title, the changed fields, and the code and severity expected. Several rows pin
// down strictness: lane names are case-sensitive, a list given as text counts as missing, and
// "1.0" is neither a supported schema version nor a readable template version. The Live version is
// the number 11, which must be read as text before it is compared.
test.each([
	[
		"another name for a group",
		{ groups: renamed("INSTRUMENTAL", "Playback", manifest.groups) },
		"manifest_profile_mismatch",
		"warning",
	],
	[
		"a lane in another case",
		{
			groups: manifest.groups.map((group) => ({
				...group,
				lanes: group.lanes.map((lane) => lane.toLowerCase()),
			})),
		},
		"manifest_missing_required_lane",
		"blocker",
	],
	[
		"one lane too many",
		{ groups: manifest.groups.map((group) => ({ ...group, lanes: [...group.lanes, "More"] })) },
		"manifest_lane_count_mismatch",
		"warning",
	],
	[
		"a missing bus",
		{ busTracks: without("7 BUS BASS", manifest.busTracks) },
		"manifest_missing_required_bus",
		"blocker",
	],
	[
		"another output",
		{ tracks: manifest.tracks.map((track) => ({ ...track, output: "Main" })) },
		"manifest_output_mismatch",
		"warning",
	],
	["no name", { templateName: " " }, "manifest_missing_template_name", "blocker"],
	["no tracks", { tracks: "none" }, "manifest_invalid_json", "blocker"],
	["a later format", { manifestSchemaVersion: "1.0" }, "manifest_unsupported_schema_version", "blocker"],
	[
		"a range of older applications",
		{ compatibleGigLoomVersions: "<1.0.0" },
		"manifest_gigloom_version_incompatible",
		"blocker",
	],
	[
		"an upper bound below this application",
		{ compatibleGigLoomVersions: "", maxGigLoomVersion: "0.9.9" },
		"manifest_gigloom_version_incompatible",
		"blocker",
	],
	[
		"no range and no bounds",
		{ compatibleGigLoomVersions: "", minGigLoomVersion: "" },
		"manifest_compatibility_unknown",
		"warning",
	],
	[
		"other profiles",
		{ compatibleTemplateProfileIds: ["club"] },
		"manifest_template_profile_id_mismatch",
		"blocker",
	],
	[
		"one profile as a text",
		{ compatibleTemplateProfileIds: manifest.templateId },
		"manifest_compatibility_unknown",
		"warning",
	],
	[
		"another profile version",
		{ compatibleTemplateProfileVersions: ">=2.0.0" },
		"manifest_template_profile_version_incompatible",
		"blocker",
	],
	["an older template", { templateVersion: "0.9.12" }, "manifest_template_version_older", "warning"],
	["a newer template", { templateVersion: "1.0.1" }, "manifest_template_version_newer", "warning"],
	["an unreadable version", { templateVersion: "1.0" }, "manifest_compatibility_unknown", "warning"],
	["another Live", { abletonTargetVersion: 11 }, "manifest_ableton_version_mismatch", "warning"],
	["migration notes", { migrationNotes: ["Rename the buses"] }, "manifest_migration_recommended", "warning"],
])("%s is found", (_, changes, code, severity) => {
	// Only asks that the expected issue is among those found, because a change can cause others
	// too and the warning about LISTEN BUS may be there as well.
	expect(verify(changes).issues).toContainEqual(expect.objectContaining({ code, severity }));
});

// Having no manifest costs a single warning and does not stop the copy, whereas a manifest that is
// present but broken is a blocker.
test("a template without a manifest may be used", () => {
	expect(verifyTemplateManifest({ templatePath: otherTemplate })).toMatchObject({
		status: "manifest_missing",
		canUseForTemplateCopy: true,
		riskLevel: "low",
		summary: { warnings: 1, blockers: 0 },
	});
});

// Each row wraps one argument, so the second case passes an empty array as the manifest. The third
// has lists with unusable entries, an object where a list belongs and an alias that is not a list.
test.each([["text"], [[]], [{ tracks: [null, 5, { name: 7 }], groups: {}, targetAliases: { CUE: 3 } }]])(
	"the manifest %j is judged, not fallen over",
	(broken) => {
		// None of these has a schema version, which is enough for a blocker. Reaching a status at
		// all shows that reading the odd values did not throw.
		expect(verifyTemplateManifest({ manifest: broken, templateRoutingConfig }).status).toBe("blocker");
	},
);

// Parts are compared as numbers, so 1.10.0 is above 1.9.0. A leading "v" and a space after the
// operator are accepted, and both bounds must hold when they are separated by a space. A comma
// between bounds, a caret, a two-part version and a blank range all give false.
test.each([
	["1.0.0", ">=1.0.0 <2.0.0", true],
	["v1.9.9-beta.1", ">=1.0.0 <2.0.0", true],
	["2.0.0", ">=1.0.0 <2.0.0", false],
	["1.10.0", ">1.9.0", true],
	["1.0.0", "=v1.0.0", true],
	["1.0.0", ">= 1.0.0", true],
	["1.0.0", ">=1.0.0,<2.0.0", false],
	["1.0.0", "^1.0.0", false],
	["1.0", ">=1.0.0", false],
	["1.0.0", " ", false],
])("version %s in the range %j: %s", (version, range, expected) => {
	expect(compareSemver(version, range).ok).toBe(expected);
});
