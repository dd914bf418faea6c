import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import type { EvenRun } from "../../core/project/songModel.ts";
import type { ChangingClick } from "../../core/sections/bandCount.ts";
import { meterBeatsForSong } from "../../core/sections/sectionGrid.ts";
import { meterPulseGrid } from "../pulseGrid.ts";
import type { SetlistSong } from "./setlistSong.ts";

type SongWithClick = Pick<SetlistSong, "stems" | "timeSignature" | "durationSeconds">;

/** What ends earlier in a song only counts in. */
const LEAST_OF_SONG = 0.5;

/** The click that came with the music, if it changes its tempo or its bars. Muted, it still tells where they lie. */
export function changingClickOf(song: SongWithClick): ChangingClick | null {
	const click = song.stems.find(({ role }) => role === "Click")?.audioAnalysis;
	const { clickBeats, clickAccents } = click ?? {};
	const isEven = Math.max(clickBeats?.length ?? 0, clickAccents?.length ?? 0) < 2;
	if (!click || !clickBeats || isEven || !tellsBeats(song, click)) return null;
	const beats = clickBeats.flatMap(momentsOf);
	const { pulsesPerBar } = meterPulseGrid(song.timeSignature, meterBeatsForSong(song));
	const accents = clickAccents?.flatMap(momentsOf) ?? [];
	return { beats, bars: accents.length > 1 ? accents : beats.filter((_, beat) => beat % pulsesPerBar === 0) };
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
