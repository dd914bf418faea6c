import { ROLE_LANES } from "../analysis/stems/roleLanes.ts";
import { resolveAudioTrackByGroupAndName } from "../compiler/clips/targetTracks.ts";
import { findTagBlocks } from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { findTrackByName, parseTrackId, readTrackGroupId, type TrackEntry } from "../live-set/tracks.ts";
import { CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK } from "../writers/cues/cueClickPlanner.ts";
import { DEVICE_GROUP } from "../writers/midiDevices/tracks.ts";
import { findTrackByPath } from "../writers/trackPaths.ts";
import { CONTROL_TRACKS } from "./controlClips.ts";
import { TIMECODE_TRACK } from "./timecodeTrack.ts";

/**
 * The cuts after which nothing of a show that the set held before plays on, also on tracks that the new one
 * does not use. Clips and automation on the user's own tracks stay.
 */
export function clearFormerShow(tracks: readonly TrackEntry[]): TextEdit[] {
	const groups = Array.from(new Set(ROLE_LANES.values()));
	const lanes = groups.flatMap(({ name, lanes }) =>
		lanes.map((lane) => resolveAudioTrackByGroupAndName(tracks, name, lane).track),
	);
	const controls = [...Object.values(CONTROL_TRACKS), CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK].map((path) =>
		findTrackByPath(tracks, path, "MidiTrack"),
	);
	const timecode = findTrackByName(tracks, TIMECODE_TRACK, "AudioTrack");
	const used = new Set([...lanes, ...controls, timecode, ...findDeviceTracks(tracks)]);
	return Array.from(used).flatMap((track) => (track ? clearTrack(track) : []));
}

function findDeviceTracks(tracks: readonly TrackEntry[]): TrackEntry[] {
	const group = findTrackByName(tracks, DEVICE_GROUP, "GroupTrack");
	const groupId = group && parseTrackId(group.xml, group.type);
	return group ? tracks.filter(({ xml }) => readTrackGroupId(xml) === groupId) : [];
}

function clearTrack({ xml, start }: TrackEntry): TextEdit[] {
	const contents = ["AudioClip", "MidiClip", "AutomationEnvelope"];
	return cutsOf(
		contents.flatMap((element) => Array.from(findTagBlocks(xml, element))),
		start,
	);
}
