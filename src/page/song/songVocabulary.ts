import { MIDI_FEATURE_RELEASED } from "../../core/releasedFeatures.ts";

const ALL_TABS = [
	{ id: "bpm", icon: "bolt" },
	{ id: "key", icon: "sharp" },
	{ id: "stems", icon: "stems" },
	{ id: "sections", icon: "sections" },
	{ id: "click", icon: "click" },
	{ id: "autotune", icon: "spark" },
	{ id: "ableton", icon: "split" },
	{ id: "midi", icon: "note" },
	{ id: "volume", icon: "faders" },
	{ id: "placement", icon: "place" },
] as const;

export type SongTab = (typeof ALL_TABS)[number]["id"];

/** The tabs of a song, in their order. */
export const TABS = ALL_TABS.filter(({ id }) => id !== "midi" || MIDI_FEATURE_RELEASED);

/** As the piano has them, from C to B. */
export const NOTES: readonly string[] = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"];
export const MODES = ["Major", "Minor"] as const;

/** The roles that a stem can be given by hand. */
const STEM_SLOTS: readonly string[] = [
	..."Drums,Bass,Main Vocals,Backing Vocals,Guide Vocals,Instrumental".split(","),
	..."Keys,Guitars,FX,Full Mix,Backing Track,Misc".split(","),
];

/** Roles of the import that mean the same as one of these. */
const OTHER_ROLES = new Map([
	["MidHighs", "Instrumental"],
	["Master", "Full Mix"],
]);

export function roleName(role: string): string {
	return OTHER_ROLES.get(role) ?? role;
}

/** What a stem of this role can be: its own role stands for the slot of the same name. */
export function roleOptions(role: string): string[] {
	const name = roleName(role);
	const slots = STEM_SLOTS.includes(name) ? STEM_SLOTS : [name, ...STEM_SLOTS];
	return slots.map((slot) => (slot === name ? role : slot));
}
