import type { Message } from "../../core/messages.ts";
import type { ClickOptions, HeardClick } from "../../core/project/songModel.ts";
import { findClickFaults } from "../clickFaults.ts";
import { findMissedMeter, findMissedTempo } from "./heardTempo.ts";
import { roleInShow } from "./roleInShow.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { type SetlistSong, stemSeconds } from "./setlistSong.ts";
import { isPlayableStem, silentStems } from "./songMix.ts";
import { findOpening } from "./songOpening.ts";
import { analysisIsOutdated } from "./songsToAnalyse.ts";

export function heardClickOf(song: SetlistSong): HeardClick {
	const { clickOffsetSeconds, heard, ownClick } = song;
	const isFresh = !analysisIsOutdated(song);
	const isStray = isFresh && !ownClick?.muted && ownClick?.audioAnalysis?.clickFits === false;
	return {
		offsetSeconds: clickOffsetSeconds ?? null,
		opening: findOpening(song),
		missedBpm: findMissedTempo(song),
		missedMeter: isFresh ? findMissedMeter(song) : null,
		isLost: isFresh && heard?.losesClick === true,
		strayFile: isStray ? ownClick.fileName : null,
	};
}

/** What will be wrong with a song's click in an export, once its tempo is known. */
export function findClickFaultsOfSong(
	song: SetlistSong,
	{ enabled: clickOn, countIn }: ClickOptions,
): Message[] {
	const { name: title, timeSignature: meter, stems } = song;
	if (!song.bpm) return [];
	const silent = silentStems(song);
	const countInBars = Number(countIn);
	const hasSectionCues = Object.values(song.sectionCues ?? {}).some(Boolean);
	return findClickFaults(
		{
			title,
			bpm: sectionGrid(song).bpm,
			meter,
			durationSeconds: song.durationSeconds,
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
			durationSeconds: stemSeconds(stem),
			audioAnalysis: stem.audioAnalysis,
		})),
	);
}
