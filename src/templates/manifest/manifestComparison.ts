/*
 * Compares what a manifest says a template contains with what is expected of it, either by the
 * template profile or by a project's routing. Both entry points choose their tracks and groups and
 * then run the same comparison, with a Side object supplying the codes, the wording and the
 * stricter checks. Each expected name is resolved against the manifest, exactly or through an
 * alias, and what is wrong becomes a finding. At the end the findings become issues, from which
 * the status and the message lists are derived.
 */
import type { Issue } from "../../core/issues.ts";
import type { TemplateRoutingConfig } from "../../core/project/templateRoutingRecords.ts";
import { type FindingStatus, findingStatus } from "../findings.ts";
import {
	GIG_LOOM_TEMPLATE_PROFILE,
	type ProfileStemGroup,
	type ProfileTechnicalTrack,
} from "../gigLoomAbletonTemplateProfile.ts";
import { type ManifestTarget, manifestAliases, manifestTargets } from "./manifestFields.ts";
import {
	blocker,
	type IssueLists,
	issueListsFromIssues,
	type ManifestFinding,
	manifestIssue,
	warning,
} from "./manifestIssues.ts";
import {
	classifyTargetResolution,
	type ResolutionClass,
	type ResolvedTarget,
	resolveTarget,
} from "./templateTargets.ts";

/**
 * The status and the lists inherited from IssueLists are both computed from issues, so changing
 * issues afterwards leaves them out of step.
 */
export interface ManifestComparison extends IssueLists {
	status: FindingStatus;
	issues: Issue[];
	resolutionDetails: ResolutionRow[];
}

/** A required target that the manifest has, and under which name. */
export interface ResolutionRow {
	type: "technicalTrack" | "group";
	expected: string;
	resolvedTargetName: string;
	matchType: "exact" | "alias";
	resolutionStatus: ResolutionClass;
	severity: "info" | "warning";
	source: Side["source"];
	suggestedFix: string;
}

/**
 * Doubles as the key into the tables of available targets, missing-target texts and alias nouns,
 * so a new type needs an entry in each of them.
 */
type TargetType = "track" | "group" | "bus";

/**
 * The code applies to required targets only. Optional ones share manifest_optional_track_missing
 * whatever their type, and differ just in the noun.
 */
const missingTargets = {
	track: { code: "manifest_missing_required_track", noun: "Track", optional: "Optionaler Track" },
	group: { code: "manifest_missing_required_group", noun: "Gruppe", optional: "Optionale Gruppe" },
	bus: { code: "manifest_missing_required_bus", noun: "Bus", optional: "Optionaler Bus" },
};

/** How a finding is worded for the side that the manifest is compared with. */
interface Side {
	source: "manifest/profile" | "routing";
	required: "" | "Required ";
	aliasCode: string;
	aliasNouns: Record<TargetType, string>;
	aliasSuggestion: string;
	/**
	 * There is no text for buses because these fixes appear only in resolution rows, which buses
	 * do not get.
	 */
	aliasFixes: { track: string; group: string };
	trackOutputMismatch(name: string, expected: string, actual: string): ManifestFinding;
	/** The profile does not fix how many lanes a group has and where it goes; a project's routing does. */
	checksGroupShape: boolean;
}

const profileSide: Side = {
	source: "manifest/profile",
	required: "",
	aliasCode: "manifest_profile_mismatch",
	aliasNouns: { track: "Track", group: "Gruppe", bus: "Bus" },
	aliasSuggestion: "Manifest/Template Namen angleichen, um Alias-Match zu vermeiden.",
	aliasFixes: {
		track: "Manifest-Namen angleichen oder Alias beibehalten.",
		group: "Manifest-Gruppennamen angleichen oder Alias beibehalten.",
	},
	// Keeps both outputs as details beside the message; the routing side has them in the message
	// alone and uses a different code.
	trackOutputMismatch: (name, expected, actual) =>
		warning(
			"manifest_output_mismatch",
			`Output mismatch bei Track ${name}: expected ${expected}, actual ${actual}`,
			{ details: { expected, actual } },
		),
	checksGroupShape: false,
};

const routingFix = "Routing/Manifest Namen angleichen oder Alias dokumentieren.";
const routingSide: Side = {
	source: "routing",
	required: "Required ",
	aliasCode: "manifest_routing_mismatch",
	aliasNouns: { track: "Routing-Track", group: "Routing-Gruppe", bus: "Required Bus" },
	aliasSuggestion: "Routing-Zielnamen angleichen oder Alias bewusst dokumentieren.",
	aliasFixes: { track: routingFix, group: routingFix },
	trackOutputMismatch: (name, expected, actual) =>
		warning("manifest_routing_mismatch", `Track Output mismatch ${name}: ${expected} vs ${actual}`),
	checksGroupShape: true,
};

/** Whether a template holds what the profile names, switched on or not. */
export function compareManifestToTemplateProfile(
	manifest: unknown,
	{ technicalTracks, stemGroups } = GIG_LOOM_TEMPLATE_PROFILE,
): ManifestComparison {
	// Disabled entries go in as well, so LISTEN ONLY is looked up although it is switched off. As
	// it is not required, its absence is only a warning.
	return compareTargets(manifest, technicalTracks, stemGroups, profileSide);
}

/** Whether a template holds what the project's routing has switched on. */
export function compareManifestToRoutingConfig(
	manifest: unknown,
	{ technicalTracks = [], stemGroups = [] }: Partial<TemplateRoutingConfig> = {},
): ManifestComparison {
	// What the project has switched off is dropped here, so it can neither block nor warn. Without
	// a routing config both lists are empty and nothing is found.
	const isEnabled = ({ enabled }: { enabled: boolean }) => enabled;
	return compareTargets(
		manifest,
		technicalTracks.filter(isEnabled),
		stemGroups.filter(isEnabled),
		routingSide,
	);
}

/**
 * Tracks come first, then each group followed by its lanes, its bus and its output. The findings
 * and the resolution rows keep that order.
 */
function compareTargets(
	manifest: unknown,
	technicalTracks: ProfileTechnicalTrack[],
	stemGroups: ProfileStemGroup[],
	side: Side,
): ManifestComparison {
	const aliases = manifestAliases(manifest);
	const available = {
		track: byName(manifestTargets(manifest, "tracks")),
		group: byName(manifestTargets(manifest, "groups")),
		bus: byName(manifestTargets(manifest, "busTracks")),
	};
	const findings: ManifestFinding[] = [];
	const resolutionDetails: ResolutionRow[] = [];

	// Looks one expected name up and records the outcome as it goes: a finding when the name is
	// missing, a row when a track or group is found, and a warning when it was found only by an
	// alias. The result is undefined for a missing target, so callers must check before reading
	// from it.
	function find(type: TargetType, name: string, required: boolean): ManifestTarget | undefined {
		const resolution = resolveTarget(name, [...available[type].keys()], aliases);
		if (!resolution.resolved) {
			findings.push(missingTarget(type, name, required, side));
			return;
		}
		if (type !== "bus") resolutionDetails.push(resolutionRow(type, name, resolution, side));
		if (resolution.matchType === "alias") {
			findings.push(aliasMatch(type, name, resolution.matchedAlias, side));
		}
		// The lookup needs the resolved name, since after an alias match the expected name is not
		// a key of this map.
		return available[type].get(resolution.resolvedTargetName);
	}

	for (const { name, required, output } of technicalTracks) {
		const actual = find("track", name, required)?.output;
		// Outputs are compared as plain text, and only when both sides name one. An expected "11"
		// against "Main" is a mismatch, but a manifest that gives no output passes.
		if (output && actual && output !== actual) {
			findings.push(about("track", name, side.trackOutputMismatch(name, output, actual)));
		}
	}
	for (const group of stemGroups) {
		const target = find("group", group.name, group.required);
		// A missing group ends here, so its lanes, bus and output do not add findings that follow
		// from the first one.
		if (!target) continue;
		findings.push(...laneFaults(group, target.lanes, side));
		// The bus is as required as its group: a missing bus blocks for DRUMS but only warns for
		// LISTEN ONLY.
		if (group.busTrack) find("bus", group.busTrack, group.required);
		if (side.checksGroupShape && group.output && target.output && group.output !== target.output) {
			const message = `Group Output mismatch ${group.name}: ${group.output} vs ${target.output}`;
			findings.push(about("group", group.name, warning("manifest_output_mismatch", message)));
		}
	}

	// The status is taken from the finished issues, so it reflects the severities they carry after
	// this conversion.
	const issues = findings.map(manifestIssue);
	return { status: findingStatus(issues), issues, resolutionDetails, ...issueListsFromIssues(issues) };
}

/** Of entries with the same name, the last one counts. */
function byName(targets: ManifestTarget[]): Map<string, ManifestTarget> {
	return new Map(targets.map((target) => [target.name, target]));
}

/**
 * Only a required target gets the side's prefix: "Track fehlt: 11 CLICK" for the profile and
 * "Required Track fehlt: 11 CLICK" for the routing. Code and entity are the same, which lets
 * dedupeIssues merge the two.
 */
function missingTarget(type: TargetType, name: string, required: boolean, side: Side): ManifestFinding {
	const { code, noun, optional } = missingTargets[type];
	return about(
		type,
		name,
		required
			? blocker(code, `${side.required}${noun} fehlt: ${name}`)
			: warning("manifest_optional_track_missing", `${optional} fehlt: ${name}`),
	);
}

function aliasMatch(type: TargetType, name: string, alias: string, side: Side): ManifestFinding {
	const match = warning(side.aliasCode, `Alias-Match für ${side.aliasNouns[type]} ${name} -> ${alias}`);
	// For a bus, the issue catalog has the better advice.
	return about(type, name, type === "bus" ? match : { ...match, suggestion: side.aliasSuggestion });
}

/**
 * Called for resolved targets only, so a missing track or group leaves no row. An alias match
 * counts as a warning here, just as in the findings.
 */
function resolutionRow(
	type: "track" | "group",
	expected: string,
	resolution: ResolvedTarget,
	side: Side,
): ResolutionRow {
	const { matchType, resolvedTargetName } = resolution;
	const isExact = matchType === "exact";
	return {
		type: type === "track" ? "technicalTrack" : "group",
		expected,
		resolvedTargetName,
		matchType,
		resolutionStatus: classifyTargetResolution(resolution),
		severity: isExact ? "info" : "warning",
		source: side.source,
		suggestedFix: isExact ? "OK" : side.aliasFixes[type],
	};
}

/** Clips go to lanes by name, so a lane must be there with exactly its name. */
function laneFaults(group: ProfileStemGroup, actual: string[], side: Side): ManifestFinding[] {
	// If there are more names than lanes, the surplus names are ignored. A missing lane blocks
	// even in an optional group, once the group itself was found.
	const required = group.laneNames.slice(0, group.laneCount);
	const faults = required
		.filter((lane) => !actual.includes(lane))
		.map((lane) =>
			about(
				"lane",
				`${group.name}/${lane}`,
				blocker("manifest_missing_required_lane", `${side.required}Lane fehlt: ${group.name} / ${lane}`),
			),
		);
	// Extra lanes are only a matter of count: five expected and six present, with the five names
	// among them, gives this one warning and no missing lane. It is put in front so that the
	// group's finding precedes those of its lanes.
	if (side.checksGroupShape && actual.length !== required.length) {
		const message = `Lane count mismatch ${group.name}: expected ${required.length}, actual ${actual.length}`;
		faults.unshift(about("group", group.name, warning("manifest_lane_count_mismatch", message)));
	}
	return faults;
}

function about(
	entityType: ManifestFinding["entityType"],
	entityName: string,
	finding: ManifestFinding,
): ManifestFinding {
	// The entity is spread last, so it replaces one that the finding may already carry.
	return { ...finding, entityType, entityName };
}
