import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import type { EvenRun } from "../../core/project/songModel.ts";
import { AUDIBLE_OFFSET_SECONDS } from "../clickFaults.ts";
import { meterPulseGrid, type PulseGrid } from "../pulseGrid.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";

/** What ends earlier in a song only counts in. */
const LEAST_OF_SONG = 0.5;

/**
 * The band's own click is among the stems where the generated one would not play the same, and only there. To be called
 * when it was heard, and when the song's tempo or meter is another one.
 */
export function settleOwnClick(song: SetlistSong): void {
	const own = song.ownClick ?? song.stems.find(({ isOwnClick }) => isOwnClick);
	const isLeftToUs = own?.muted === undefined && own?.role === "Click";
	if (!own || !isLeftToUs || song.stems.some((stem) => stem.role === "Click" && stem !== own)) return;
	const isNeeded = !isReplaced(song, own);
	if (isNeeded === song.stems.includes(own)) return;
	song.stems = isNeeded ? [...song.stems, own] : song.stems.filter((stem) => stem !== own);
	song.ownClick = isNeeded ? null : own;
}

/** Whether the generated click plays the same, beat by beat, to the end of the song; or all that there is to be heard. */
function isReplaced(song: SetlistSong, { audioAnalysis }: SetlistStem): boolean {
	const { bpm, durationSeconds } = sectionGrid(song);
	const barSeconds = (pulseGridOf(song).barBeats * 60) / bpm;
	if (!audioAnalysis || !tellsBeats(song, audioAnalysis)) return true;
	const accents = audioAnalysis.clickAccents ?? [];
	return (
		keepsBeats(song, audioAnalysis, { bpm, offsetSeconds: 0 }) &&
		accents.every((run) => isOnGrid(run, barSeconds, { offsetSeconds: 0, endSeconds: durationSeconds }))
	);
}

type HeardBeats = Pick<AudioEngineFileResult, "clickBeats" | "clickFits">;

/** Whether the click tells where the beats of the whole song lie. */
export function tellsBeats(song: SetlistSong, { clickBeats, clickFits }: HeardBeats): boolean {
	const lastBeatSeconds = clickBeats?.at(-1)?.[1] ?? 0;
	return clickFits !== false && lastBeatSeconds > LEAST_OF_SONG * sectionGrid(song).durationSeconds;
}

/** Whether the click has its beats where the song has them at a tempo. */
export function keepsBeats(
	song: SetlistSong,
	{ clickBeats }: HeardBeats,
	{ bpm, offsetSeconds }: { bpm: number; offsetSeconds: number },
): boolean {
	const pulseSeconds = (pulseGridOf(song).pulseBeats * 60) / bpm;
	const { durationSeconds: endSeconds } = sectionGrid(song);
	return (clickBeats ?? []).every((run) => isOnGrid(run, pulseSeconds, { offsetSeconds, endSeconds }));
}

function pulseGridOf(song: SetlistSong): PulseGrid {
	return meterPulseGrid(song.timeSignature, sectionGrid(song).meterBeats);
}

/** Also where it counts every second step alone, or some between them. */
function isOnGrid(
	[first, last, steps]: EvenRun,
	gridSeconds: number,
	{ offsetSeconds, endSeconds }: { offsetSeconds: number; endSeconds: number },
): boolean {
	const stepSeconds = steps > 0 ? (last - first) / steps : gridSeconds;
	const partSeconds = gridSeconds / Math.max(1, Math.round(gridSeconds / stepSeconds));
	return Array.from({ length: steps + 1 }, (_, step) => first + step * stepSeconds)
		.filter((seconds) => seconds < endSeconds)
		.every((seconds) => {
			const parts = (seconds - offsetSeconds) / partSeconds;
			return Math.abs(parts - Math.round(parts)) * partSeconds < AUDIBLE_OFFSET_SECONDS;
		});
}
