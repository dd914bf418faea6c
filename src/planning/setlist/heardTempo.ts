import { roundTo } from "../../core/numbers.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { analysisIsOutdated } from "./songsToAnalyse.ts";

/** What the last analysis heard in a song, whatever the user made of it. */
export interface HeardTempo {
	bpm: number;
	/** "4/4", also where nothing told it. */
	meter: string;
	/** Whether the music keeps it from start to end. Older files do not tell. */
	isSteady?: boolean;
}

/** The heard tempo as the set plays it; null where none was heard. */
export function heardTempoInShow({
	heard,
	timeSignature,
}: Pick<SetlistSong, "heard" | "timeSignature">): number | null {
	return heard ? inQuarters(heard, timeSignature) : null;
}

/**
 * The analysis counts the beats that one feels, and of six or twelve eighths these are two or four. Live counts
 * quarters, also there. In slow songs it heard them already: then it took six eighths for three quarters.
 */
export function inQuarters({ bpm, meter }: Pick<HeardTempo, "bpm" | "meter">, timeSignature: string): number {
	const isFeltInTwo = ["6/8", "12/8"].includes(timeSignature) && ["2/4", "4/4"].includes(meter);
	return isFeltInTwo ? roundTo(2, bpm * 1.5) : bpm;
}

/** Older files tell it in other words; their tempo is right in the meter that they have. */
export function recallHeardTempo({
	bpm,
	bpmSource,
	tempoAlternatives = [],
	timeSignature,
}: SetlistSong): HeardTempo | undefined {
	const heardBpm = bpmSource === "audio" ? bpm : bpmSource === "user" && tempoAlternatives[0];
	return heardBpm ? { bpm: heardBpm, meter: timeSignature } : undefined;
}

/** The beat may be heard at half or double. */
export const COUNTS = [1, 0.5, 2];

/** Who wants another tempo changes it by a whole BPM. */
const SAME_TEMPO_BPM = 0.5;

export function isSameBeat(bpm: number, other: number): boolean {
	return COUNTS.some((count) => Math.abs(bpm * count - other) < SAME_TEMPO_BPM);
}

/**
 * The tempo of the music where the song was made a little faster or slower than that, else null. An analysis that is
 * wrong misses by more: it takes triplets for eighths. Music that wanders has no tempo to miss.
 */
export function findMissedTempo(song: SetlistSong): number | null {
	const { bpm, heard } = song;
	const heardBpm = heardTempoInShow(song);
	if (!heard?.isSteady || analysisIsOutdated(song)) return null;
	if (!bpm || !heardBpm || isSameBeat(heardBpm, bpm)) return null;
	const counted = COUNTS.map((count) => heardBpm * count);
	return counted.find((tempo) => Math.abs(tempo / bpm - 1) < 0.1) ?? null;
}
