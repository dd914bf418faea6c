import type { Message } from "../../core/messages.ts";
import type { ClickOptions, HeardClick } from "../../core/project/songModel.ts";
import { AUDIBLE_OFFSET_SECONDS, findClickFaults } from "../clickFaults.ts";
import { findMissedMeter, findMissedTempo } from "./heardTempo.ts";
import { roleInShow } from "./roleInShow.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { type SetlistSong, stemSeconds } from "./setlistSong.ts";
import { isPlayableStem, silentStems } from "./songMix.ts";
import { analysisIsOutdated, musicStartSeconds } from "./songsToAnalyse.ts";

export function heardClickOf(song: SetlistSong): HeardClick {
	const { clickOffsetSeconds, heard, ownClick } = song;
	const isFresh = !analysisIsOutdated(song);
	const isStray = isFresh && !ownClick?.muted && ownClick?.audioAnalysis?.clickFits === false;
	return {
		offsetSeconds: clickOffsetSeconds ?? null,
		silentLeadSeconds: silentLeadOf(song),
		missedBpm: findMissedTempo(song),
		missedMeter: isFresh ? findMissedMeter(song) : null,
		isLost: isFresh && heard?.losesClick === true,
		strayFile: isStray ? ownClick.fileName : null,
	};
}

/** Some bands have a click that begins with the music, or with the first bar behind a pick-up. */
function silentLeadOf(song: SetlistSong): number {
	const click = song.stems.find(({ role, muted }) => role === "Click" && !muted);
	const clickStart = click?.audioAnalysis?.firstSoundSeconds ?? 0;
	const musicStart = musicStartSeconds(song);
	const { bpm, meterBeats } = sectionGrid(song);
	const beatSeconds = 60 / bpm;
	const isSilent = Math.min(clickStart, musicStart) > beatSeconds - AUDIBLE_OFFSET_SECONDS;
	return isSilent && clickStart - musicStart < meterBeats * beatSeconds ? clickStart : 0;
}

/** What will be wrong with a song's click in an export. */
export function findClickFaultsOfSong(
	song: SetlistSong,
	{ enabled: clickOn, countIn }: ClickOptions,
): Message[] {
	const { name: title, timeSignature: meter, stems } = song;
	const silent = silentStems(song);
	const countInBars = Number(countIn);
	const hasSectionCues = Object.values(song.sectionCues ?? {}).some(Boolean);
	return findClickFaults(
		{
			title,
			bpm: sectionGrid(song).bpm,
			meter,
			clickOn,
			countInBars,
			heardClick: heardClickOf(song),
			hasSectionCues,
		},
		stems.filter(isPlayableStem).map((stem) => ({
			fileName: stem.fileName,
			role: roleInShow(stem, song),
			muted: silent.has(stem),
			endSeconds: stem.audioAnalysis?.lastSoundSeconds ?? stemSeconds(stem),
			audioAnalysis: stem.audioAnalysis,
		})),
	);
}
