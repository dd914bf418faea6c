import { wouldLoseOption } from "../../core/sections/sectionedSong.ts";
import { COUNTS, heardTempoInShow, isSameBeat } from "./heardTempo.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { longestStemSeconds, type SetlistSong } from "./setlistSong.ts";
import { analysisIsOutdated } from "./songsToAnalyse.ts";

/** What the user sets for the stems that a song has then. */
export type SetForStems = (typeof SET_FOR_STEMS)[number];
export const SET_FOR_STEMS = ["tempo", "sections"] as const;

/** What tells a song's stems from those of another bounce. A new mix has it in common with the last one. */
export interface StemsThen {
	/** 0 where nobody knew. */
	seconds: number;
	heardBpm?: number;
}

/** To be called when it is set, or found to fit. */
export function noteThatItFits(song: SetlistSong, what: SetForStems): void {
	const stems = describeStems(song);
	// Stems that were not heard yet may have another tempo. The user finds it by ear, but of the sections, most still
	// lie on the bars of the last one.
	if (what === "tempo" && analysisIsOutdated(song)) stems.heardBpm = undefined;
	song.madeFor = { ...song.madeFor, [what]: stems };
}

function describeStems(song: SetlistSong): StemsThen {
	return { seconds: longestStemSeconds(song), heardBpm: song.heard?.bpm };
}

/** Whether the user set it for other stems. While the song waits for its analysis, that may find that it fits. */
export function mayNoLongerFit(song: SetlistSong, what: SetForStems): boolean {
	const then = song.madeFor?.[what];
	if (!then || !isSetByHand(song, what) || analysisIsOutdated(song)) return false;
	const now = describeStems(song);
	const beatSeconds = 60 / sectionGrid(song).bpm;
	const isOtherLength = then.seconds > 0 && Math.abs(now.seconds - then.seconds) >= beatSeconds;
	if (hearsUsersTempo(song)) return what === "sections" && isOtherLength;
	if (!then.heardBpm || !now.heardBpm) return isOtherLength;
	return !isSameBeat(now.heardBpm, then.heardBpm) || (what === "sections" && isOtherLength);
}

function hearsUsersTempo(song: SetlistSong): boolean {
	const heardBpm = heardTempoInShow(song);
	return song.bpmSource === "user" && heardBpm !== null && isSameBeat(heardBpm, song.bpm ?? 0);
}

/** Cues, loops and the like are set for sections, whoever found these. */
function isSetByHand(song: SetlistSong, what: SetForStems): boolean {
	if (what === "tempo") return song.bpmSource === "user";
	return song.sectionsUserEdited === true || wouldLoseOption(song, []);
}

/**
 * How many times as long the bars are as when the sections were made; 1 where the song has no longer as many. A tempo
 * is never heard twice quite the same, so the length has to agree with it.
 */
export function stretchOfBars(song: SetlistSong): number {
	const then = song.madeFor?.sections;
	const now = describeStems(song);
	if (!then?.heardBpm || !now.heardBpm) return 1;
	const beatsAgo = then.heardBpm / now.heardBpm;
	const missedBy = (stretch: number) => Math.abs(then.seconds * stretch - now.seconds);
	const stretches = [1, ...COUNTS.map((count) => beatsAgo * count)];
	const [best = 1] = stretches.sort((a, b) => missedBy(a) - missedBy(b));
	const { bpm, meterBeats } = sectionGrid(song);
	const barSeconds = (meterBeats * 60) / bpm;
	return missedBy(best) < barSeconds / 2 ? best : 1;
}

/** To be called when the user sets a song's gap, or finds that it is right. */
export function noteGapSet(song: SetlistSong, songs: readonly SetlistSong[]): void {
	song.gapSetAfter = songBefore(song, songs)?.id;
}

/** The song that this one joins or overlaps, though its gap was set for another. */
export function findStrangeTransition(
	song: SetlistSong,
	songs: readonly SetlistSong[],
	songGapBars: number,
): SetlistSong | null {
	const previous = songBefore(song, songs);
	const isSpecial = leavesNoGap(song) && song.placementGapBars !== songGapBars;
	return previous && isSpecial && song.gapSetAfter !== previous.id ? previous : null;
}

/** Older files do not tell after which song. */
export function completeGapsSet(songs: readonly SetlistSong[]): void {
	for (const song of songs) {
		if (leavesNoGap(song) && song.gapSetAfter === undefined) noteGapSet(song, songs);
	}
}

function leavesNoGap({ placementGapBars }: SetlistSong): boolean {
	return (placementGapBars ?? 1) <= 0;
}

function songBefore(song: SetlistSong, songs: readonly SetlistSong[]): SetlistSong | null {
	return songs[songs.indexOf(song) - 1] ?? null;
}
