import { classifyRole, ROLE_LANES } from "../../analysis/stems/stemRoles.ts";
import type { SongModel } from "../../core/project/songModel.ts";
import { findTrackByName, type TrackEntry } from "../../live-set/tracks.ts";
import { startsWithAudio } from "../../planning/songHandover.ts";
import { readAudioClips } from "../clips/trackClips.ts";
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
	const lanes = (ROLE_LANES.get(role)?.lanes ?? []).flatMap((name) => findTrackByName(tracks, name) ?? []);
	const clips = lanes.flatMap(readAudioClips);
	const sounds = (place: SongPlace) => {
		const song = songsById.get(place.songId);
		return (
			clips.some((clip) => startsWithAudio(clip, place)) &&
			song?.stemAssignments.some((stem) => !stem.muted && classifyRole(stem, song, false).role === role)
		);
	};
	return new Set(songs.filter(sounds).map(({ songId }) => songId));
}
