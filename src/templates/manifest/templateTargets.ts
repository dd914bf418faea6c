/** Other names under which a template may hold a target. They work in one direction only. */
export type TargetAliases = Record<string, string[]>;

/**
 * Names are normalized before use, so case and separators do not matter here. The order within a
 * list gives no priority; the order of the template's own names decides.
 */
export const DEFAULT_TEMPLATE_TARGET_ALIASES: TargetAliases = {
	CLICK: ["Click", "Click Track"],
	CUE: ["Cue", "Guide", "Guide Cue"],
	GUIDE: ["Cue", "Guide Cue"],
	"LTC TIMECODE": ["LTC", "Timecode"],
	LTC: ["LTC TIMECODE", "Timecode"],
	INSTRUMENTAL: ["Instrumental", "Playback", "Backing"],
	PLAYBACK: ["Instrumental", "Backing", "INSTRUMENTAL"],
	"FULL MIX": ["Full Mix", "Mix", "Master Playback"],
	"LISTEN BUS": ["LISTEN", "LISTEN ONLY", "LISTEN BUSS", "CUE BUS", "MONITOR", "IEM", "SOLO BUS"],
	BGV: ["Backing Vocals", "Backings"],
	LEAD: ["Lead Vox", "Main Vocal"],
	"MAIN VOCALS": ["Lead Vox", "Main Vocal", "LEAD"],
	"BACKING VOCALS": ["BGV", "Backings"],
};

/**
 * `resolvedTargetName` keeps the template's own spelling, so it can be used to look the track up
 * again.
 */
export type ResolvedTarget =
	| { resolved: true; matchType: "exact"; resolvedTargetName: string; matchedAlias: null }
	| { resolved: true; matchType: "alias"; resolvedTargetName: string; matchedAlias: string };

export type TargetResolution =
	ResolvedTarget | { resolved: false; matchType: "none"; resolvedTargetName: null; matchedAlias: null };

export type ResolutionClass = "ok" | "alias_resolved" | "missing";

/** The form in which target names are compared: case, width and separators make no difference. */
export function normalizeTemplateTargetName(name: string): string {
	// NFKC runs first so that full-width letters become plain ones. "LISTEN-BUS" gives "listen
	// bus", and "_-_" shrinks to a space that is trimmed to an empty string.
	return name
		.normalize("NFKC")
		.toLowerCase()
		.replace(/[_\-\s]+/g, " ")
		.trim();
}

/** Finds a required target among a template's names; its own name goes before any alias. */
export function resolveTarget(
	requiredTarget: string,
	availableTargets: string[] = [],
	aliases = DEFAULT_TEMPLATE_TARGET_ALIASES,
): TargetResolution {
	// Names that normalize to nothing are dropped; otherwise a required "_-_" would match a blank
	// track name exactly.
	const available = availableTargets
		.map((name) => ({ name, normalized: normalizeTemplateTargetName(name) }))
		.filter(({ normalized }) => normalized !== "");
	const required = normalizeTemplateTargetName(requiredTarget);
	// With several equal names the first in the template's order is taken.
	const exact = available.find(({ normalized }) => normalized === required)?.name;
	if (exact !== undefined) {
		return { resolved: true, matchType: "exact", resolvedTargetName: exact, matchedAlias: null };
	}
	const candidates = aliasCandidatesFor(required, aliases);
	// For "CUE" among "Guide Cue" and "Guide", the result is "Guide Cue", because it stands first
	// in the template, although the alias list names "Guide" earlier.
	const alias = available.find(({ normalized }) => candidates.has(normalized))?.name;
	if (alias !== undefined) {
		return { resolved: true, matchType: "alias", resolvedTargetName: alias, matchedAlias: alias };
	}
	return { resolved: false, matchType: "none", resolvedTargetName: null, matchedAlias: null };
}

/**
 * Keyed by every match type, so a new one does not compile until it is given a class here.
 */
const resolutionClasses: Record<TargetResolution["matchType"], ResolutionClass> = {
	exact: "ok",
	alias: "alias_resolved",
	none: "missing",
};

export function classifyTargetResolution({ matchType }: TargetResolution): ResolutionClass {
	return resolutionClasses[matchType];
}

function aliasCandidatesFor(required: string, aliases: TargetAliases): Set<string> {
	// Reads own keys only, so a target called "constructor" finds no inherited entry. Keys that
	// normalize alike have their lists joined.
	const names = Object.entries(aliases).flatMap(([target, others]) =>
		normalizeTemplateTargetName(target) === required ? others : [],
	);
	return new Set(names.map(normalizeTemplateTargetName));
}
