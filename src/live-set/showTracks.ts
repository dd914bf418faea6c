import { ABLESET_SECTIONS_TRACK_NAME } from "./ableSetNotation.ts";

/** A track of the set that every show begins with. */
export interface ShowTrack {
	kind: "group" | "audio" | "midi";
	name: string;
	/** An output channel ("7", "1/2"), "Main", "Sends Only", "Group", or the bus track that it plays into. */
	output: string;
	/** A place in Live's palette; a member without one takes its group's. */
	color?: number;
	/** Whether the arrangement shows a group's members, or another track at its full height. */
	open: boolean;
	members: readonly ShowTrack[];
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

/** The groups that stems play in, on their audio tracks. */
export const stemGroups = {
	click: group("11 CLICK", "11", green, [midi("CLICK"), audio("Click Audio")]),
	cue: group("12 CUE", "12", pink, [midi("Guide +GUIDE"), midi("Guide +LOOPGUIDE"), audio("Guide Audio")]),
	// Straight to the output, so that a copy of these tracks outside the group still reaches it.
	timecode: group("8 LTC TIMECODE", "8", blue, [
		audio("8 LTC TIMECODE", "8"),
		audio("LTC TIMECODE DROP IN", "8"),
	]),
	drums: group("DRUMS", "1/2 BUS DRUMS", orange, lanes("Drums")),
	instrumental: group("INSTRUMENTAL", "3/4 BUS INSTRUMENTAL", cyan, lanes("Inst")),
	backgroundVocals: group("BACKGROUND VOCALS", "5/6 BUS BGV", lightBlue, lanes("BV")),
	bass: group("BASS", "7 BUS BASS", yellow, lanes("Bass")),
	leadVocal: group("LEAD VOCAL", "9/10 LEAD VOC", red, lanes("LV")),
};

/** A track for each line to the stage or the desk, on the channel that it has in the template. */
export const soundcheck = group("SOUNDCHECK", "Sends Only", silver, [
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
]);

/**
 * The tracks in the set's order, a group's members inside it. Folded groups and thin buses let the whole show
 * fit on one screen; a group shows its members' clips.
 */
export const showTracks: readonly ShowTrack[] = [
	midi(ABLESET_SECTIONS_TRACK_NAME, "Sends Only", white),
	stemGroups.click,
	stemGroups.cue,
	stemGroups.timecode,
	group("CONTROLS", "Sends Only", purple, [
		midi("AbleSet"),
		group("AUTO TUNE", "Group", purple, [midi("BYPASS"), midi("KEY"), midi("RETUNE SPEED")]),
	]),
	thin(midi("LIFESINE", "Sends Only", silver)),
	thin(midi("LOOP MARKER", "Sends Only", silver)),
	soundcheck,
	unfolded(
		group("BACKINGTRACKS + VI", "Main", white, [
			stemGroups.drums,
			stemGroups.instrumental,
			stemGroups.backgroundVocals,
			stemGroups.bass,
			stemGroups.leadVocal,
			group("LISTEN ONLY", "Sends Only", grey, [audio("MASTER"), audio("DRUMS"), audio("LEAD VOCALS")]),
		]),
	),
	thin(audio("1/2 BUS DRUMS", "1/2", orange)),
	thin(audio("3/4 BUS INSTRUMENTAL", "3/4", cyan)),
	thin(audio("5/6 BUS BGV", "5/6", lightBlue)),
	thin(audio("7 BUS BASS", "7", yellow)),
	thin(audio("9/10 LEAD VOC", "9/10", red)),
];

function group(name: string, output: string, color: number, members: readonly ShowTrack[]): ShowTrack {
	return { kind: "group", name, output, color, open: false, members };
}

function audio(name: string, output = "Group", color?: number): ShowTrack {
	return { kind: "audio", name, output, color, open: true, members: [] };
}

function midi(name: string, output = "Group", color?: number): ShowTrack {
	return { ...audio(name, output, color), kind: "midi" };
}

function lanes(prefix: string): ShowTrack[] {
	return [1, 2, 3, 4, 5].map((lane) => audio(`${prefix} ${lane}`));
}

function thin(track: ShowTrack): ShowTrack {
	return { ...track, open: false };
}

function unfolded(track: ShowTrack): ShowTrack {
	return { ...track, open: true };
}
