import { type ShowTrack, stemGroups } from "../../live-set/showTracks.ts";

/** A group of the set and the audio tracks in it that play stems. */
export interface LaneGroup {
	name: string;
	lanes: readonly string[];
	/** What a full mix holds too. */
	hasInstruments: boolean;
}

export const CLICK_GROUP = stemGroups.click.name;
export const TIMECODE_GROUP = stemGroups.timecode.name;

const drums = laneGroup(stemGroups.drums, true);
const instrumental = laneGroup(stemGroups.instrumental, true);
const backgroundVocals = laneGroup(stemGroups.backgroundVocals);
const bass = laneGroup(stemGroups.bass, true);
const leadVocal = laneGroup(stemGroups.leadVocal);
const click = laneGroup(stemGroups.click);
const cue = laneGroup(stemGroups.cue);
const timecode = laneGroup(stemGroups.timecode);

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

/** Whether a group is for the audience; the others lead band and lights. */
export function playsMusic(groupTarget: string): boolean {
	return ![click, cue, timecode].some(({ name }) => name === groupTarget);
}

/** Whether a lane's clips follow the set's tempo: no desk reads timecode that was stretched. */
export function isWarped(groupTarget: string, warpEnabled: boolean): boolean {
	return warpEnabled && groupTarget !== TIMECODE_GROUP;
}

function laneGroup({ name, members }: ShowTrack, hasInstruments = false): LaneGroup {
	const lanes = members.filter(({ kind }) => kind === "audio").map((lane) => lane.name);
	return { name, lanes, hasInstruments };
}
