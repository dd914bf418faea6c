// The tracks of a show, in the set's order: a line is a track, and a group's members stand inside it.

export interface Track {
	kind: "group" | "audio" | "midi";
	name: string;
	/** An output channel ("7", "1/2"), "Main", "Sends Only", "Group", or the bus track that it plays into. */
	output: string;
	/** A place in Live's palette; a member without one takes its group's. */
	color?: number;
	/** Whether the arrangement shows a group's members, or another track at its full height. */
	open: boolean;
	members: Track[];
}

const white = 13;
const red = 14;
const orange = 15;
const yellow = 17;
const green = 19;
const cyan = 21;
const purple = 24;
const pink = 26;
const silver = 27;
const grey = 41;
const lightBlue = 8;
const blue = 9;

/** Folded groups and thin buses let the whole show fit on one screen; a group shows its members' clips. */
export const layout: Track[] = [
	midi("SECTIONS +CC", "Sends Only", white),
	group("11 CLICK", "11", green, [midi("CLICK"), audio("Click Audio")]),
	group("12 CUE", "12", pink, [midi("Guide +GUIDE"), midi("Guide +LOOPGUIDE"), audio("Guide Audio")]),
	// Straight to the output, so that a copy of these tracks outside the group still reaches it.
	group("8 LTC TIMECODE", "8", blue, [audio("8 LTC TIMECODE", "8"), audio("LTC TIMECODE DROP IN", "8")]),
	group("CONTROLS", "Sends Only", purple, [
		midi("AbleSet"),
		group("AUTO TUNE", "Group", purple, [midi("BYPASS"), midi("KEY"), midi("RETUNE SPEED")]),
	]),
	thin(midi("LIFESINE", "Sends Only", silver)),
	thin(midi("LOOP MARKER", "Sends Only", silver)),
	group("SOUNDCHECK", "Sends Only", silver, [
		audio("DRUM L", "1", orange),
		audio("DRUM R", "2", orange),
		audio("HARM L", "3", cyan),
		audio("HARM R", "4", cyan),
		audio("BGV L", "5", lightBlue),
		audio("BGV R", "6", lightBlue),
		audio("BASS", "7", yellow),
		audio("LEAD VOC L", "9", red),
		audio("LEAD VOC R", "10", red),
		audio("CLICK", "11", green),
		audio("CUE", "12", pink),
	]),
	unfolded(
		group("BACKINGTRACKS + VI", "Main", white, [
			group("DRUMS", "1/2 BUS DRUMS", orange, lanes("Drums")),
			group("INSTRUMENTAL", "3/4 BUS INSTRUMENTAL", cyan, lanes("Inst")),
			group("BACKGROUND VOCALS", "5/6 BUS BGV", lightBlue, lanes("BV")),
			group("BASS", "7 BUS BASS", yellow, lanes("Bass")),
			group("LEAD VOCAL", "9/10 LEAD VOC", red, lanes("LV")),
			group("LISTEN ONLY", "Sends Only", grey, [audio("MASTER"), audio("DRUMS"), audio("LEAD VOCALS")]),
		]),
	),
	thin(audio("1/2 BUS DRUMS", "1/2", orange)),
	thin(audio("3/4 BUS INSTRUMENTAL", "3/4", cyan)),
	thin(audio("5/6 BUS BGV", "5/6", lightBlue)),
	thin(audio("7 BUS BASS", "7", yellow)),
	thin(audio("9/10 LEAD VOC", "9/10", red)),
];

/** Cloned for the MIDI devices of a show: the group, and the track of one device in it. */
export const midiDeviceGroup = unfolded(group("MIDI DEVICES", "Group", purple, []));
export const midiDeviceTrack = midi("MIDI DEVICE", "Group", purple);

function group(name: string, output: string, color: number, members: Track[]): Track {
	return { kind: "group", name, output, color, open: false, members };
}

function audio(name: string, output = "Group", color?: number): Track {
	return { kind: "audio", name, output, color, open: true, members: [] };
}

function midi(name: string, output = "Group", color?: number): Track {
	return { ...audio(name, output, color), kind: "midi" };
}

function lanes(prefix: string): Track[] {
	return [1, 2, 3, 4, 5].map((lane) => audio(`${prefix} ${lane}`));
}

function thin(track: Track): Track {
	return { ...track, open: false };
}

function unfolded(track: Track): Track {
	return { ...track, open: true };
}
