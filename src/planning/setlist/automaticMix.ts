import { type MeasuredStem, proposeStemLevels } from "../../analysis/mix/stemLevels.ts";
import { roleInShow } from "./roleInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { coveredMixes } from "./songMix.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** Sets the start level of every stem, save those that the user set by hand. It needs the song's loudness. */
export function applyAutoMixToSongStems(song: SetlistSong): void {
	if (song.integratedLufs === undefined) return;
	const onlyMusic = findOnlyMusic(song);
	const covered = coveredMixes(song);
	const stems = song.stems.filter((stem) => !onlyMusic || !covered.includes(stem));
	const songLufs = onlyMusic?.loudnessLufs ?? song.integratedLufs;
	const measured = stems.map((stem) => measureStem(stem, song, stem === onlyMusic));
	for (const [index, { volumeDb, warning }] of proposeStemLevels(songLufs, measured).entries()) {
		const stem = stems[index];
		if (!stem || stem.volumeDbSource === "manual") continue;
		stem.volumeDb = volumeDb;
		stem.volumeDbAuto = volumeDb;
		stem.volumeDbSource = "auto";
		stem.volumeDbWarning = warning;
	}
}

/**
 * The stem that carries a song alone, save for a silent full mix: there is nothing that it could be balanced with. What
 * the user muted may sound again.
 */
export function findOnlyMusic(song: SetlistSong): SetlistStem | null {
	const covered = coveredMixes(song);
	const [stem = null, ...others] = musicStems(song.stems).filter((music) => !covered.includes(music));
	return others.length === 0 ? stem : null;
}

function measureStem(stem: SetlistStem, song: SetlistSong, isWholeSong: boolean): MeasuredStem {
	const { loudnessLufs = null, peakDbfs = null } = stem;
	const role = isWholeSong ? "master" : roleInShow(stem, song);
	return {
		role: role === "misc" ? "instrumental" : role,
		loudnessLufs,
		peakDbfs,
	};
}
