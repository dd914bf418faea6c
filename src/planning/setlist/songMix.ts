import { findCoveredMixes, findOnlyMusic } from "../../analysis/stems/fullMix.ts";
import type { StemRole } from "../../analysis/stems/stemRoles.ts";
import { extOf, isPlayable } from "../../core/text.ts";
import { nameAddedStems } from "../../import/songs/rolesInSong.ts";
import {
	findDoubledVersions,
	findOldVersions,
	findReplacedBy,
	findSilentVersions,
	findVersions,
} from "../../import/songs/stemVersions.ts";
import type { StemPair } from "../../import/songs/versionMarks.ts";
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
	return [...new Set(findDoubledVersions(song.stems, silentStems(song)).map(({ older }) => older))];
}

/** To be called when the user finds that all of them are parts of their own. */
export function keepDoubledStems(song: SetlistSong): void {
	for (const { ownPart } of findDoubledVersions(song.stems, silentStems(song))) ownPart.isOwnPart = true;
}

/** Gives the older versions that fall silent beside the new stems. These take over what the user has set for them. */
export function addToMix(song: SetlistSong, stems: readonly SetlistStem[]): SetlistStem[] {
	nameTogether(song, stems);
	const old = findOldVersions(song.stems);
	const spare = findSilentVersions(song.stems);
	song.stems.push(...stems);
	// Who has let "Drums" sound beside "Drums v2" keeps both. A mix may come in two parts, and only both together tell that
	// it is one.
	const isOpen = ({ older, newer }: StemPair<SetlistStem>) => stems.includes(newer) || !old.has(older);
	const versions = findVersions(song.stems.filter((stem) => !spare.has(stem))).filter(isOpen);
	// What is silent already silences nothing, but it tells that "Home/Verse 2" is more of "Home", whose last mix lies
	// elsewhere.
	const replacements = findVersions(song.stems).filter(
		(pair) => pair.isSure && isOpen(pair) && !spare.has(pair.older) && !spare.has(pair.newer),
	);
	const heirs = versions.filter(({ newer, isSuccessor }) => isSuccessor && stems.includes(newer));
	// Who sings live wants no singer in the new mix either. Who has muted all that it replaces has made room for it.
	const hasRoom = (replacements.length > 0 ? replacements : versions).every(({ older }) => older.muted);
	// Of several older versions, the last one tells.
	for (const { older, newer, isSure } of heirs) {
		const { muted, volumeDb, volumeDbSource } = older;
		// "Claps" beside muted "Percussion" are another part, but a new lead vocal is the same voice.
		if (!hasRoom && (isSure || older.role === "Main Vocals")) newer.muted = muted;
		if (volumeDbSource === "manual") Object.assign(newer, { volumeDb, volumeDbSource });
	}
	const replaced = replacements.map(({ older }) => older);
	for (const stem of replaced) stem.muted = true;
	return replaced;
}

/**
 * Beside its stems, "Home" turns out to be the whole song. Once the user has made "Lead" a guitar, it is one in the next
 * mix, too.
 */
function nameTogether({ name, stems }: SetlistSong, added: readonly SetlistStem[]): void {
	const paths = stems.map(({ path }) => path);
	const named = nameAddedStems(paths, { name, stems: [...stems, ...added] });
	for (const [index, stem] of stems.entries()) {
		const { role, isRoleGuessed } = named[index] ?? stem;
		if (stem.isRoleGuessed && !isRoleGuessed) Object.assign(stem, { role, isRoleGuessed });
		for (const other of added) {
			if (other.fileName !== stem.fileName || other.role !== role) continue;
			Object.assign(other, { role: stem.role, isRoleGuessed: stem.isRoleGuessed });
		}
	}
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
