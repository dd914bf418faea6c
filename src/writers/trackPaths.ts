import { stemGroups } from "../live-set/showTracks.ts";
import { decodeXml } from "../live-set/tagBlocks.ts";
import { readGroupNames, readTrackGroupId, type TrackEntry, type TrackType } from "../live-set/tracks.ts";

const SHOW_GROUPS = new Set(Object.values(stemGroups).map(({ name }) => name));

/**
 * The track that a path names: by its own name, or by its group's and its own, joined by "/". A user can have a
 * "CLICK" beside the one that shows are written on.
 */
export function findTrackByPath(
	tracks: readonly TrackEntry[],
	path: string,
	wantedType: TrackType | null = null,
): TrackEntry | undefined {
	const wanted = plainPath(path);
	if (!wanted) return undefined;
	const groupNames = readGroupNames(tracks);
	const groupOf = ({ xml }: TrackEntry) => plainPath(groupNames.get(readTrackGroupId(xml)) ?? "");
	const named = tracks.filter((track) => {
		const { type, name = "" } = track;
		if (type === "GroupTrack" || (wantedType && type !== wantedType)) return false;
		return [name, pathOfTrack(track, groupNames)].map(plainPath).includes(wanted);
	});
	return named.find((track) => SHOW_GROUPS.has(groupOf(track))) ?? named[0];
}

/** The group's name and the track's own, as the set stores them. */
export function pathOfTrack(
	{ xml, name = "" }: TrackEntry,
	groupNames: ReturnType<typeof readGroupNames>,
): string {
	const group = groupNames.get(readTrackGroupId(xml));
	return group ? `${group}/${name}` : name;
}

/** Without XML's entities and without blanks around its parts. Names may hold a "/" themselves. */
function plainPath(path: string): string {
	const parts = decodeXml(path).split("/");
	return parts
		.map((part) => part.trim())
		.filter(Boolean)
		.join("/");
}
