import { groupBy } from "../../core/groupBy.ts";
import { isBand, isPlayback } from "./rolesInSong.ts";
import { fileNameOf, folderOf } from "./songFolders.ts";
import { findUnused, pairByAge, type StemPair } from "./versionMarks.ts";

/** Two versions of a part differ less, two parts usually more. */
const SAME_LENGTH_SHARE = 0.97;
/** A new mix of the whole song can be faster, or lack a chorus. */
const SAME_SONG_SHARE = 0.5;
/** "Playback L", "Playback 2" and "Backing" may each be a part of the song. */
const PART = /(?<![\p{L}\p{N}])(?:\d+|\p{L}|left|right|links|rechts|backing)(?![\p{L}\p{N}])/iu;
/** What whole songs are called, the best first. */
const WHOLE_ROLES = ["Backing Track", "MidHighs", "Master"];
const DRAFT = /demo|rough|refer|original/i;

interface StemFile {
	path: string;
	/** 0 where the file holds no sound that can be read; of compressed files, only the size is known. */
	durationSeconds?: number;
	fileSizeBytes?: number;
	role: string;
	isRoleGuessed?: boolean;
	muted?: boolean;
	isAdded?: boolean;
	isOwnPart?: boolean;
}

/** Two stems that may be the same part. */
interface VersionPair<Stem> extends StemPair<Stem> {
	isSure: boolean;
	/** What the older one plays, the newer one plays in its mix, as far as names and roles tell. */
	isSuccessor: boolean;
	/** If they are two parts, the one that is none of the other's mix. */
	ownPart: Stem;
}

/** "Drums" beside "Drums v2" and "Bass" beside "Bass (1)", which would sound twice, and a mix beside a new one. */
export function findOldVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	const old = new Set(findUnused(stems));
	// "v2", "new" and a date may each be newer than another of them, but one has to sound.
	for (const { older, newer, isSure } of findVersions(stems)) if (isSure && !old.has(newer)) old.add(older);
	return old;
}

/**
 * A song has one playback: beside "Home (Accompaniment)", "Home (Split Track)" is a full mix like "Home (Demo)". Where no
 * stem is named, compressed files are whole songs.
 */
export function nameOtherMixes(stems: readonly StemFile[]): void {
	const sounding = stems.filter(({ muted }) => !muted);
	const music = sounding.filter(({ role }) => !role.endsWith("Vocals"));
	const areSongs = music.length === sounding.length && music.some(isWholeMix);
	const rankOf = ({ role, path }: StemFile) =>
		WHOLE_ROLES.indexOf(role) + (DRAFT.test(fileNameOf(path)) ? 1 : 0);
	const [playback, ...others] = music.toSorted((a, b) => rankOf(a) - rankOf(b));
	if (!playback || others.length === 0) return;
	const isSong = (stem: StemFile) =>
		(isWholeMix(stem) || (areSongs && stem.isRoleGuessed && stem.durationSeconds === undefined)) &&
		areAsLong(stem, playback, SAME_SONG_SHARE) &&
		!PART.test(fileNameOf(stem.path));
	if (!music.every(isSong)) return;
	if (playback.role === "Master") playback.role = "Backing Track";
	for (const mix of others) Object.assign(mix, { role: "Master", isRoleGuessed: false });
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
): VersionPair<Stem>[] {
	const isSounding = (stem: Stem) => !silent.has(stem);
	return findVersions(stems).filter(({ older, newer }) => isSounding(older) && isSounding(newer));
}

/**
 * The muted ones beside another version, which may have another tempo. What is played on stage has none, and counts until
 * the song is arranged anew.
 */
export function findSilentVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	// Most songs have none, and are asked at every key.
	const versions = stems.some(({ muted }) => muted) ? findVersions(stems) : [];
	const successions = versions.filter(({ isSuccessor }) => isSuccessor);
	const isArrangedAnew = successions.some(({ older, newer }) => !areAsLong(older, newer));
	return new Set(
		(isArrangedAnew ? versions : successions).flatMap(({ older, newer }) => {
			if (older.muted) return older;
			return newer.muted && newer.role === older.role ? newer : [];
		}),
	);
}

/**
 * Asks of each folder that brought stems: could they be another mix of the song? What that mix lacks, or calls otherwise,
 * may still play from the last one.
 */
export function findVersions<Stem extends StemFile>(stems: readonly Stem[]): VersionPair<Stem>[] {
	const audible = stems.filter(({ durationSeconds }) => durationSeconds !== 0);
	const open = pairByAge(audible).filter(({ newer }) => !newer.isOwnPart);
	return [...groupBy(open, ({ song }) => song).values()].flatMap((found) => {
		const pairs = isWholeAgain(found) ? found.map((pair) => ({ ...pair, isNamesake: true })) : found;
		const isMix = isNewMix(pairs);
		const mayBeMix = isMix || mayBeNewMix(pairs);
		const replaced = new Set(pairs.filter((pair) => takesPlace(pair, isMix)));
		const placed = new Set([...replaced].map(({ newer }) => newer));
		// Doubles and a second verse succeed nothing.
		const isMore = ({ isWithin, newer }: StemPair<Stem>) => isWithin || mayBeVerse(newer);
		const successions = new Set(findSuccessions(pairs.filter((pair) => replaced.has(pair) || !isMore(pair))));
		const isDoubtful = (pair: StemPair<Stem>) => {
			// Of two guitars, a new mix replaces the one that was there first.
			if (pair.older.isOwnPart) return pair.isNamesake && !placed.has(pair.newer);
			return pair.isNamesake || (mayBeMix && !(isMix && staysBeside(pair)));
		};
		return pairs.flatMap((pair) => {
			const isSure = replaced.has(pair);
			const isSuccessor = successions.has(pair);
			const ownPart = isMix && !pair.isNamesake ? pair.older : pair.newer;
			// Three mixes make thousands of pairs, which are asked for at every key: copies would take four times as long.
			return isSure || isDoubtful(pair) ? Object.assign(pair, { isSure, isSuccessor, ownPart }) : [];
		});
	});
}

/**
 * By their names or, in another folder, where each is the only one of its role that is left: "New/Vox" succeeds
 * "Old/Lead", but in one folder they are two singers.
 */
function findSuccessions<Pair extends StemPair<StemFile>>(pairs: readonly Pair[]): Pair[] {
	const named = pairs.filter(({ isNamesake }) => isNamesake);
	const left = pairs.filter(
		({ older, newer }) =>
			older.role === newer.role &&
			isWholeMix(older) === isWholeMix(newer) &&
			folderOf(older.path) !== folderOf(newer.path) &&
			!named.some((pair) => pair.older === older || pair.newer === newer),
	);
	const isOnly = ({ older, newer }: Pair) =>
		left.every((pair) => (pair.older === older) === (pair.newer === newer));
	return [...named, ...left.filter(isOnly)];
}

/** "Home Master" is the next mix of a song that is one file, whatever that is called. */
function isWholeAgain(pairs: readonly StemPair<StemFile>[]): boolean {
	const sounding = new Set(pairs.map(({ older }) => older).filter(({ muted }) => !muted));
	const areWhole = ({ older, newer }: StemPair<StemFile>) =>
		newer.role === "Master" && (older.isRoleGuessed || isWholeMix(older));
	return sounding.size <= 1 && pairs.every(areWhole);
}

/** Most of the song comes again under the same names. What lies within the song's own folder may be more of it. */
function isNewMix(pairs: readonly StemPair<StemFile>[]): boolean {
	const namesakes = pairs.filter(
		({ isNamesake, newer }) => isNamesake && newer.isAdded && !mayBeVerse(newer),
	);
	// "Home/Doubles" adds to "Home", but of "Home/Tim/Playback" and "Home/Playback", one is enough.
	const additions = new Set(namesakes.filter(({ isWithin }) => isWithin).map(({ newer }) => newer));
	const again = namesakes.filter(
		({ isMarked, newer }) => isMarked || !additions.has(newer) || isWholeMix(newer),
	);
	const rolesBefore = (some: readonly StemPair<StemFile>[]) => rolesOf(some.map(({ older }) => older));
	return rolesBefore(again).size > rolesBefore(pairs).size / 2;
}

/** Most of the song comes under other names, or all of it as one playback, or the band that was in that. */
function mayBeNewMix(pairs: readonly StemPair<StemFile>[]): boolean {
	const before = pairs.map(({ older }) => older);
	const added = [...new Set(pairs.map(({ newer }) => newer))];
	const named = added.filter(({ isRoleGuessed }) => !isRoleGuessed);
	const [had, brought] = [rolesOf(before), rolesOf(named)];
	// What nobody can name may be any of them.
	const again = [...had].filter((role) => brought.has(role)).length + added.length - named.length;
	const isInOne = (isBand(brought) && before.some(isWholeMix)) || (isBand(had) && named.some(isWholeMix));
	return again > had.size / 2 || isInOne;
}

function takesPlace(pair: StemPair<StemFile>, isMix: boolean): boolean {
	const { older, newer, isMarked, isNamesake } = pair;
	// Who has kept "Gtr" beside another guitar still wants "Gtr v2" in its place.
	if (older.isOwnPart && !isMarked) return false;
	return isMix
		? isNamesake && areAsLong(older, newer, SAME_SONG_SHARE)
		: isMarked && areAsLong(older, newer) && !mayBeVerse(newer);
}

/** "Vox" stays as it was when "Drums v2" and "Bass v2" come to its folder. */
function staysBeside({ older, newer }: StemPair<StemFile>): boolean {
	return folderOf(older.path) === folderOf(newer.path) && areAsLong(older, newer);
}

/** Without "Vox V1", "Vox V2" is the second verse or the second version. */
function mayBeVerse({ path, role }: StemFile): boolean {
	return /V\d+\.\w+$/.test(path) && role.endsWith("Vocals");
}

function rolesOf(stems: readonly StemFile[]): Set<string> {
	return new Set(stems.map(({ role }) => role));
}

/** One whose role is only guessed is none. */
function isWholeMix({ role, path }: StemFile): boolean {
	return role === "Master" || isPlayback(role, fileNameOf(path));
}

function areAsLong(stem: StemFile, other: StemFile, share = SAME_LENGTH_SHARE): boolean {
	if (Boolean(stem.durationSeconds) !== Boolean(other.durationSeconds)) return true;
	const lengths = [stem, other].map((file) => file.durationSeconds || file.fileSizeBytes || 0);
	return Math.min(...lengths) >= share * Math.max(...lengths);
}
