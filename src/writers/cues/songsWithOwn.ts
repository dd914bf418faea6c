import { classifyRole, type LaneGroup, STEM_ROLES } from "../../analysis/stems/stemRoles.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { findTrackByName, type TrackEntry } from "../../live-set/tracks.ts";
import { startsWithAudio } from "../../planning/songHandover.ts";
import { type PlacedClip, readAudioClips } from "../clips/trackClips.ts";
import { resolveAudioTrackByGroupAndName } from "../targetTracks.ts";
import type { SongPlace } from "./cueNotes.ts";

interface PlacedShow {
	songs: readonly SongPlace[];
	songsById: ReadonlyMap<string, SongModel>;
	tracks: readonly TrackEntry[];
}

/** The ids of the songs that bring a click, or a guide, that is in the set and sounds. */
export function findSongsWithOwn(
	role: "click" | "cue",
	{ songs, songsById, tracks }: PlacedShow,
): Set<string> {
	const { group } = STEM_ROLES[role];
	const clips = group ? clipsOnLanes(group, tracks) : [];
	const sounds = (place: SongPlace) => {
		const song = songsById.get(place.songId);
		return (
			clips.some((clip) => startsWithAudio(clip, place)) &&
			song?.stemAssignments.some((stem) => !stem.muted && classifyRole(stem, song, false).role === role)
		);
	};
	return new Set(songs.filter(sounds).map(({ songId }) => songId));
}

function clipsOnLanes({ name, lanes }: LaneGroup, tracks: readonly TrackEntry[]): PlacedClip[] {
	return lanes.flatMap((lane) => {
		// Users can have moved it out of its group since the export.
		const track = resolveAudioTrackByGroupAndName(tracks, name, lane).track ?? findTrackByName(tracks, lane);
		return track ? readAudioClips(track) : [];
	});
}
