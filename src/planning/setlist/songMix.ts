import { findCoveredMixes, findOnlyMusic } from "../../analysis/stems/fullMix.ts";
import type { StemRole } from "../../analysis/stems/stemRoles.ts";
import { extOf, isPlayable } from "../../core/text.ts";
import {
	findDoubledVersions,
	findOldVersions,
	findReplacedBy,
	findSilentVersions,
} from "../../import/songs/stemVersions.ts";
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

/** Those that are silent because others play the same: nobody misses them. */
export function spareStems(song: SetlistSong): Set<SetlistStem> {
	return new Set([...coveredMixes(song), ...findSilentVersions(song.stems)]);
}

/**
 * Silent ones whose end nobody waits for: older versions, and full mixes beside the drums of their song. Without drums, a
 * band may play on to the click up to the end of its mix.
 */
export function mixesWithoutEnd(song: SetlistSong): Set<SetlistStem> {
	const silent = silentStems(song);
	const isIn = (role: StemRole) => (stem: SetlistStem) => roleInShow(stem, song) === role;
	const hasDrums = song.stems.some((stem) => !silent.has(stem) && isIn("drums")(stem));
	const mixes = hasDrums ? [...silent].filter(isIn("master")) : [];
	return new Set([...findSilentVersions(song.stems), ...mixes]);
}

/** Those that sound together with what may be a newer version of them. */
export function doubledStems(song: SetlistSong): SetlistStem[] {
	return findDoubledVersions(song.stems, silentStems(song)).map(({ older }) => older);
}

/** To be called when the user finds that all of them are parts of their own. */
export function keepDoubledStems(song: SetlistSong): void {
	for (const { newer } of findDoubledVersions(song.stems, silentStems(song))) newer.isOwnPart = true;
}

/** Gives the older versions that fall silent beside the new stems. */
export function addToMix(song: SetlistSong, stems: readonly SetlistStem[]): SetlistStem[] {
	const old = findOldVersions(song.stems);
	song.stems.push(...stems);
	const replaced = [...findOldVersions(song.stems)].filter((stem) => !old.has(stem) && !stem.muted);
	for (const stem of replaced) stem.muted = true;
	return replaced;
}

/** An older version sounds again once the newer one has gone. */
export function removeFromMix(song: SetlistSong, removed: SetlistStem): void {
	const replaced = removed.muted ? [] : findReplacedBy(removed, song.stems);
	song.stems = song.stems.filter((stem) => stem !== removed);
	for (const stem of replaced) if (stem.muted) stem.muted = undefined;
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
