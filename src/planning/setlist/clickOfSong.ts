import type { Message } from "../../core/messages.ts";
import type { ClickOptions } from "../../core/project/songModel.ts";
import { findClickFaults } from "../clickFaults.ts";
import { findMissedTempo, losesClick } from "./heardTempo.ts";
import { roleInShow } from "./roleInShow.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { type SetlistSong, stemSeconds } from "./setlistSong.ts";
import { isPlayableStem, silentStems } from "./songMix.ts";

/** What will be wrong with a song's click in an export. */
export function findClickFaultsOfSong(
	song: SetlistSong,
	{ enabled: clickOn, countIn }: ClickOptions,
): Message[] {
	const { name: title, timeSignature: meter, clickOffsetSeconds = null, stems } = song;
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
			clickOffsetSeconds,
			missedBpm: findMissedTempo(song),
			losesClick: losesClick(song),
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
