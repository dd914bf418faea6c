import { MAX_BOOST_DB } from "../../analysis/mix/loudnessNormalizer.ts";
import { groupBy } from "../../core/groupBy.ts";
import { type Message, tell } from "../../core/messages.ts";

interface FaderInSong {
	songId: string;
	volumeDb: number;
	muted: boolean;
}

const HIGHEST_FADER_DB = 6;

/**
 * How far the faders of each song move to make it as loud as the others, by its id. They move alike, up to where
 * the loudest one ends, so that the song keeps its mix. Songs that would need more stay quiet.
 */
export function limitSongGains(
	wantedGains: Readonly<Record<string, number>>,
	faders: readonly FaderInSong[],
): { songGains: Map<string, number>; quietSongs: string[] } {
	const fadersOfSongs = groupBy(
		faders.filter(({ muted }) => !muted),
		({ songId }) => songId,
	);
	const songGains = new Map<string, number>();
	const quietSongs: string[] = [];
	for (const [songId, wantedDb] of Object.entries(wantedGains)) {
		const levels = (fadersOfSongs.get(songId) ?? []).map(({ volumeDb }) => volumeDb);
		const headroomDb = Math.max(0, HIGHEST_FADER_DB - Math.max(...levels));
		const gainDb = Math.min(wantedDb, headroomDb, MAX_BOOST_DB);
		songGains.set(songId, gainDb);
		if (gainDb < wantedDb) quietSongs.push(songId);
	}
	return { songGains, quietSongs };
}

export function tellOfQuietSongs(
	quietSongs: readonly string[],
	songs: readonly { readonly songId: string; readonly title: string }[],
): Message[] {
	const titles = songs.filter(({ songId }) => quietSongs.includes(songId)).map(({ title }) => `"${title}"`);
	return titles.length > 0 ? [tell("songs_below_loudness", { songs: titles.join(", ") })] : [];
}
