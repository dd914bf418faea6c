import { plainName, type TrackEntry } from "../live-set/tracks.ts";
import { findShowGroup, membersOf } from "./showGroups.ts";

/** The audio track on which a stem plays, or why there is none. */
export type AudioTrackResolution =
	| { track: TrackEntry; parentGroupName: string; reason: null }
	| { track: null; parentGroupName: string | null; reason: "group_missing" | "track_missing" };

/** What users call the tracks of these groups in sets of their own. */
const OTHER_NAMES: ReadonlyMap<string, RegExp> = new Map([
	["11 CLICK", /click/i],
	["12 CUE", /^Guide \+(?:LOOP)?GUIDE$/i],
	["8 LTC TIMECODE", /ltc|timecode/i],
]);

/** Looks among the audio tracks that lie directly in the group. */
export function resolveAudioTrackByGroupAndName(
	tracks: readonly TrackEntry[],
	groupName: string,
	trackName: string,
): AudioTrackResolution {
	const group = findShowGroup(tracks, groupName.trim());
	if (!group) return { track: null, parentGroupName: null, reason: "group_missing" };

	const parentGroupName = plainName(group);
	const members = membersOf(group, tracks).filter(({ type }) => type === "AudioTrack");
	const wanted = trackName.trim();
	const track =
		members.find((member) => plainName(member) === wanted) ??
		members.find((member) => plainName(member).toLowerCase() === wanted.toLowerCase()) ??
		members.find((member) => OTHER_NAMES.get(parentGroupName)?.test(plainName(member)));
	return track
		? { track, parentGroupName, reason: null }
		: { track: null, parentGroupName, reason: "track_missing" };
}
