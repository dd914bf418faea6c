import type { TimelineSong } from "./setlistTimeline.ts";
import { beatAfter, secondsBetween } from "./tempoMap.ts";

// Songs can join or overlap. A desk follows one timecode and a band one click, so each of them passes from song
// to song on one beat, which everybody who writes, cuts or lists them finds here.

type PlacedSong = Pick<TimelineSong, "bpm" | "startBeat" | "contentStartBeat">;
type PlayingSong = Pick<TimelineSong, "bpm" | "endBeat" | "stopBeat" | "suppressStopMarker">;

export interface BeatRange {
	startBeat: number;
	endBeat: number;
}

/** A desk wants to hear some timecode before it has to fire the first cue. */
const TIMECODE_LEAD_SECONDS = 2;
/** This much is enough for it, where the song before still plays and may have a last cue to fire. */
const SHORTEST_LEAD_SECONDS = 0.5;
const SHORTEST_TIMECODE_BEATS = 1;

/** A click, guide or timecode that a song brings itself is found by this. Sets hold rounded beats. */
export function startsWithAudio(
	{ startBeat }: Pick<BeatRange, "startBeat">,
	{ contentStartBeat }: Pick<TimelineSong, "contentStartBeat">,
): boolean {
	return Math.abs(startBeat - contentStartBeat) < 0.001;
}

/**
 * Where each song's timecode lies. It begins at the song's marker or two seconds before the audio, but not while
 * the song before plays, unless that leaves it less than half a second. What the song before still plays ends
 * there. A song that would be over before it has begun is left without: null.
 *
 * `ownEnds` has the end of the timecode that a song brings itself. Such a stem begins with the audio.
 */
export function shareTimecode(
	songs: readonly (PlacedSong & Pick<TimelineSong, "stopBeat">)[],
	ownEnds: readonly (number | null)[],
): (BeatRange | null)[] {
	const takeovers = songs.map(({ contentStartBeat }, index) => {
		if (ownEnds[index] != null) return contentStartBeat;
		const contentSeconds = secondsBetween(songs, 0, contentStartBeat);
		const beatBefore = (seconds: number) => beatAfter(songs, 0, Math.max(0, contentSeconds - seconds));
		const lastEnd = songs[index - 1]?.stopBeat ?? 0;
		return Math.min(Math.max(beatBefore(TIMECODE_LEAD_SECONDS), lastEnd), beatBefore(SHORTEST_LEAD_SECONDS));
	});
	const ends = songs.map(({ stopBeat }, index) => ownEnds[index] ?? stopBeat);
	const ranges: (BeatRange | null)[] = [];
	// From the last song on: one that is left without takes nothing from those before it.
	let takenFrom = Number.POSITIVE_INFINITY;
	for (const [index, { startBeat, contentStartBeat }] of [...songs.entries()].reverse()) {
		const takeover = takeovers[index] ?? contentStartBeat;
		const endBeat = Math.min(ends[index] ?? takenFrom, takenFrom);
		const isHeard = endBeat - contentStartBeat >= SHORTEST_TIMECODE_BEATS;
		ranges.unshift(isHeard ? { startBeat: Math.min(startBeat, takeover), endBeat } : null);
		if (isHeard) takenFrom = takeover;
	}
	let freeFrom = 0;
	return ranges.map((range) => {
		if (!range) return null;
		const startBeat = Math.max(range.startBeat, freeFrom);
		freeFrom = range.endBeat;
		return { ...range, startBeat };
	});
}

/**
 * Up to where sections are a song's own: from the next song's locator on, which stands before its count-in, AbleSet
 * takes them for that song's.
 */
export function sectionsEndBeat(
	{ stopBeat }: Pick<TimelineSong, "stopBeat">,
	next: Pick<TimelineSong, "startBeat"> | undefined,
): number {
	return Math.min(stopBeat, next?.startBeat ?? stopBeat);
}

/**
 * Where a generated click ends. The next song's takes over with its audio. A marker that changes the tempo ends
 * the old click at once, since it no longer fits the audio that still plays.
 */
export function clickEndBeat(
	{ bpm, endBeat, stopBeat, suppressStopMarker }: PlayingSong,
	next: (PlacedSong & { hasClick: boolean }) | null,
): number {
	if (!next) return endBeat;
	// The next song joins on a bar line, mostly a little after the audio: until there, the band keeps counting.
	const lastBeat = suppressStopMarker && next.hasClick ? stopBeat : endBeat;
	if (next.bpm !== bpm) return Math.min(lastBeat, next.startBeat);
	return next.hasClick ? Math.min(lastBeat, next.contentStartBeat) : lastBeat;
}
