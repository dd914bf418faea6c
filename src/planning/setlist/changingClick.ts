import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import { type EvenRun, FALLBACK_BPM, type StemMeasurement } from "../../core/project/songModel.ts";
import type { ChangingClick } from "../../core/sections/bandCount.ts";
import { meterBeatsForSong } from "../../core/sections/sectionGrid.ts";
import { isMultiple } from "../countMeasures.ts";
import { meterPulseGrid } from "../pulseGrid.ts";
import type { SetlistSong } from "./setlistSong.ts";

type SongWithClick = Pick<SetlistSong, "stems" | "bpm" | "timeSignature" | "durationSeconds">;

/** What ends earlier in a song only counts in. */
const LEAST_OF_SONG = 0.5;

/**
 * The click that came with the music, if its beats or bars are not those of the set. Muted, it still tells where they
 * lie, but an even one between the beats of the set may be muted for that.
 */
export function changingClickOf(song: SongWithClick): ChangingClick | null {
	const { audioAnalysis: click, muted } = song.stems.find(({ role }) => role === "Click") ?? {};
	const { clickBeats, clickAccents } = click ?? {};
	if (!click || !clickBeats || !tellsBeats(song, click)) return null;
	const isEven = Math.max(clickBeats.length, clickAccents?.length ?? 0) < 2;
	if (isEven && wasHeardByOlderVersion(click)) return null;
	if (isEven && (beginsOn("bar", song, click) || (muted && !beginsOn("beat", song, click)))) return null;
	const beats = clickBeats.flatMap(momentsOf);
	const { pulsesPerBar } = meterPulseGrid(song.timeSignature, meterBeatsForSong(song));
	const accents = clickAccents?.flatMap(momentsOf) ?? [];
	return { beats, bars: accents.length > 1 ? accents : beats.filter((_, beat) => beat % pulsesPerBar === 0) };
}

/** Older versions began every bar with the files, and so was the show rehearsed. */
export function wasHeardByOlderVersion({ clickLiesBeside }: StemMeasurement): boolean {
	return clickLiesBeside === undefined;
}

/** Whether the first bar of the click begins on one of the set. Of beats that all sound alike, the first begins a bar. */
export function beginsOn(
	place: "bar" | "beat",
	song: SongWithClick,
	{ clickBeats, clickAccents }: Pick<AudioEngineFileResult, "clickBeats" | "clickAccents">,
): boolean {
	const [firstBar = 0] = clickAccents?.[0] ?? clickBeats?.[0] ?? [];
	const { barBeats, pulseBeats } = meterPulseGrid(song.timeSignature, meterBeatsForSong(song));
	return isMultiple(firstBar, ((place === "bar" ? barBeats : pulseBeats) * 60) / (song.bpm || FALLBACK_BPM));
}

/** Whether the click tells where the beats of the whole song lie. */
export function tellsBeats(
	song: Pick<SetlistSong, "durationSeconds">,
	{ clickBeats, clickFits }: Pick<AudioEngineFileResult, "clickBeats" | "clickFits">,
): boolean {
	return clickFits !== false && lastsInSong(song, clickBeats?.at(-1)?.[1]);
}

export function lastsInSong(
	{ durationSeconds }: Pick<SetlistSong, "durationSeconds">,
	endSeconds?: number | null,
): boolean {
	return (endSeconds ?? 0) > LEAST_OF_SONG * durationSeconds;
}

export function momentsOf([first, last, steps]: EvenRun): number[] {
	return Array.from({ length: steps + 1 }, (_, step) => first + (step * (last - first)) / Math.max(1, steps));
}
