import { clamp } from "../../core/clamp.ts";
import { groupBy } from "../../core/groupBy.ts";
import { roundTo } from "../../core/numbers.ts";
import { aggregateSongLoudness } from "../songs/audioResultAggregator.ts";
import type { StemRole } from "../stems/stemRoles.ts";
import { POP_ROCK_PROFILE, roleIsExcluded, type StemMixProfile } from "./stemMixProfiles.ts";

/** What the mix must know of a stem. */
export interface MeasuredStem {
	role: StemRole;
	/** Null without a measurement, like the peak. */
	loudnessLufs: number | null;
	peakDbfs: number | null;
	/** There is nothing that it could be balanced with. */
	isOnlyMusic?: boolean;
	/** It is silent because others play the same, and would stand where they do. */
	isSpare?: boolean;
}

export interface StemLevel {
	/** Fader level; 0 is unity. */
	volumeDb: number;
	/** Why the stem does not stand where its role wants it. */
	warning: "no_stem_lufs" | "peak_limited" | "clamped_boost" | "clamped_cut" | null;
}

/**
 * The start levels of a song's stems, in their order. Those of one role get one gain: the balance between kick
 * and hi-hat is the engineer's.
 */
export function proposeStemLevels(
	songLufs: number,
	stems: readonly MeasuredStem[],
	profile: StemMixProfile = POP_ROCK_PROFILE,
): StemLevel[] {
	const stemsOfRoles = groupBy(
		stems.filter(({ isOnlyMusic }) => !isOnlyMusic),
		({ role }) => role,
	);
	const levels = new Map(
		Array.from(stemsOfRoles, ([role, sameRole]) => [role, proposeLevel(songLufs, role, sameRole, profile)]),
	);
	return stems.map((stem) => {
		const { role, loudnessLufs, isOnlyMusic } = stem;
		if (isOnlyMusic) return proposeLevel(loudnessLufs ?? songLufs, "master", [stem], profile);
		return { ...(levels.get(role) ?? UNITY) };
	});
}

const UNITY: StemLevel = { volumeDb: 0, warning: null };

function proposeLevel(
	songLufs: number,
	role: StemRole,
	stems: readonly MeasuredStem[],
	profile: StemMixProfile,
): StemLevel {
	if (roleIsExcluded(profile, role)) return UNITY;
	const { roleTargetsDb, caps } = profile;
	const sounding = stems.filter(({ isSpare }) => !isSpare);
	const balanced = sounding.length > 0 ? sounding : stems;
	const { integratedLufs } = aggregateSongLoudness(
		balanced.map(({ loudnessLufs }) => ({ integratedLufs: loudnessLufs })),
	);
	if (integratedLufs === null) return { volumeDb: 0, warning: "no_stem_lufs" };
	const wanted = songLufs + (roleTargetsDb[role] ?? 0) - integratedLufs;
	const headroom = Math.min(...balanced.map(({ peakDbfs }) => caps.peakCeilingDb - (peakDbfs ?? -Infinity)));
	const gain = Math.min(wanted, headroom);
	const volumeDb = roundTo(1, clamp(gain, caps.maxCutDb, caps.maxBoostDb));
	if (gain >= caps.maxBoostDb + 0.001) return { volumeDb, warning: "clamped_boost" };
	if (gain <= caps.maxCutDb - 0.001) return { volumeDb, warning: "clamped_cut" };
	return { volumeDb, warning: gain < wanted ? "peak_limited" : null };
}
