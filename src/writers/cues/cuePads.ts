/** One pad of a drum rack: the sound it plays (a file name without its ending) and the MIDI note that plays it. */
export interface CuePad {
	sound: string;
	note: number;
}

/** What the file names of the spoken cues begin with. */
export const GUIDE_PREFIX = "English Female - ";

/** The spoken cues in the order in which they are offered: sections, what to play, counts. */
const SPOKEN_CUES: readonly (readonly [label: string, note: number])[] = [
	["Intro", 36],
	["Verse", 37],
	["Pre Chorus", 38],
	["Chorus", 39],
	["Post Chorus", 40],
	["Bridge", 41],
	["Solo", 42],
	["Breakdown", 43],
	["Interlude", 44],
	["Instrumental", 45],
	["Acapella", 46],
	["Turnaround", 47],
	["Outro", 48],
	["Ending", 49],
	["Build", 69],
	["Slowly Build", 78],
	["Drums In", 70],
	["Drums", 71],
	["All In", 65],
	["Bass", 66],
	["Keys", 76],
	["Hits", 72],
	["Break", 68],
	["Hold", 73],
	["Swell", 80],
	["Softly", 79],
	["Ad Lib", 64],
	["Big Ending", 67],
	["Last Time", 77],
	["Key Change Up", 75],
	["Key Change Down", 74],
	["1", 56],
	["2", 57],
	["3", 58],
	["4", 59],
	["5", 60],
	["6", 61],
	["7", 62],
];

export const CUE_SOUNDS = SPOKEN_CUES.map(([label]) => ({ id: cueIdOf(label), label }));

/** "English Female - Key Change Up" is the cue "key_change_up". */
export function cueIdOf(sound: string): string {
	const label = sound.startsWith(GUIDE_PREFIX) ? sound.slice(GUIDE_PREFIX.length) : sound;
	return label.trim().toLowerCase().replace(/\s+/g, "_");
}

/** The drum racks in assets/devices, by file name, with their pads from the lowest note up. */
export const CUE_RACKS: Record<string, { title: string; pads: CuePad[] }> = {
	clickRack: {
		title: "Click",
		pads: padsFrom(36, ["Brix Click up", "Brix Click down", "click 8th"]),
	},
	loopguideRack: {
		title: "Count-in",
		pads: padsFrom(56, ["REPEAT", "TWO", "THREE", "FOUR"]),
	},
	guideRack: {
		title: "Cues",
		pads: SPOKEN_CUES.map(([label, note]) => ({ sound: GUIDE_PREFIX + label, note })).sort(
			(a, b) => a.note - b.note,
		),
	},
};

function padsFrom(firstNote: number, sounds: string[]): CuePad[] {
	return sounds.map((sound, index) => ({ sound, note: firstNote + index }));
}
