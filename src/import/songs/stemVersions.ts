import { groupBy } from "../../core/groupBy.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import { fileNameOf, folderOf, withoutExtension } from "./songFolders.ts";

/** "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)" and "Drums (1)", but "New Piano" is a sound. */
const VERSION =
	/[\s_/\\(-]+(?:v\d+(?:\.\d+)?(?![\p{L}\p{N}])|(?:old|neu|new|final)\d*(?=[\s_().v\d-]*(?:$|[/\\]))|(?<=\()\d+(?=\)$))\)?/giu;
/** Two versions of a part differ less, two parts usually more. */
const SAME_LENGTH_SHARE = 0.97;
/** A new mix of the whole song can be faster, or lack a chorus. */
const SAME_SONG_SHARE = 0.5;
/** "Verse 2/Drums" may go on where "Verse 1/Drums" ends. */
const SECTION =
	/(?<!\p{L})(?:verse|strophe|chorus|refrain|bridge|intro|outro|part|teil|act|akt)[\s_-]*\d*\/$/iu;
const { compare } = new Intl.Collator("en", { numeric: true });

interface StemFile {
	path: string;
	/** 0 where the file holds no sound that can be read; of compressed files, only the size is known. */
	durationSeconds?: number;
	fileSizeBytes?: number;
	role: string;
	muted?: boolean;
	isAdded?: boolean;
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
	const sure = findVersions(stems).filter(({ isSure }) => isSure);
	return new Set(sure.map(({ older }) => older));
}

/** Those that have no newer version of their name but this one. */
export function findReplacedBy<Stem extends StemFile>(newest: Stem, stems: readonly Stem[]): Stem[] {
	const namesakes = findVersions(stems).filter(({ isNamesake }) => isNamesake);
	const versions = [...groupBy(namesakes, ({ older }) => older)];
	return versions.flatMap(([older, pairs]) => (pairs.every(({ newer }) => newer === newest) ? older : []));
}

/** Those that sound together with what may be a newer version of them. */
export function findDoubledVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	const doubled = findVersions(stems).filter(({ older, newer }) => !older.muted && !newer.muted);
	return new Set(doubled.map(({ older }) => older));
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
			const doubtful = replaced.some((pair) => areAsLong(pair)) ? namesakes : pairs;
			return [...doubtful, ...replaced.map(makeSure)];
		}
		const replaced = pairs.filter((pair) => pair.isMarked && areAsLong(pair) && !mayBeVerse(pair.newer));
		return [...(areMost(inRole) ? inRole : namesakes), ...replaced.map(makeSure)];
	});
}

function makeSure<Stem>(versions: Versions<Stem>): Versions<Stem> {
	return { ...versions, isSure: true };
}

function countRoles(stems: readonly StemFile[]): number {
	return new Set(stems.map(({ role }) => role)).size;
}

/** Where no mark tells it, the newer one was added. What came together from several folders are several parts. */
function pairByAge<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const parts = readParts(stems.map(({ path }) => withoutExtension(path)));
	const named = stems.map((stem, index) => {
		const part = parts[index] ?? "";
		return { stem, part, name: fileNameOf(part), addedFrom: stem.isAdded ? folderOf(stem.path) : null };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier) => {
			const isMarked = later.part === earlier.part;
			if (!isMarked && (!later.addedFrom || later.addedFrom === earlier.addedFrom)) return [];
			const isOlder = isMarked && compareAge(later.stem, earlier.stem) < 0;
			const [older, newer] = isOlder ? [later.stem, earlier.stem] : [earlier.stem, later.stem];
			return { older, newer, isMarked, isNamesake: later.name === earlier.name };
		}),
	);
}

/** What stems are called without the marks of their versions. */
function readParts(names: readonly string[]): string[] {
	const all = new Set(names);
	return names.map((name) => {
		const part = name.replace(VERSION, "");
		// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
		const [, word = ""] = /(?<=(?<!\p{L})(\p{L}+)[\s_-]+)V\d(?!.*V\d)/u.exec(name) ?? [];
		const isCounted = /(?:\(\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = all.has(part) && all.has(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	});
}

/** Without "Vox V1", "Vox V2" is the second verse or the second version. */
function mayBeVerse({ path, role }: StemFile): boolean {
	return /V\d+\.\w+$/.test(path) && role.endsWith("Vocals");
}

/** Below 0 if the first is older. What both have in common tells nothing, such as the folder "Show FINAL". */
function compareAge(stem: StemFile, other: StemFile): number {
	const marksOf = ({ path }: StemFile): string[] => withoutExtension(path).toLowerCase().match(VERSION) ?? [];
	const [marks, otherMarks] = [marksOf(stem), marksOf(other)];
	const difference = marks.findIndex((mark, index) => mark !== otherMarks[index]);
	const ageOf = (all: readonly string[]) => {
		const different = all.slice(difference < 0 ? marks.length : difference);
		const version = different.join(" ").replace(/[^a-z\d.]+/g, " ");
		const rank = version.includes("old") ? 0 : version.includes("final") ? 2 : 1;
		return `${rank}${version}`;
	};
	return compare(ageOf(marks), ageOf(otherMarks));
}

function areAsLong({ older, newer }: Versions<StemFile>, share = SAME_LENGTH_SHARE): boolean {
	if (Boolean(older.durationSeconds) !== Boolean(newer.durationSeconds)) return true;
	const lengths = [older, newer].map((stem) => stem.durationSeconds || stem.fileSizeBytes || 0);
	return Math.min(...lengths) >= share * Math.max(...lengths);
}
