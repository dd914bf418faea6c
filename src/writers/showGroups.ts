import { stemGroups } from "../live-set/showTracks.ts";
import { parseTrackId, plainName, readTrackGroupId, type TrackEntry } from "../live-set/tracks.ts";
import { holdsOwnClips, playsShow } from "./clips/clipsOfShow.ts";

/**
 * The group of this name that shows are written into. The user can have another one, even with tracks of the same
 * names: then it matters what is on them.
 */
export function findShowGroup(tracks: readonly TrackEntry[], groupName: string): TrackEntry | undefined {
	const groups = tracks.filter((track) => track.type === "GroupTrack" && plainName(track) === groupName);
	if (groups.length < 2) return groups[0];
	const members = Object.values(stemGroups).find(({ name }) => name === groupName)?.members ?? [];
	const names = members.map(({ name }) => name);
	const likeness = (group: TrackEntry) => {
		const lanes = membersOf(group, tracks).filter((track) => names.includes(plainName(track)));
		const points = lanes.map((lane) => 1 + Number(playsShow(lane)) + Number(!holdsOwnClips(lane)));
		return points.reduce((sum, point) => sum + point, 0);
	};
	return groups.toSorted((a, b) => likeness(b) - likeness(a))[0];
}

/** The tracks that lie directly in the group. */
export function membersOf(group: TrackEntry, tracks: readonly TrackEntry[]): TrackEntry[] {
	const groupId = parseTrackId(group.xml, "GroupTrack");
	return tracks.filter(({ xml }) => readTrackGroupId(xml) === groupId);
}
