import { decodeXml } from "../live-set/tagBlocks.ts";
import { readGroupNames, readTrackGroupId, type TrackEntry, type TrackType } from "../live-set/tracks.ts";

/** The track that a path names: by its own name, or by its group's and its own, joined by "/". */
export function findTrackByPath(
	tracks: readonly TrackEntry[],
	path: string,
	wantedType: TrackType | null = null,
): TrackEntry | undefined {
	const wanted = plainPath(path);
	if (!wanted) return undefined;
	const groupNames = readGroupNames(tracks);
	return tracks.find(({ type, xml, name = "" }) => {
		if (type === "GroupTrack" || (wantedType && type !== wantedType)) return false;
		const groupName = groupNames.get(readTrackGroupId(xml));
		return plainPath(name) === wanted || (groupName && plainPath(`${groupName}/${name}`) === wanted);
	});
}

/** Without XML's entities and without blanks around its parts. Names may hold a "/" themselves. */
function plainPath(path: string): string {
	const parts = decodeXml(path).split("/");
	return parts
		.map((part) => part.trim())
		.filter(Boolean)
		.join("/");
}
