import { findCoveredMixes, findOnlyMusic } from "../../analysis/stems/fullMix.ts";
import { extOf, isPlayable } from "../../core/text.ts";
import { findOldVersions, findSilentVersions } from "../../import/songs/stemVersions.ts";
import { roleInShow } from "./roleInShow.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";
import { musicStems } from "./songsToAnalyse.ts";

/** Where a fader is at its lower end, and the stem not heard. */
export const LOWEST_DB = -60;

/** What sounds when the song is played as one file. */
export function stemsInMix(song: SetlistSong): SetlistStem[] {
	const silent = silentStems(song);
	return musicStems(song.stems).filter((stem) => {
		const { volumeDb = 0 } = stem;
		return isPlayableStem(stem) && !silent.has(stem) && volumeDb > LOWEST_DB;
	});
}

/** Whether the set can play the format. */
export function isPlayableStem({ path, fileName }: SetlistStem): boolean {
	return isPlayable(extOf(path || fileName));
}

/** Those that the user muted, and full mixes beside the instruments that they hold. */
export function silentStems(song: SetlistSong): Set<SetlistStem> {
	return new Set([...song.stems.filter(({ muted }) => muted), ...coveredMixes(song)]);
}

/**
 * Stems that come or go: an older version is silent from when a newer one is here until it has gone. Gives those that
 * fell silent.
 */
export function changeVersions(song: SetlistSong, change: () => void): SetlistStem[] {
	const present = new Set(song.stems);
	const before = findOldVersions(song.stems);
	change();
	const old = findOldVersions(song.stems);
	for (const stem of before.keys()) if (!old.has(stem) && stem.muted) stem.muted = undefined;
	// What the user has set beside the newest version stays.
	const isSet = (stem: SetlistStem) => before.has(stem) || stem.muted !== undefined;
	const replaced = [...old].flatMap(([stem, newest]) =>
		stem.muted || (present.has(newest) && isSet(stem)) ? [] : stem,
	);
	for (const stem of replaced) stem.muted = true;
	return replaced;
}

/** Where a stem's fader stands in the set: at 0 dB, where the mix is off and nobody moved it. */
export function levelInShow({ volumeDb = 0, volumeDbSource }: SetlistStem, autoMixStems: boolean): number {
	return volumeDbSource === "auto" && !autoMixStems ? 0 : volumeDb;
}

/** Null until somebody sets it. What is only guessed to be a full mix may be all that carries the song. */
export function muteOf({ muted, isRoleGuessed }: SetlistStem): boolean | null {
	return muted ?? (isRoleGuessed ? false : null);
}

/** They are silent until the user sets their mute. */
export function coveredMixes(song: SetlistSong): SetlistStem[] {
	return findCoveredMixes(partsOf(song)).map(({ stem }) => stem);
}

/** The stem that is the whole song, if one is, with its silent versions: each of them plays alone. */
export function onlyMusicOf(song: SetlistSong): SetlistStem[] {
	const silent = findSilentVersions(song.stems);
	const parts = partsOf(song).filter(({ stem }) => !silent.has(stem));
	const music = findOnlyMusic(parts, findCoveredMixes(parts));
	return music ? [music.stem, ...silent] : [];
}

function partsOf(song: SetlistSong) {
	return song.stems
		.filter(isPlayableStem)
		.map((stem) => ({ stem, role: roleInShow(stem, song), muted: muteOf(stem) }));
}
