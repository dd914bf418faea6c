/*
 * Assembles what a build may expect of its template into one contract. Groups and technical tracks
 * come from the manifest or, list by list, from the profile, and are then sorted or trimmed to the
 * fields the contract needs. If an introspection report is passed, required tracks it does not
 * contain become warnings. The stem and marker targets are fixed here and do not depend on the
 * input.
 */
import type { TemplateFinding } from "./findings.ts";
import { GIG_LOOM_TEMPLATE_PROFILE } from "./gigLoomAbletonTemplateProfile.ts";
import { manifestList, manifestTargets } from "./manifest/manifestFields.ts";
import type { TemplateStructureMode } from "./manifest/manifestVerification.ts";

/** What a build may expect of its template. */
export interface TemplateContract {
	id: string;
	generatedAt: string;
	templateStructureMode: TemplateStructureMode;
	manifestSource: string;
	introspectionSource: string;
	requiredGroups: string[];
	optionalGroups: string[];
	technicalTracks: { name: string; role: string; required: boolean }[];
	/**
	 * The same for every template: several stems share "INSTRUMENTAL", and no check is made here
	 * that the named tracks exist.
	 */
	stemTargetTracks: Record<string, string>;
	writerCreatedTargets: string[];
	laneTargets: Record<string, string>;
	outputTargets: Record<string, string>;
	automationTargets: unknown[];
	markerTargets: string[];
	unsupportedTargets: string[];
	/**
	 * Filled only when an introspection report was given. An empty list without one means that
	 * nothing was compared; `introspectionSource` tells the two cases apart.
	 */
	issues: TemplateFinding[];
	summary: { requiredGroups: number; optionalGroups: number; technicalTracks: number; issues: number };
}

interface ContractOptions {
	manifest?: unknown;
	templateProfile?: typeof GIG_LOOM_TEMPLATE_PROFILE;
	templateStructureMode?: TemplateStructureMode;
	writerCreatedTargets?: string[];
	/**
	 * Null skips the comparison, while a report with no tracks makes every required track a
	 * finding.
	 */
	introspectionReport?: { tracks: { name: string }[] } | null;
	manifestSource?: string;
}

/** Draws the contract from the template's manifest, and from the profile where the manifest lists nothing. */
export function createTemplateContract({
	manifest,
	templateProfile = GIG_LOOM_TEMPLATE_PROFILE,
	templateStructureMode = "prebuilt_template",
	writerCreatedTargets = [],
	introspectionReport = null,
	manifestSource = "template_manifest",
}: ContractOptions = {}): TemplateContract {
	const now = new Date();
	// The fallback works for each list apart: a manifest with groups but no tracks keeps its own
	// groups and gets the profile's technical tracks.
	const groups = firstFilled(manifestTargets(manifest, "groups"), templateProfile.stemGroups);
	// Compares strictly with true and false, so a group whose `required` is neither would appear
	// in neither list.
	const namesOf = (required: boolean) =>
		groups.filter((group) => group.required === required).map(({ name }) => name);
	const requiredGroups = namesOf(true);
	const optionalGroups = namesOf(false);
	// Copies three fields only, so further manifest or profile fields do not reach the contract.
	const technicalTracks = firstFilled(
		manifestTargets(manifest, "tracks"),
		templateProfile.technicalTracks,
	).map(({ name, role, required }) => ({ name, role, required }));
	const issues = introspectionReport ? missingTracks(technicalTracks, introspectionReport.tracks) : [];
	return {
		id: `template_contract_${now.getTime()}`,
		generatedAt: now.toISOString(),
		templateStructureMode,
		manifestSource,
		introspectionSource: introspectionReport ? "template_introspection" : "none",
		requiredGroups,
		optionalGroups,
		technicalTracks,
		stemTargetTracks: {
			"Full Mix": "INSTRUMENTAL",
			"Backing Track": "INSTRUMENTAL",
			Instrumental: "INSTRUMENTAL",
			MidHighs: "INSTRUMENTAL",
			Click: "11 CLICK",
			Cue: "12 CUE",
			LTC: "8 LTC TIMECODE",
			"Guide Vocals": "Guide +GUIDE",
		},
		writerCreatedTargets,
		laneTargets: {},
		outputTargets: {},
		automationTargets: manifestList(manifest, "automationTargets"),
		markerTargets: ["locators"],
		unsupportedTargets: [],
		issues,
		summary: {
			requiredGroups: requiredGroups.length,
			optionalGroups: optionalGroups.length,
			technicalTracks: technicalTracks.length,
			issues: issues.length,
		},
	};
}

/**
 * An empty list counts as not given; the two lists are never merged.
 */
function firstFilled<Own, Fallback>(own: Own[], fallback: Fallback[]): (Own | Fallback)[] {
	return own.length > 0 ? own : fallback;
}

function missingTracks(
	technicalTracks: TemplateContract["technicalTracks"],
	foundTracks: { name: string }[],
): TemplateFinding[] {
	// Found names are trimmed but keep their case, so " 11 CLICK " satisfies "11 CLICK" and "11
	// Click" does not. Aliases are not tried here.
	const found = new Set(foundTracks.map(({ name }) => name.trim()));
	// Optional tracks are passed over, and a missing required one is only a warning; building the
	// contract goes on.
	return technicalTracks
		.filter(({ name, required }) => required && !found.has(name))
		.map(({ name }) => ({
			code: "template_contract_missing_required_track",
			severity: "warning",
			message: `Required Track im Manifest nicht in Introspection gefunden: ${name}`,
		}));
}
