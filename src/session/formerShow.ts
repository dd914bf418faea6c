import { ROLE_LANES } from "../analysis/stems/stemRoles.ts";
import { decodeXml, findTagBlocks, readAttrInt } from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { findTrackByName, readGroupNames, type TrackEntry } from "../live-set/tracks.ts";
import { speakerTargetId, volumeTargetId } from "../writers/automationEnvelopes.ts";
import { holdsOwnClips, playsShow } from "../writers/clips/clipsOfShow.ts";
import { removeClips } from "../writers/clips/trackClips.ts";
import { CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK } from "../writers/cues/cueClickPlanner.ts";
import { resolveAudioTrackByGroupAndName } from "../writers/targetTracks.ts";
import { findTrackByPath, pathOfTrack } from "../writers/trackPaths.ts";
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

export interface FormerShow {
	/** The cuts after which nothing of it plays on, also on tracks that the new show does not use. */
	edits: TextEdit[];
	/** The names of further tracks that play samples of a show. They stay: it may be the user who put them there. */
	otherTracks: string[];
	/** The names of the show's tracks from which clips go that no show put there. */
	ownTracks: string[];
}

/** What the set held before. `writtenTracks` are the MIDI tracks that the new show uses. */
export function clearFormerShow(tracks: readonly TrackEntry[], writtenTracks: Iterable<string>): FormerShow {
	const lanes = Array.from(new Set(ROLE_LANES.values())).flatMap(({ name, lanes }) =>
		lanes.map((lane) => resolveAudioTrackByGroupAndName(tracks, name, lane).track),
	);
	const controls = [...SHOW_TRACKS, ...writtenTracks].map((path) =>
		findTrackByPath(tracks, path, "MidiTrack"),
	);
	const timecode = findTrackByName(tracks, TIMECODE_TRACK, "AudioTrack");
	const found = new Set([...lanes, ...controls, timecode]);
	const used = tracks.filter((track) => found.has(track));
	const others = tracks.filter((track) => !found.has(track) && playsShow(track));
	const groupNames = readGroupNames(tracks);
	const pathOf = (track: TrackEntry) => decodeXml(pathOfTrack(track, groupNames));
	return {
		edits: used.flatMap(clearTrack),
		otherTracks: others.map(pathOf),
		ownTracks: used.filter(holdsOwnClips).map(pathOf),
	};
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
