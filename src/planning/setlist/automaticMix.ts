import { proposeStemLevels } from "../../analysis/mix/stemLevels.ts";
import { aggregateSongLoudness } from "../../analysis/songs/audioResultAggregator.ts";
import type { StemRole } from "../../analysis/stems/stemRoles.ts";
import { roleInShow } from "./roleInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { onlyMusicOf, silentStems, spareStems } from "./songMix.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** Sets the start level of every stem, save those that the user set by hand. It needs the song's loudness. */
export function applyAutoMixToSongStems(song: SetlistSong): void {
	const { stems, integratedLufs } = song;
	if (integratedLufs === undefined) return;
	const onlyMusic = onlyMusicOf(song);
	const spare = spareStems(song);
	const measured = stems.map((stem) => {
		const { loudnessLufs = null, peakDbfs = null } = stem;
		return {
			role: autoMixCanonicalRole(stem, song),
			loudnessLufs,
			peakDbfs,
			isOnlyMusic: onlyMusic.includes(stem),
			isSpare: spare.has(stem),
		};
	});
	for (const [index, { volumeDb, warning }] of proposeStemLevels(integratedLufs, measured).entries()) {
		const stem = stems[index];
		if (!stem) continue;
		stem.volumeDbAuto = volumeDb;
		if (stem.volumeDbSource === "manual") continue;
		stem.volumeDb = volumeDb;
		stem.volumeDbSource = "auto";
		stem.volumeDbWarning = warning;
	}
}

/** How much louder it makes the song, in dB. Whoever moves a fader by hand wants to hear that. */
export function gainOfAutoMix(song: SetlistSong): number {
	const silent = silentStems(song);
	const stems = musicStems(song.stems).filter((stem) => !silent.has(stem));
	const loudnessAt = (levelOf: (stem: SetlistStem) => number) => {
		const levels = stems.map((stem) => ({
			integratedLufs: (stem.loudnessLufs ?? Number.NaN) + levelOf(stem),
		}));
		return aggregateSongLoudness(levels).integratedLufs ?? 0;
	};
	return loudnessAt(({ volumeDbAuto = 0 }) => volumeDbAuto) - loudnessAt(() => 0);
}

/** What nobody could name is some instrument. */
function autoMixCanonicalRole(stem: SetlistStem, song: SetlistSong): StemRole {
	const role = roleInShow(stem, song);
	return role === "misc" ? "instrumental" : role;
}
