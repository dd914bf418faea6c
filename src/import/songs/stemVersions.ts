import { groupBy } from "../../core/groupBy.ts";
import { readWords } from "./nameWords.ts";
import { isBand } from "./rolesInSong.ts";
import { fileNameOf, folderOf } from "./songFolders.ts";
import { compareAge, readParts } from "./versionMarks.ts";

/** Two versions of a part differ less, two parts usually more. */
const SAME_LENGTH_SHARE = 0.97;
/** A new mix of the whole song can be faster, or lack a chorus. */
const SAME_SONG_SHARE = 0.5;
/** "Verse 2/Drums" may go on where "Verse 1/Drums" ends. */
const SECTION =
	/(?<!\p{L})(?:verse|strophe|chorus|refrain|bridge|intro|outro|part|teil|act|akt)[\s_-]*\d*\/$/iu;

interface StemFile {
	path: string;
	/** 0 where the file holds no sound that can be read; of compressed files, only the size is known. */
	durationSeconds?: number;
	fileSizeBytes?: number;
	role: string;
	muted?: boolean;
	isAdded?: boolean;
	isOwnPart?: boolean;
}

/** Two stems that may be the same part. */
interface Versions<Stem> {
	older: Stem;
	newer: Stem;
	isNamesake: boolean;
	/** Nothing but the mark of the version differs. */
	isMarked: boolean;
	isSure?: boolean;
}

/** "Drums" beside "Drums v2" and "Bass" beside "Bass (1)", which would sound twice, and a mix beside a new one. */
export function findOldVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	return new Set(findReplacements(stems).map(({ older }) => older));
}

/** The old versions, each with the stems that take its place. */
export function findReplacements<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	return findVersions(stems).filter(({ isSure }) => isSure);
}

/** Older stems of its name that have no other newer version. */
export function findReplacedBy<Stem extends StemFile>(newest: Stem, stems: readonly Stem[]): Stem[] {
	const namesakes = findVersions(stems).filter(({ isNamesake }) => isNamesake);
	const versions = [...groupBy(namesakes, ({ older }) => older)];
	return versions.flatMap(([older, pairs]) => (pairs.every(({ newer }) => newer === newest) ? older : []));
}

/** What sounds together with what may be a newer version of it, unless somebody has said that it is none. */
export function findDoubledVersions<Stem extends StemFile>(
	stems: readonly Stem[],
	silent: ReadonlySet<Stem>,
): Versions<Stem>[] {
	const isSounding = (stem: Stem) => !silent.has(stem);
	return findVersions(stems).filter(
		({ older, newer }) => isSounding(older) && isSounding(newer) && !newer.isOwnPart,
	);
}

/** The muted ones beside another version, which may have another tempo. */
export function findSilentVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	// Most songs have none, and are asked at every key.
	const versions = stems.some(({ muted }) => muted) ? findVersions(stems) : [];
	return new Set(versions.flatMap(({ older, newer }) => [older, newer].find(({ muted }) => muted) ?? []));
}

/**
 * A folder from which most of the song's roles were added again, under their names, holds a new mix. Under other names it
 * may hold one, and a single namesake may be a part of its own, unless it is marked as a version.
 */
function findVersions<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const audible = stems.filter(({ durationSeconds }) => durationSeconds !== 0);
	const areMost = (pairs: readonly Versions<Stem>[]) =>
		countRoles(pairs.map(({ older }) => older)) > countRoles(audible) / 2;
	const folders = groupBy(pairByAge(audible), ({ newer }) => folderOf(newer.path));
	return Array.from(folders).flatMap(([folder, pairs]) => {
		const inRole = pairs.filter(({ older, newer }) => older.role === newer.role);
		const namesakes = inRole.filter(({ isNamesake }) => isNamesake);
		const again = namesakes.filter(({ newer }) => newer.isAdded && !mayBeVerse(newer));
		if (areMost(again) && !SECTION.test(folder)) {
			const replaced = pairs.filter((pair) => pair.isNamesake && areAsLong(pair, SAME_SONG_SHARE));
			// Beside a faster mix, what that lacks is late.
			const doubtful = replaced.some((pair) => areAsLong(pair)) ? inRole : pairs;
			return [...doubtful, ...replaced.map(makeSure)];
		}
		const replaced = pairs.filter((pair) => pair.isMarked && areAsLong(pair) && !mayBeVerse(pair.newer));
		const doubtful = bringsBand(pairs) ? pairs : areMost(inRole) ? inRole : namesakes;
		return [...doubtful, ...replaced.map(makeSure)];
	});
}

/** The band that joins "Playback" and "Vox" may be the one in the playback. */
function bringsBand(pairs: readonly Versions<StemFile>[]): boolean {
	const before = new Set(pairs.map(({ older }) => older.role));
	return isBand(new Set(pairs.map(({ newer }) => newer.role))) && !before.has("Drums") && !before.has("Bass");
}

function makeSure<Stem>(versions: Versions<Stem>): Versions<Stem> {
	return { ...versions, isSure: true };
}

function countRoles(stems: readonly StemFile[]): number {
	return new Set(stems.map(({ role }) => role)).size;
}

/** Where no mark tells it, the newer one was added. What came together from several folders are several parts. */
function pairByAge<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const parts = readParts(stems.map(({ path }) => path));
	const named = stems.map((stem, index) => {
		const part = parts[index] ?? "";
		// Without its tempo and date. What is downloaded again gets a "(1)", where a second guitar has a "(2)".
		const { words } = readWords(fileNameOf(part).replace("(1)", ""));
		const name = words.map(({ key }) => key).join(" ");
		return { stem, part, name, addedFrom: stem.isAdded ? folderOf(stem.path) : null };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier) => {
			const isMarked = later.part === earlier.part;
			if (!isMarked && (!later.addedFrom || later.addedFrom === earlier.addedFrom)) return [];
			const isOlder = isMarked && compareAge(later.stem.path, earlier.stem.path) < 0;
			const [older, newer] = isOlder ? [later.stem, earlier.stem] : [earlier.stem, later.stem];
			return { older, newer, isMarked, isNamesake: later.name === earlier.name };
		}),
	);
}

/** Without "Vox V1", "Vox V2" is the second verse or the second version. */
function mayBeVerse({ path, role }: StemFile): boolean {
	return /V\d+\.\w+$/.test(path) && role.endsWith("Vocals");
}

function areAsLong({ older, newer }: Versions<StemFile>, share = SAME_LENGTH_SHARE): boolean {
	if (Boolean(older.durationSeconds) !== Boolean(newer.durationSeconds)) return true;
	const lengths = [older, newer].map((stem) => stem.durationSeconds || stem.fileSizeBytes || 0);
	return Math.min(...lengths) >= share * Math.max(...lengths);
}
