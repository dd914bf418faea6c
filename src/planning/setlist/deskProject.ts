import { roleInShow } from "./roleInShow.ts";
import { sectionsInShow } from "./sectionsInShow.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { isPlayableStem, stemsInMix } from "./songMix.ts";
import { isTechnicalStemForAnalysis } from "./songsToAnalyse.ts";

/**
 * The setlist as the exports for the lighting desk get it. Every song is in it, also one that the set leaves
 * out: a song's place decides on its timecode.
 */
export interface DeskProject {
	songs: DeskSong[];
}

export interface DeskSong {
	id: string;
	name: string;
	/** 0 when it is not known. The song's mix knows better. */
	durationSeconds: number;
	stems: DeskStem[];
	/** In seconds from the start of the audio. */
	sections: { name: string; startSeconds: number }[];
	/** The set plays it in place of the timecode that the song's slot would have. */
	hasOwnTimecode: boolean;
}

export interface DeskStem {
	path: string;
	/** Only a "song" stem is in the song's mix. A "silent" one is muted or faded out, or the set cannot play it. */
	category: "song" | "technical" | "silent";
}

export function buildDeskProject(songs: readonly SetlistSong[]): DeskProject {
	return { songs: songs.map(describeSong) };
}

/** What the timecodes of a desk's cues come from. */
export type DeskCues = Pick<DeskSong, "id" | "name" | "sections">;

export function describeCues(song: SetlistSong): DeskCues {
	const sections = sectionsInShow(song).map(({ name, startSeconds }) => ({ name, startSeconds }));
	return { id: song.id, name: song.name, sections };
}

function describeSong(song: SetlistSong): DeskSong {
	const { durationSeconds, stems } = song;
	const mixed = new Set(stemsInMix(song));
	return {
		...describeCues(song),
		durationSeconds,
		stems: stems.map((stem) => {
			const unmixed = isTechnicalStemForAnalysis(stem) ? "technical" : "silent";
			return { path: stem.path, category: mixed.has(stem) ? "song" : unmixed };
		}),
		hasOwnTimecode: stems.some(
			(stem) => isPlayableStem(stem) && !stem.muted && roleInShow(stem, song) === "ltc",
		),
	};
}
