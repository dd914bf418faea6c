/** The tabs of a song, in their order. */
export const TABS = [
	{ id: "bpm", icon: "bolt" },
	{ id: "key", icon: "sharp" },
	{ id: "stems", icon: "stems" },
	{ id: "sections", icon: "sections" },
	{ id: "autotune", icon: "spark" },
	{ id: "placement", icon: "place" },
] as const;

export type SongTab = (typeof TABS)[number]["id"];

/** As the piano has them, from C to B. */
export const NOTES: readonly string[] = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"];
export const MODES = ["Major", "Minor"] as const;

/** The roles that a stem can be given by hand. */
export const STEM_SLOTS: readonly string[] = [
	..."Drums,Bass,Main Vocals,Backing Vocals,Guide Vocals,Instrumental".split(","),
	..."Keys,Guitars,FX,Full Mix,Backing Track,Misc".split(","),
];
