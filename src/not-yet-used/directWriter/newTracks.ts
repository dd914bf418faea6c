import { fitTrack } from "../../live-set/fitTrack.ts";
import type { IdSource } from "../../live-set/ids.ts";
import { describeOutput, outputEdits } from "../../live-set/outputRouting.ts";
import { escapeXmlAttr } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { parseTrackId, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import { setValues } from "../../writers/donorValues.ts";

/** A track that is not in the set yet. */
export interface NewTrack extends TrackEntry {
	id: number;
	members: NewTrack[];
}

export const TRACK_TYPES = new Map<string, TrackType>([
	["create_group_track", "GroupTrack"],
	["create_midi_track", "MidiTrack"],
	["create_audio_track", "AudioTrack"],
]);

const TOP_LEVEL = -1;

/** An empty track in the form of another one, which may be from elsewhere. */
export function makeTrack(
	template: TrackEntry,
	name: string,
	parent: NewTrack | undefined,
	tracks: readonly TrackEntry[],
	allocId: IdSource,
): NewTrack {
	const values = { EffectiveName: name, UserName: name, TrackGroupId: parent?.id ?? TOP_LEVEL };
	const fitted = fitTrack(setValues(template.xml, values), tracks, allocId);
	// The template's own output may be a track that this set does not have.
	const output = describeOutput(parent ? "Group" : "Main");
	const edits = output ? outputEdits({ xml: fitted, start: 0 }, "AudioOutputRouting", output) : [];
	const xml = applyEdits(fitted, edits);
	const { type } = template;
	return {
		type,
		xml,
		name: escapeXmlAttr(name),
		id: parseTrackId(xml, type) ?? TOP_LEVEL,
		members: [],
		start: 0,
		end: xml.length,
		selfClosing: false,
	};
}

/** As the set lists them: each group's members follow it. */
export function inSetOrder(tracks: readonly NewTrack[]): NewTrack[] {
	return tracks.flatMap((track) => [track, ...inSetOrder(track.members)]);
}
