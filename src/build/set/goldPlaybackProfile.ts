import { ABLESET_SECTIONS_TRACK_NAME } from "../../live-set/ableSetNotation.ts";
import { GOLD_PROFILE } from "../../live-set/setIntegrity.ts";
import { copyLaneNames } from "../../templates/laneNames.ts";

export const GOLD_PLAYBACK_PROFILE_ID = GOLD_PROFILE;

/** The layout that every show has, as the steps that make it from an empty set. */
export interface GoldPlaybackProfile {
	id: string;
	referenceStructureName: string;
	operations: TrackOperation[];
}

export interface TrackOperation {
	type: "create_group_track" | "create_midi_track" | "create_audio_track";
	name: string;
	/** The group that the track stands in. */
	parent: string | null;
}

interface Track extends Pick<TrackOperation, "type" | "name"> {
	members: Track[];
}

const LAYOUT = [
	midi(ABLESET_SECTIONS_TRACK_NAME),
	group("11 CLICK", midi("CLICK")),
	group("12 CUE", midi("Guide +GUIDE", "Guide +LOOPGUIDE")),
	group("8 LTC TIMECODE", audio("8 LTC TIMECODE", "LTC TIMECODE DROP IN")),
	group("CONTROLS", midi("AbleSet"), group("AUTO TUNE", midi("BYPASS", "KEY", "RETUNE SPEED"))),
	midi("LIFESINE", "LOOP MARKER"),
	group(
		"SOUNDCHECK",
		audio("DRUM L", "DRUM R", "HARM L", "HARM R", "BGV L", "BGV R", "BASS"),
		audio("LEAD VOC L", "LEAD VOC R", "CLICK", "CUE"),
	),
	group(
		"BACKINGTRACKS + VI",
		...["DRUMS", "INSTRUMENTAL", "BACKGROUND VOCALS", "BASS", "LEAD VOCAL"].map((name) =>
			group(name, audio(...copyLaneNames(name, 5))),
		),
		group("LISTEN ONLY", audio("MASTER", "DRUMS", "LEAD VOCALS")),
	),
	audio("1/2 BUS DRUMS", "3/4 BUS INSTRUMENTAL", "5/6 BUS BGV", "7 BUS BASS", "9/10 LEAD VOC"),
].flat();

export function getGoldPlaybackProfile(): GoldPlaybackProfile {
	return {
		id: GOLD_PLAYBACK_PROFILE_ID,
		referenceStructureName: GOLD_PLAYBACK_PROFILE_ID,
		operations: createTracks(LAYOUT, null),
	};
}

function createTracks(tracks: readonly Track[], parent: string | null): TrackOperation[] {
	return tracks.flatMap(({ type, name, members }) => [
		{ type, name, parent },
		...createTracks(members, name),
	]);
}

function group(name: string, ...members: Track[][]): Track[] {
	return [{ type: "create_group_track", name, members: members.flat() }];
}

function midi(...names: string[]): Track[] {
	return names.map((name) => ({ type: "create_midi_track", name, members: [] }));
}

function audio(...names: string[]): Track[] {
	return names.map((name) => ({ type: "create_audio_track", name, members: [] }));
}
