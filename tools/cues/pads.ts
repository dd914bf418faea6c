/** One pad of a drum rack: the sound it plays (a file name without its ending) and the MIDI note that plays it. */
export interface CuePad {
	sound: string;
	note: number;
}

/** What the file names of the guide rack's cues begin with. */
export const guidePrefix = "English Female - ";

/** The drum racks in assets/devices, by file name. */
export const cueRacks: Record<string, { title: string; pads: CuePad[] }> = {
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
		pads: [
			...padsFrom(36, ["Intro", "Verse", "Pre Chorus", "Chorus", "Post Chorus", "Bridge", "Solo"]),
			...padsFrom(43, ["Breakdown", "Interlude", "Instrumental", "Acapella", "Turnaround"]),
			...padsFrom(48, ["Outro", "Ending"]),
			...padsFrom(56, ["1", "2", "3", "4", "5", "6", "7"]),
			...padsFrom(64, ["Ad Lib", "All In", "Bass", "Big Ending", "Break", "Build", "Drums In"]),
			...padsFrom(71, ["Drums", "Hits", "Hold", "Key Change Down", "Key Change Up", "Keys"]),
			...padsFrom(77, ["Last Time", "Slowly Build", "Softly", "Swell"]),
		].map((pad) => ({ ...pad, sound: guidePrefix + pad.sound })),
	},
};

function padsFrom(firstNote: number, sounds: string[]): CuePad[] {
	return sounds.map((sound, index) => ({ sound, note: firstNote + index }));
}
