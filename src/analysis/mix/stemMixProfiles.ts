import type { StemRole } from "../stems/stemRoles.ts";

const NO_MUSIC = ["click", "cue", "ltc"] as const;

/** Every style has to place them. */
type MixedRole = Exclude<StemRole, (typeof NO_MUSIC)[number] | "misc">;

/** How loud the stems of a style stand in the mix. All values are in dB. */
export interface StemMixProfile {
	readonly id: string;
	readonly label: string;
	/** The loudness of a role's stems together, beside that of the whole song. */
	readonly roleTargetsDb: Readonly<Record<MixedRole, number> & Partial<Record<StemRole, number>>>;
	/** They keep unity: click, cues and timecode are no part of the mix. */
	readonly excludedRoles: readonly StemRole[];
	readonly caps: {
		readonly maxBoostDb: number;
		readonly maxCutDb: number;
		/** The highest peak that a stem may reach after its gain, in dBFS. */
		readonly peakCeilingDb: number;
	};
}

export const POP_ROCK_PROFILE: StemMixProfile = {
	id: "pop_rock",
	label: "Modern Pop / Pop-Rock",
	roleTargetsDb: {
		lead_vocal: -4,
		background_vocals: -7,
		drums: -2,
		bass: -7,
		instrumental: -6,
		master: 0,
	},
	excludedRoles: NO_MUSIC,
	caps: { maxBoostDb: 6, maxCutDb: -24, peakCeilingDb: -1 },
};

export const STEM_MIX_PROFILES: ReadonlyMap<string, StemMixProfile> = new Map([
	[POP_ROCK_PROFILE.id, POP_ROCK_PROFILE],
]);

export function getStemMixProfile(id: string | null | undefined): StemMixProfile {
	return STEM_MIX_PROFILES.get(id ?? "") ?? POP_ROCK_PROFILE;
}

export function roleIsExcluded({ excludedRoles }: StemMixProfile, role: StemRole): boolean {
	return excludedRoles.includes(role);
}
