import { sectionsLosingOptions } from "../../core/sections/sectionedSong.ts";
import { heardTempoInShow, isSameBeat } from "./heardTempo.ts";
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
	/** Where an analysis heard sections begin. Older files do not tell. */
	sectionStarts?: number[];
}

/** To be called when it is set, or found to fit. */
export function noteThatItFits(song: SetlistSong, what: SetForStems): void {
	const stems = describeStems(song);
	// Stems that were not heard yet may have another tempo. The user finds it by ear, but of the sections, most still
	// lie on the bars of the last one.
	if (what === "tempo" && analysisIsOutdated(song)) stems.heardBpm = undefined;
	song.madeFor = { ...song.madeFor, [what]: stems };
}

export function describeStems(song: SetlistSong): StemsThen {
	const sectionStarts = song.detectedSections?.map(({ startSeconds }) => startSeconds);
	return { seconds: longestStemSeconds(song), heardBpm: song.heard?.bpm ?? undefined, sectionStarts };
}

/** Whether the user set it for other stems. While the song waits for its analysis, that may find that it fits. */
export function mayNoLongerFit(song: SetlistSong, what: SetForStems): boolean {
	const then = song.madeFor?.[what];
	if (!then || !isSetByHand(song, what) || analysisIsOutdated(song)) return false;
	const now = describeStems(song);
	const beatSeconds = 60 / sectionGrid(song).bpm;
	const isOtherLength = then.seconds > 0 && Math.abs(now.seconds - then.seconds) >= beatSeconds;
	const hasOtherSections = isOtherLength || isOtherMusic(then, now);
	if (hearsUsersTempo(song)) return what === "sections" && hasOtherSections;
	if (!then.heardBpm || !now.heardBpm) return isOtherLength;
	return !isSameBeat(now.heardBpm, then.heardBpm) || (what === "sections" && hasOtherSections);
}

/** Of the same music, an analysis hears about one section in six elsewhere in a new mix; of other music, most. */
const LEAST_IN_COMMON = 2 / 3;

/** Less than any bar lasts, and more than a tempo that is heard anew moves the last ones. */
const SAME_BAR_SECONDS = 1;

function isOtherMusic(then: StemsThen, now: StemsThen): boolean {
	const [before, after] = [heardWithinSong(then), heardWithinSong(now)];
	if (before.length === 0 || after.length === 0) return false;
	const isInBoth = (start: number) => after.some((other) => Math.abs(other - start) < SAME_BAR_SECONDS);
	return (2 * before.filter(isInBoth).length) / (before.length + after.length) < LEAST_IN_COMMON;
}

/** The first section always begins with the song. */
export function heardWithinSong({ sectionStarts = [] }: StemsThen): readonly number[] {
	return sectionStarts.slice(1);
}

function hearsUsersTempo(song: SetlistSong): boolean {
	const heardBpm = heardTempoInShow(song);
	return song.bpmSource === "user" && heardBpm !== null && isSameBeat(heardBpm, song.bpm ?? 0);
}

/** Cues, loops and the like are set for sections, whoever found these. */
function isSetByHand(song: SetlistSong, what: SetForStems): boolean {
	if (what === "tempo") return song.bpmSource === "user";
	return song.sectionsUserEdited === true || sectionsLosingOptions(song, []).length > 0;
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
