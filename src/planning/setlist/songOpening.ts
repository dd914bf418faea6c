import type { SongOpening } from "../../core/project/songModel.ts";
import { AUDIBLE_OFFSET_SECONDS, isMultiple, LONGEST_REST_BARS } from "../clickFaults.ts";
import { momentsOf } from "./changingClick.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** A band's own click may begin with the files, with the music or a bar before it. */
export function findOpening(song: SetlistSong): SongOpening {
	const { bpm, meterBeats } = sectionGrid(song);
	const barSeconds = (meterBeats * 60) / bpm;
	const musicSeconds = startOfMusic(song);
	const click = song.stems.find(({ role, muted }) => role === "Click" && !muted)?.audioAnalysis;
	const beats = click?.clickBeats?.[0] ? momentsOf(click.clickBeats[0]) : [click?.firstSoundSeconds ?? 0];
	const [clickSeconds = 0] = beats;
	// One that sets in later leaves the beginning to the band.
	if (clickSeconds - musicSeconds > barSeconds) return { clickSeconds: 0, firstBarSeconds: 0, musicSeconds };
	const barLine = click?.clickAccents?.[0]?.[0] ?? guessBarLine(beats, musicSeconds, barSeconds);
	const barLineAfter = (seconds: number, slackBars: number) =>
		barLine + Math.ceil((seconds - barLine) / barSeconds - slackBars) * barSeconds;
	const firstBar = Math.min(barLineAfter(clickSeconds, 0.1), barLineAfter(musicSeconds, LONGEST_REST_BARS));
	const beatSeconds = 60 / bpm;
	const nearestBeat = Math.round(firstBar / beatSeconds) * beatSeconds;
	return {
		clickSeconds,
		firstBarSeconds: isMultiple(firstBar, beatSeconds) ? nearestBeat : firstBar,
		musicSeconds,
	};
}

function startOfMusic({ stems }: SetlistSong): number {
	const starts = musicStems(stems).flatMap(({ audioAnalysis }) => audioAnalysis?.firstSoundSeconds ?? []);
	return starts.length > 0 ? Math.min(...starts) : 0;
}

/** Of beats that all sound alike, the first begins a bar, unless the files cut off those before it: then the music may. */
function guessBarLine(beats: readonly number[], musicSeconds: number, barSeconds: number): number {
	const [first = 0] = beats;
	const ofMusic = beats.find((beat) => beat > musicSeconds - AUDIBLE_OFFSET_SECONDS) ?? first;
	const isCutOff = first > AUDIBLE_OFFSET_SECONDS && ofMusic - first < LONGEST_REST_BARS * barSeconds;
	return isCutOff ? ofMusic : first;
}
