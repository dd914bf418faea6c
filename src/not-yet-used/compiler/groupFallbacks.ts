import { plainName, type TrackEntry, type TrackType } from "../../live-set/tracks.ts";
import { findShowGroup, membersOf } from "../../writers/showGroups.ts";
import { resolveAudioTrackByGroupAndName } from "../../writers/targetTracks.ts";

/** For sets that lack a lane: its group's first audio track, so that the stem need not stay out. */
export function findAudioTrackByGroupFallback(
	tracks: readonly TrackEntry[],
	groupName: string,
	trackName: string,
): TrackEntry | undefined {
	const { track } = resolveAudioTrackByGroupAndName(tracks, groupName, trackName);
	return track ?? playingMembers(tracks, groupName, ["AudioTrack"])[0];
}

/** The same for audio and MIDI alike. */
export function findAnyTrackByGroupFallback(
	tracks: readonly TrackEntry[],
	groupName: string,
	trackName: string,
): TrackEntry | undefined {
	const members = playingMembers(tracks, groupName, ["AudioTrack", "MidiTrack"]);
	return members.find((member) => plainName(member) === trackName.trim()) ?? members[0];
}

function playingMembers(tracks: readonly TrackEntry[], groupName: string, types: readonly TrackType[]) {
	const group = findShowGroup(tracks, groupName.trim());
	return group ? membersOf(group, tracks).filter(({ type }) => types.includes(type)) : [];
}
