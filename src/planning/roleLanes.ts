import { copyLaneNames } from "../templates/laneNames.ts";

/** A group of the set and the audio tracks in it that play stems. */
export interface LaneGroup {
	name: string;
	lanes: readonly string[];
	isMusic: boolean;
}

export const TIMECODE_GROUP = "8 LTC TIMECODE";

const drums = musicGroup("DRUMS");
const instrumental = musicGroup("INSTRUMENTAL");
const backgroundVocals = musicGroup("BACKGROUND VOCALS");
const bass = musicGroup("BASS");
const leadVocal = musicGroup("LEAD VOCAL");
const click: LaneGroup = { name: "11 CLICK", lanes: ["Click Audio"], isMusic: false };
const cue: LaneGroup = { name: "12 CUE", lanes: ["Guide Audio"], isMusic: false };
const timecode: LaneGroup = {
	name: TIMECODE_GROUP,
	lanes: ["8 LTC TIMECODE", "LTC TIMECODE DROP IN"],
	isMusic: false,
};

export const ROLE_LANES: ReadonlyMap<string, LaneGroup> = new Map([
	["drums", drums],
	["instrumental", instrumental],
	["full_mix", instrumental],
	["master", instrumental],
	["playback", instrumental],
	["background_vocals", backgroundVocals],
	["bgv", backgroundVocals],
	["adlibs", backgroundVocals],
	["harmonies", backgroundVocals],
	["bass", bass],
	["lead_vocal", leadVocal],
	["lv", leadVocal],
	["click", click],
	["timecode", timecode],
	["ltc", timecode],
	["cue", cue],
	["guide", cue],
	["loop_guide", cue],
]);

/** Whether a lane's clips follow the set's tempo: no desk reads timecode that was stretched. */
export function isWarped(groupTarget: string, warpEnabled: boolean): boolean {
	return warpEnabled && groupTarget !== TIMECODE_GROUP;
}

function musicGroup(name: string): LaneGroup {
	return { name, lanes: copyLaneNames(name, 5), isMusic: true };
}
