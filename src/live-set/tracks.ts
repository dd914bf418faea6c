import { decodeXml, findTagBlock, readAttrInt, readAttrValue, type TagBlock } from "./tagBlocks.ts";
import { replacementsOf, type TextEdit } from "./textEdits.ts";

const TRACK_TYPES = ["MidiTrack", "AudioTrack", "GroupTrack", "ReturnTrack"] as const;
export type TrackType = (typeof TRACK_TYPES)[number];

/** One entry of the set's track list; `start` and `end` are positions in the whole set. */
export interface TrackEntry {
	type: TrackType;
	start: number;
	end: number;
	xml: string;
	/** As the set stores it, with XML's entities. */
	name: string | undefined;
	selfClosing: boolean;
}

export function findLiveSetMainTracksBlock(xml: string): TagBlock | undefined {
	const liveSet = findTagBlock(xml, "LiveSet");
	const tracks = liveSet && findTagBlock(liveSet.content, "Tracks");
	return tracks && { ...tracks, start: liveSet.start + tracks.start, end: liveSet.start + tracks.end };
}

/**
 * The tracks of the set in their order, groups before their members. Read them once for all edits of a
 * stage: the positions hold until the edits are applied.
 */
export function collectTopLevelTracks(xml: string): TrackEntry[] {
	const list = findLiveSetMainTracksBlock(xml);
	if (!list || list.selfClosing) return [];
	const { content, start: offset } = list;
	const tracks: TrackEntry[] = [];
	const opening = new RegExp(`<(${TRACK_TYPES.join("|")})(?=[\\s/>])`, "g");
	for (let match = opening.exec(content); match; match = opening.exec(content)) {
		const name = match[1];
		const type = TRACK_TYPES.find((trackType) => trackType === name);
		const track = type && findTagBlock(content, type, match.index);
		if (!track) continue;
		const { start, end, content: xml, selfClosing } = track;
		tracks.push({
			type,
			start: offset + start,
			end: offset + end,
			xml,
			name: getTrackName(xml),
			selfClosing,
		});
		opening.lastIndex = end;
	}
	return tracks;
}

/** The name that Live shows. */
export function getTrackName(track: string): string | undefined {
	return (
		readAttrValue(track, "EffectiveName") || readAttrValue(track, "UserName") || readAttrValue(track, "Name")
	);
}

/** The name as Live shows it. */
export function plainName({ name = "" }: Pick<TrackEntry, "name">): string {
	return decodeXml(name).trim();
}

/** The first track of this name, written plainly or as the set stores it. */
export function findTrackByName(
	tracks: readonly TrackEntry[],
	name: string,
	type: TrackType | null = null,
): TrackEntry | undefined {
	const wanted = plainName({ name });
	return tracks.find((track) => (!type || track.type === type) && plainName(track) === wanted);
}

export function parseTrackId(track: string, type: TrackType = "AudioTrack"): number | undefined {
	return readAttrInt(track, type, "Id");
}

/** The names of the groups by their ids, as the set stores them. */
export function readGroupNames(tracks: readonly TrackEntry[]): Map<number | undefined, string> {
	const groups = tracks.filter(({ type }) => type === "GroupTrack");
	return new Map(groups.map(({ type, xml, name = "" }) => [parseTrackId(xml, type), name]));
}

/** The id of the group track that holds this track; -1 outside every group. */
export function readTrackGroupId(track: string): number | undefined {
	return readAttrInt(track, "TrackGroupId");
}

const ARRANGEMENT_OFF = /<Freeze Value="true"|<SavedPlayingSlot Value="(?!-1")[^"]*"/g;

/**
 * For a track, or a whole set, that gets new clips. One that was saved frozen, or while the session view had it,
 * would play nothing of its arrangement.
 */
export function playArrangement(xml: string, offset = 0): TextEdit[] {
	const switches = replacementsOf(xml, ARRANGEMENT_OFF, ([saved]) =>
		saved.startsWith("<Freeze") ? '<Freeze Value="false"' : '<SavedPlayingSlot Value="-1"',
	);
	return switches.map(({ start, end, text }) => ({ start: offset + start, end: offset + end, text }));
}
