import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import type { EvenRun } from "../../core/project/songModel.ts";
import { isMultiple } from "../countMeasures.ts";
import { meterPulseGrid, type PulseGrid } from "../pulseGrid.ts";
import { beginsOn, lastsInSong, momentsOf, tellsBeats } from "./changingClick.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { findOpening } from "./songOpening.ts";

/**
 * The band's own click is among the stems where the generated one would not play the same, and only there. To be called
 * when it was heard, and when the song's tempo, meter or click is another one.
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
	// In a song that is set up by hand, nobody knows what it plays. One that the analysis could not read is of no use.
	if (!audioAnalysis) return song.analysisSource === "audio";
	const { clickBeats, clickAccents, clickFits, lastSoundSeconds } = audioAnalysis;
	// Where none is generated, there is no other.
	if (song.click?.enabled === false) return clickFits === false;
	// Some are struck so freely, or so seldom, that no beats are heard in them: then the music has to tell.
	if (!clickBeats && lastsInSong(song, lastSoundSeconds)) return song.heard?.isSteady === true;
	if (!tellsBeats(song, audioAnalysis)) return true;
	const generated = { bpm: sectionGrid(song).bpm, offsetSeconds: 0 };
	const { barBeats } = pulseGridOf(song);
	return (
		// The generated one would accent what may be no bar.
		!findOpening(song).isGuess &&
		beginsOn("bar", song, audioAnalysis) &&
		keepsBeats(song, audioAnalysis, generated) &&
		isAlwaysOn(barBeats, clickAccents, song, generated)
	);
}

interface EvenCount {
	bpm: number;
	/** When it begins, in the files. */
	offsetSeconds: number;
}

/** Whether the click has its beats where the song has them if it is counted evenly. */
export function keepsBeats(
	song: SetlistSong,
	{ clickBeats }: Pick<AudioEngineFileResult, "clickBeats">,
	count: EvenCount,
): boolean {
	return isAlwaysOn(pulseGridOf(song).pulseBeats, clickBeats, song, count);
}

function pulseGridOf(song: SetlistSong): PulseGrid {
	return meterPulseGrid(song.timeSignature, sectionGrid(song).meterBeats);
}

/** Whether all that lies in the song comes evenly after a multiple of some beats, or of an even part of them. */
function isAlwaysOn(
	beats: number,
	runs: readonly EvenRun[] | null | undefined,
	song: SetlistSong,
	{ bpm, offsetSeconds }: EvenCount,
): boolean {
	const { durationSeconds } = sectionGrid(song);
	const wholeSeconds = (beats * 60) / bpm;
	const [longest] = (runs ?? []).toSorted((a, b) => b[2] - a[2]);
	if (!runs || !longest) return true;
	const stepOf = ([first, last, steps]: EvenRun) => (steps > 0 ? (last - first) / steps : wholeSeconds);
	const times = Math.max(1, Math.round(stepOf(longest) / wholeSeconds));
	return runs.every((run) => {
		const partSeconds = wholeSeconds / Math.max(1, Math.round(wholeSeconds / stepOf(run)));
		return momentsOf(run).every(
			(seconds) =>
				seconds >= durationSeconds ||
				(isMultiple(seconds - offsetSeconds, partSeconds) &&
					(times === 1 || isMultiple(seconds - longest[0], times * wholeSeconds))),
		);
	});
}
