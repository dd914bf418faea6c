import { NO_HEARD_CLICK, type SongOpening } from "../../core/project/songModel.ts";
import {
	AUDIBLE_OFFSET_SECONDS,
	isMultiple,
	LONGEST_COUNT_BARS,
	LONGEST_REST_BARS,
} from "../countMeasures.ts";
import { beginsOn, momentsOf, tellsBeats, wasHeardByOlderVersion } from "./changingClick.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { filesOfSong, type SetlistSong, type SetlistStem } from "./setlistSong.ts";
import { mixesWithoutEnd } from "./songMix.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** What sounds alone for more of a bar is no pick-up, but an introduction that the band leaves without a click. */
const LONGEST_PICK_UP_BARS = 0.9;
/** What begins so near to a bar line begins with the bar. */
const EARLY_OR_LATE_BARS = 0.1;

/** A band's own click may begin with the files, with the music or a bar before it. */
export function findOpening(song: SetlistSong): SongOpening {
	const { bpm, meterBeats } = sectionGrid(song);
	const barSeconds = (meterBeats * 60) / bpm;
	const beatSeconds = 60 / bpm;
	const musicSeconds = startOfMusic(song);
	const click = clickOfBand(song)?.audioAnalysis;
	const beats = click?.clickBeats?.[0] ? momentsOf(click.clickBeats[0]) : [click?.firstSoundSeconds ?? 0];
	const [clickSeconds = 0] = beats;
	const barsWithoutClick = (clickSeconds - musicSeconds) / barSeconds;
	// After a long introduction, nobody knows whether that has the same beats.
	if (barsWithoutClick > LONGEST_COUNT_BARS) return { ...NO_HEARD_CLICK.opening, musicSeconds };
	const accent = click?.clickAccents?.[0]?.[0];
	const barLine = accent ?? guessBarLine(beats, musicSeconds, barSeconds);
	const barLineAfter = (seconds: number, slackBars: number) =>
		barLine + Math.ceil((seconds - barLine) / barSeconds - slackBars) * barSeconds;
	const firstBar = Math.min(
		barLineAfter(clickSeconds, EARLY_OR_LATE_BARS),
		barLineAfter(musicSeconds, LONGEST_REST_BARS),
	);
	const nearestBeat = Math.round(firstBar / beatSeconds) * beatSeconds;
	const firstBarSeconds = isMultiple(firstBar, beatSeconds) ? nearestBeat : firstBar;
	const silentBars = (musicSeconds - firstBarSeconds) / barSeconds;
	// Without a click, what is silent for longer is a count, and what begins between two beats may do so softly.
	const isSilentForBeats = musicSeconds < barSeconds && isMultiple(musicSeconds, beatSeconds);
	const tellsNoBar = click?.clickBeats ? accent === undefined : isSilentForBeats;
	// The files begin with the music, and the click less than half a beat later: it may have been exported late.
	const mayBeLate =
		musicSeconds < AUDIBLE_OFFSET_SECONDS && firstBarSeconds > 0 && firstBarSeconds < beatSeconds / 2;
	const isGuess = mayBeLate || (tellsNoBar && endsInBar((musicSeconds - barLine) / barSeconds));
	if (click && wasHeardByOlderVersion(click)) {
		// Such a show counts its bars from the beginning of the files.
		const isElsewhere = !isMultiple(firstBarSeconds, barSeconds);
		return { ...NO_HEARD_CLICK.opening, isGuess: isGuess || isElsewhere, musicSeconds };
	}
	return {
		clickSeconds: barsWithoutClick > LONGEST_PICK_UP_BARS ? firstBarSeconds : clickSeconds,
		firstBarSeconds,
		isGuess,
		countedBars: song.filesCountIn ? Math.max(0, Math.ceil(silentBars - LONGEST_REST_BARS)) : 0,
		musicSeconds,
	};
}

/** Whether a count of so many bars ends before the last one is full, and not for a pick-up. */
function endsInBar(bars: number): boolean {
	const lastBar = bars - Math.floor(bars);
	return bars < LONGEST_COUNT_BARS && lastBar > EARLY_OR_LATE_BARS && lastBar < 1 - LONGEST_REST_BARS;
}

/** One that the set's click replaces still tells its beats: one that is muted, or not among the stems. */
function clickOfBand(song: SetlistSong): SetlistStem | undefined {
	const clicks = filesOfSong(song).filter(({ role }) => role === "Click");
	const isReplaced = ({ audioAnalysis: click }: SetlistStem) =>
		click && tellsBeats(song, click) && beginsOn("beat", song, click);
	return clicks.find((click) => !click.muted && song.stems.includes(click)) ?? clicks.find(isReplaced);
}

/** A finished mix that is silent beside its stems may begin without their count. */
function startOfMusic(song: SetlistSong): number {
	const passedOver = mixesWithoutEnd(song);
	const starts = musicStems(song.stems).flatMap((stem) =>
		passedOver.has(stem) ? [] : (stem.audioAnalysis?.firstSoundSeconds ?? []),
	);
	return starts.length > 0 ? Math.min(...starts) : 0;
}

/** Of beats that all sound alike, the first begins a bar, unless the files cut off those before it: then the music may. */
function guessBarLine(beats: readonly number[], musicSeconds: number, barSeconds: number): number {
	const [first = 0] = beats;
	const ofMusic = beats.find((beat) => beat > musicSeconds - AUDIBLE_OFFSET_SECONDS) ?? first;
	const isCutOff = first > AUDIBLE_OFFSET_SECONDS && ofMusic - first < LONGEST_REST_BARS * barSeconds;
	return isCutOff ? ofMusic : first;
}
