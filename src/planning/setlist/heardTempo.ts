import { roundTo } from "../../core/numbers.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { analysisIsOutdated } from "./songsToAnalyse.ts";

/** What the last analysis heard in a song, whatever the user made of it. */
export interface HeardTempo {
	/** Null in music that keeps none. */
	bpm: number | null;
	/** "4/4", also where nothing told it. */
	meter: string;
	/** Whether the music surely keeps it from start to end. Older files do not tell. */
	isSteady?: boolean;
	/** Whether the music surely leaves a click that keeps it. */
	losesClick?: boolean;
}

/** The heard tempo as the set plays it; null where none was heard. */
export function heardTempoInShow({
	heard,
	timeSignature,
}: Pick<SetlistSong, "heard" | "timeSignature">): number | null {
	return heard?.bpm ? inQuarters({ ...heard, bpm: heard.bpm }, timeSignature) : null;
}

/** The meters felt in dotted quarters, and what the analysis then takes them for. */
const FELT_METERS = new Map([
	["6/8", ["2/4", "4/4"]],
	["9/8", ["3/4", "4/4"]],
	["12/8", ["2/4", "4/4"]],
]);

/**
 * The analysis counts the beats that one feels, and of six, nine or twelve eighths these are two, three or four. Live
 * counts quarters, also there. In slow songs it heard them already: then it took six eighths for three quarters.
 */
export function inQuarters({ bpm, meter }: { bpm: number; meter: string }, timeSignature: string): number {
	return FELT_METERS.get(timeSignature)?.includes(meter) ? roundTo(2, bpm * 1.5) : bpm;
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

/** In them, a click on every quarter lies between the beats of each second bar. */
export const ODD_METERS: readonly string[] = ["5/8", "7/8"];

/** The odd meter of the music where the song's click does not stay with it, else null. */
export function findMissedMeter({ heard, bpm, timeSignature }: SetlistSong): string | null {
	if (!heard || !ODD_METERS.includes(heard.meter) || heard.meter === timeSignature) return null;
	// Whoever counts seven quarters in place of seven eighths has a click on each of them.
	const hasClickOnEighths = Math.abs(2 * (heard.bpm ?? 0) - (bpm ?? 0)) < SAME_TEMPO_BPM;
	return hasClickOnEighths ? null : heard.meter;
}

/** The beat may be heard at half or double. */
export const COUNTS = [1, 0.5, 2];

/** What the band does not hear by the end of a song, and what the analysis may miss by then. */
const INAUDIBLE_DRIFT_SECONDS = 0.04 + 0.04;

/** Who wants another tempo changes it by a whole BPM. */
const SAME_TEMPO_BPM = 0.5;

export function isSameBeat(bpm: number, other: number): boolean {
	return COUNTS.some((count) => Math.abs(bpm * count - other) < SAME_TEMPO_BPM);
}

/**
 * The tempo of the music where the song's click drifts away from it, else null. An analysis that is wrong misses by
 * more: it takes triplets for eighths. Music that wanders has no tempo to miss.
 */
export function findMissedTempo(song: SetlistSong): number | null {
	const { bpm, heard, durationSeconds } = song;
	const heardBpm = heardTempoInShow(song);
	if (analysisIsOutdated(song) || !bpm || !heardBpm) return null;
	if (countsDottedQuarters(song, heardBpm)) return heardBpm;
	if (!heard?.isSteady) return null;
	const driftsFrom = (tempo: number) => Math.abs(tempo / bpm - 1) * durationSeconds > INAUDIBLE_DRIFT_SECONDS;
	const counted = COUNTS.map((count) => roundTo(2, heardBpm * count));
	return counted.find((tempo) => Math.abs(tempo / bpm - 1) < 0.1 && driftsFrom(tempo)) ?? null;
}

/** Scores give the tempo of six eighths in dotted quarters, and who knows that may convert it once too often. */
function countsDottedQuarters({ bpm, timeSignature }: SetlistSong, heardBpm: number): boolean {
	if (!FELT_METERS.has(timeSignature)) return false;
	return [2 / 3, 3 / 2].some((count) => Math.abs(heardBpm * count - (bpm ?? 0)) < SAME_TEMPO_BPM);
}
