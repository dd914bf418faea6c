import type { Message } from "../../core/messages.ts";
import { findClickFaults } from "../clickFaults.ts";
import { roleInShow } from "./roleInShow.ts";
import { sectionGrid } from "./sectionsInShow.ts";
import { DEFAULT_CLICK, type SetlistSong, stemSeconds } from "./setlistSong.ts";
import { isPlayableStem, silentStems } from "./songMix.ts";

/** What will be wrong with a song's click in an export. */
export function findClickFaultsOfSong(song: SetlistSong): Message[] {
	const { name: title, timeSignature: meter, click, clickOffsetSeconds = null, stems } = song;
	const silent = silentStems(song);
	const clickOn = click?.enabled ?? DEFAULT_CLICK.enabled;
	return findClickFaults(
		{ title, bpm: sectionGrid(song).bpm, meter, clickOn, clickOffsetSeconds },
		stems.filter(isPlayableStem).map((stem) => ({
			fileName: stem.fileName,
			role: roleInShow(stem, song),
			muted: silent.has(stem),
			endSeconds: stem.audioAnalysis?.lastSoundSeconds ?? stemSeconds(stem),
			audioAnalysis: stem.audioAnalysis,
		})),
	);
}
