import { stemGroups } from "../live-set/showTracks.ts";
import { decodeXml } from "../live-set/tagBlocks.ts";
import { readGroupNames, readTrackGroupId, type TrackEntry, type TrackType } from "../live-set/tracks.ts";
import { findShowGroup, membersOf } from "./showGroups.ts";

/** By the names of their members. */
const SHOW_GROUPS: ReadonlyMap<string, string> = new Map(
	Object.values(stemGroups).flatMap(({ name, members }) =>
		members.map((member) => [member.name, name] as const),
	),
);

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
	const named = tracks.filter((track) => {
		const { type, name = "" } = track;
		if (type === "GroupTrack" || (wantedType && type !== wantedType)) return false;
		return [name, pathOfTrack(track, groupNames)].map(plainPath).includes(wanted);
	});
	const groupName = SHOW_GROUPS.get(wanted);
	const group = groupName && findShowGroup(tracks, groupName);
	const members = group ? membersOf(group, tracks) : [];
	return named.find((track) => members.includes(track)) ?? named[0];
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
