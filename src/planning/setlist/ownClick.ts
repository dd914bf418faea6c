import type { EvenRun } from "../../core/project/songModel.ts";
import { AUDIBLE_OFFSET_SECONDS } from "../clickFaults.ts";
import { meterPulseGrid } from "../pulseGrid.ts";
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
	const { clickBeats, clickAccents, clickFits } = audioAnalysis ?? {};
	const { bpm, meterBeats, durationSeconds } = sectionGrid(song);
	const lastBeatSeconds = clickBeats?.at(-1)?.[1] ?? 0;
	if (!clickBeats || clickFits === false || lastBeatSeconds < LEAST_OF_SONG * durationSeconds) return true;
	const { pulseBeats, barBeats } = meterPulseGrid(song.timeSignature, meterBeats);
	const liesOn = (runs: readonly EvenRun[], beats: number) =>
		runs.every((run) => isOnGrid(run, (beats * 60) / bpm, durationSeconds));
	return liesOn(clickBeats, pulseBeats) && liesOn(clickAccents ?? [], barBeats);
}

/** Also where it counts every second step alone, or some between them. */
function isOnGrid([first, last, steps]: EvenRun, gridSeconds: number, endSeconds: number): boolean {
	const stepSeconds = steps > 0 ? (last - first) / steps : gridSeconds;
	const partSeconds = gridSeconds / Math.max(1, Math.round(gridSeconds / stepSeconds));
	return Array.from({ length: steps + 1 }, (_, step) => first + step * stepSeconds)
		.filter((seconds) => seconds < endSeconds)
		.every((seconds) => {
			const parts = seconds / partSeconds;
			return Math.abs(parts - Math.round(parts)) * partSeconds < AUDIBLE_OFFSET_SECONDS;
		});
}
