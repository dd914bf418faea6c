import { clamp } from "../../core/clamp.ts";
import { roundTo } from "../../core/numbers.ts";
import type { LaneTier } from "../stems/lanePriority.ts";
import type { StemRole } from "../stems/stemRoles.ts";
import { POP_ROCK_PROFILE, type StemMixProfile } from "./stemMixProfiles.ts";

/** What the mix must know of a stem. */
export interface MeasuredStem {
	role: StemRole;
	laneTier: LaneTier;
	/** Null without a measurement, like the peak. */
	loudnessLufs: number | null;
	peakDbfs: number | null;
}

export interface StemLevel {
	/** Fader level; 0 is unity. */
	volumeDb: number;
	/** Why the stem does not stand where its role wants it. */
	warning: "no_stem_lufs" | "peak_limited" | "clamped_boost" | "clamped_cut" | null;
}

/** The start levels of a song's stems, in their order. All of them are needed: those of one role share its room. */
export function proposeStemLevels(
	songLufs: number,
	stems: readonly MeasuredStem[],
	profile: StemMixProfile = POP_ROCK_PROFILE,
): StemLevel[] {
	return stems.map((stem) => {
		const sameRole = stems.filter(({ role }) => role === stem.role).length;
		return proposeLevel(songLufs, stem, sameRole, profile);
	});
}

function proposeLevel(
	songLufs: number,
	{ role, laneTier, loudnessLufs, peakDbfs }: MeasuredStem,
	sameRole: number,
	{ excludedRoles, roleTargetsDb, laneModifierDb, caps }: StemMixProfile,
): StemLevel {
	if (excludedRoles.includes(role)) return { volumeDb: 0, warning: null };
	if (loudnessLufs === null) return { volumeDb: 0, warning: "no_stem_lufs" };
	const groupCorrection = Math.max(caps.groupCorrectionFloorDb, roundTo(1, -10 * Math.log10(sameRole)));
	const target = songLufs + (roleTargetsDb[role] ?? 0) + laneModifierDb[laneTier] + groupCorrection;
	const wanted = target - loudnessLufs;
	const headroom = peakDbfs === null ? Number.POSITIVE_INFINITY : caps.peakCeilingDb - peakDbfs;
	const gain = Math.min(wanted, headroom);
	const volumeDb = roundTo(1, clamp(gain, caps.maxCutDb, caps.maxBoostDb));
	if (gain >= caps.maxBoostDb + 0.001) return { volumeDb, warning: "clamped_boost" };
	if (gain <= caps.maxCutDb - 0.001) return { volumeDb, warning: "clamped_cut" };
	return { volumeDb, warning: gain < wanted ? "peak_limited" : null };
}
