import { FALLBACK_BPM } from "../../core/project/songModel.ts";
import { heardTempoInShow } from "./heardTempo.ts";
import { type HandSet, longestStemSeconds, type SetlistSong } from "./setlistSong.ts";
import { analysisIsOutdated } from "./songsToAnalyse.ts";

/** To be called when the user sets it, or finds that it is right. */
export function noteSetByHand(song: SetlistSong, what: HandSet): void {
	const stems = { seconds: longestStemSeconds(song), heardBpm: song.heard?.bpm };
	song.setByHandFor = { ...song.setByHandFor, [what]: stems };
}

/**
 * Whether the song's stems are others than those for which somebody set this by hand. Other mixes of the same length
 * are not, and an analysis that is still to come may find that the tempo is the same.
 */
export function mayNoLongerFit(song: SetlistSong, what: HandSet): boolean {
	const then = song.setByHandFor?.[what];
	if (!isSetByHand(song, what) || !then || analysisIsOutdated(song)) return false;
	const heardBpm = song.heard?.bpm;
	if (what === "tempo" && heardBpm && then.heardBpm) {
		const isOwn = isSameBeat(heardTempoInShow(song) ?? heardBpm, song.bpm ?? 0);
		return !isOwn && !isSameBeat(heardBpm, then.heardBpm);
	}
	const beatSeconds = 60 / (song.bpm || FALLBACK_BPM);
	return then.seconds > 0 && Math.abs(longestStemSeconds(song) - then.seconds) >= beatSeconds;
}

/** Older files do not tell for which stems. */
export function completeSetByHand(song: SetlistSong): SetlistSong {
	for (const what of ["tempo", "sections"] as const) {
		if (isSetByHand(song, what) && !song.setByHandFor?.[what]) noteSetByHand(song, what);
	}
	return song;
}

function isSetByHand({ bpmSource, sectionsUserEdited }: SetlistSong, what: HandSet): boolean {
	return what === "tempo" ? bpmSource === "user" : sectionsUserEdited === true;
}

/** Also at half or double. */
function isSameBeat(bpm: number, other: number): boolean {
	return [0.5, 1, 2].some((times) => Math.abs((bpm * times) / other - 1) < 0.001);
}

/** To be called when the user sets a song's gap, or finds that it is right. */
export function noteGapSet(song: SetlistSong, songs: readonly SetlistSong[]): void {
	song.gapSetAfter = songBefore(song, songs)?.id;
}

/** The song into which this one begins, though its gap was set for another. */
export function findStrangeOverlap(song: SetlistSong, songs: readonly SetlistSong[]): SetlistSong | null {
	const previous = songBefore(song, songs);
	return previous && overlaps(song) && song.gapSetAfter !== previous.id ? previous : null;
}

/** Older files do not tell after which song. */
export function completeGapsSet(songs: readonly SetlistSong[]): void {
	for (const song of songs) {
		if (overlaps(song) && song.gapSetAfter === undefined) noteGapSet(song, songs);
	}
}

function overlaps({ placementGapBars }: SetlistSong): boolean {
	return (placementGapBars ?? 0) < 0;
}

function songBefore(song: SetlistSong, songs: readonly SetlistSong[]): SetlistSong | null {
	return songs[songs.indexOf(song) - 1] ?? null;
}
