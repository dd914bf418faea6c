import { meterBeatsForSong } from "../core/sections/sectionGrid.ts";

// What lasts as long as a count, and what lies on a beat: the set and the warnings about it decide both alike.

export interface SongInBars {
	bpm: number;
	meter: string;
}

/** What is nearer to a beat sounds as if it were on it. */
export const AUDIBLE_OFFSET_SECONDS = 0.03;
/** Music that leaves out more of a bar begins with a pick-up to the next one. */
export const LONGEST_REST_BARS = 0.4;
/** Without a click, less may be what a finished mix begins with: a second or more, and that is half a bar. */
export const SHORTEST_COUNT_BARS = 0.7;
/** Two bars, and a third one that ends with a pick-up. What is silent for longer may be what a band plays along with. */
export const LONGEST_COUNT_BARS = 2.9;

/** Mostly, a bar or two in which nothing but a click is heard are a count, and that may end with a pick-up. */
export function lastsLikeCount(
	seconds: number,
	song: SongInBars,
	{ shortestBars = LONGEST_REST_BARS, longestBars = LONGEST_COUNT_BARS } = {},
): boolean {
	const bars = barsIn(seconds, song);
	return bars > shortestBars && bars < longestBars;
}

export function barsIn(seconds: number, { bpm, meter }: SongInBars): number {
	return (seconds * bpm) / 60 / meterBeatsForSong({ meter });
}

/** As far as a band hears it. */
export function isMultiple(seconds: number, unitSeconds: number): boolean {
	const units = seconds / unitSeconds;
	return Math.abs(units - Math.round(units)) * unitSeconds < AUDIBLE_OFFSET_SECONDS;
}
