import { ROLE_LANES } from "../analysis/stems/roleLanes.ts";
import { resolveAudioTrackByGroupAndName } from "../compiler/clips/targetTracks.ts";
import { findTagBlocks, readAttrInt } from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { findTrackByName, type TrackEntry } from "../live-set/tracks.ts";
import { speakerTargetId, volumeTargetId } from "../writers/automationEnvelopes.ts";
import { removeClips } from "../writers/clips/trackClips.ts";
import { CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK } from "../writers/cues/cueClickPlanner.ts";
import { findTrackByPath } from "../writers/trackPaths.ts";
import { CONTROL_TRACKS } from "./controlClips.ts";
import { TIMECODE_TRACK } from "./timecodeTrack.ts";

/** The MIDI tracks that shows are made on. All others are the user's until a show writes there. */
const SHOW_TRACKS = [
	CLICK_TRACK,
	COUNTIN_TRACK,
	CUE_TRACK,
	CONTROL_TRACKS.sections,
	CONTROL_TRACKS.loopMarkers,
];

/**
 * The cuts after which nothing of a show that the set held before plays on, also on tracks that the new one
 * does not use. `writtenTracks` are the MIDI tracks that it does.
 */
export function clearFormerShow(tracks: readonly TrackEntry[], writtenTracks: Iterable<string>): TextEdit[] {
	const groups = Array.from(new Set(ROLE_LANES.values()));
	const lanes = groups.flatMap(({ name, lanes }) =>
		lanes.map((lane) => resolveAudioTrackByGroupAndName(tracks, name, lane).track),
	);
	const controls = [...SHOW_TRACKS, ...writtenTracks].map((path) =>
		findTrackByPath(tracks, path, "MidiTrack"),
	);
	const timecode = findTrackByName(tracks, TIMECODE_TRACK, "AudioTrack");
	const used = new Set([...lanes, ...controls, timecode]);
	return Array.from(used).flatMap((track) => (track ? clearTrack(track) : []));
}

/** Levels and mutes follow the songs. The automation of everything else is the user's. */
function clearTrack(track: TrackEntry): TextEdit[] {
	const { xml, start } = track;
	const parameters = [volumeTargetId(xml), speakerTargetId(xml)];
	const envelopes = Array.from(findTagBlocks(xml, "AutomationEnvelope")).filter(({ content }) => {
		const parameter = readAttrInt(content, "PointeeId");
		return parameters.some((id) => id === parameter);
	});
	return [...removeClips(track), ...cutsOf(envelopes, start)];
}
