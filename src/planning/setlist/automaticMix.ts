import { type MeasuredStem, proposeStemLevels } from "../../analysis/mix/stemLevels.ts";
import { roleInShow } from "./roleInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";

/** Sets the start level of every stem, save those that the user set by hand. It needs the song's loudness. */
export function applyAutoMixToSongStems(song: SetlistSong): void {
	if (song.integratedLufs === undefined) return;
	const measured = song.stems.map((stem) => measureStem(stem, song));
	for (const [index, { volumeDb, warning }] of proposeStemLevels(song.integratedLufs, measured).entries()) {
		const stem = song.stems[index];
		if (!stem || stem.volumeDbSource === "manual") continue;
		stem.volumeDb = volumeDb;
		stem.volumeDbAuto = volumeDb;
		stem.volumeDbSource = "auto";
		stem.volumeDbWarning = warning;
	}
}

function measureStem(stem: SetlistStem, song: SetlistSong): MeasuredStem {
	const { loudnessLufs = null, peakDbfs = null } = stem;
	const role = roleInShow(stem, song);
	return {
		role: role === "misc" ? "instrumental" : role,
		loudnessLufs,
		peakDbfs,
	};
}
