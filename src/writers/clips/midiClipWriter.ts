import type { IdSource } from "../../live-set/ids.ts";
import type { TextEdit } from "../../live-set/textEdits.ts";
import type { TrackEntry } from "../../live-set/tracks.ts";
import { findTrackByPath } from "../trackPaths.ts";
import { buildMidiClipXml, type PlannedMidiClip } from "./midiClipXml.ts";
import { replaceClips } from "./trackClips.ts";

/**
 * The edits after which a MIDI track holds these clips in place of all others, so that writing again repeats
 * nothing. Without edits, the set has no such track.
 */
export function midiClipEdits(
	tracks: readonly TrackEntry[],
	trackPath: string,
	clips: readonly PlannedMidiClip[],
	allocId: IdSource,
): TextEdit[] {
	// An audio track can have the same name.
	const track = findTrackByPath(tracks, trackPath, "MidiTrack");
	const texts = track ? clips.map((clip) => buildMidiClipXml(clip, allocId)) : [];
	return track ? replaceClips(track, texts) : [];
}
