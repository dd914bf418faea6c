import { ROLE_LANES } from "../analysis/stems/roleLanes.ts";
import { resolveAudioTrackByGroupAndName } from "../compiler/clips/targetTracks.ts";
import { decodeXml, findTagBlock, findTagBlocks, readAttrInt } from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { findTrackByName, readGroupNames, type TrackEntry } from "../live-set/tracks.ts";
import { speakerTargetId, volumeTargetId } from "../writers/automationEnvelopes.ts";
import { removeClips } from "../writers/clips/trackClips.ts";
import { CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK } from "../writers/cues/cueClickPlanner.ts";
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

/** What exports copy and make: stems, timecode, and the sounds of click and cues. */
const SAMPLE_OF_SHOW =
	/<(?:Relative)?Path Value="(?:[^"]*\/)?Samples\/(?:Imported\/(?:Stems|GigLoomCues)|Generated)\//;

export interface FormerShow {
	/** The cuts after which nothing of it plays on, also on tracks that the new show does not use. */
	edits: TextEdit[];
	/** The names of further tracks that play samples of a show. They stay: it may be the user who put them there. */
	otherTracks: string[];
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
	const used = new Set([...lanes, ...controls, timecode]);
	const groupNames = readGroupNames(tracks);
	const others = tracks.filter((track) => !used.has(track) && playsShow(track));
	return {
		edits: Array.from(used).flatMap((track) => (track ? clearTrack(track) : [])),
		otherTracks: others.map((track) => decodeXml(pathOfTrack(track, groupNames))),
	};
}

/** An audio clip names its sample; a MIDI clip plays what the track's rack holds. */
function playsShow({ xml }: TrackEntry): boolean {
	const arrangement = findTagBlock(xml, "ArrangerAutomation")?.content ?? "";
	return SAMPLE_OF_SHOW.test(arrangement.includes("<MidiClip ") ? xml : arrangement);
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
