import { groupBy } from "../../core/groupBy.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import { fileNameOf, folderOf, withoutExtension } from "./songFolders.ts";

/** "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)" and "Drums (1)", but "New Piano" is a sound. */
const VERSION =
	/[\s_/\\(-]+(?:v\d+(?:\.\d+)?(?![\p{L}\p{N}])|(?:old|neu|new|final)\d*(?=[\s_().v\d-]*(?:$|[/\\]))|(?<=\()\d+(?=\)$))\)?/giu;
/** Two versions of a part differ less, two parts usually more. */
const SAME_LENGTH_SHARE = 0.97;
/** A new mix of the whole song can be faster, or lack a chorus. */
const MIX_LENGTH_SHARE = 0.5;
const { compare } = new Intl.Collator("en", { numeric: true });

interface StemFile {
	path: string;
	/** 0 where the file holds no sound that can be read; of compressed files, only the size is known. */
	durationSeconds?: number;
	fileSizeBytes?: number;
	role?: string;
	muted?: boolean;
	/** It came later than the song's first stems. */
	isAdded?: boolean;
}

/** Two stems that sound as one part twice. */
interface Versions<Stem> {
	older: Stem;
	newer: Stem;
	/** Else they may be two parts. */
	isSure: boolean;
}

/**
 * "Drums" beside "Drums v2" and "Bass" beside "Bass (1)", which would sound twice, and a mix beside a new one. Each with
 * its newest version.
 */
export function findOldVersions<Stem extends StemFile>(stems: readonly Stem[]): Map<Stem, Stem> {
	const sure = findVersions(stems).filter(({ isSure }) => isSure);
	return new Map(sure.map(({ older, newer }) => [older, newer]));
}

/** The muted ones beside another that plays, and may have another tempo. */
export function findSilentVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	// Most songs have none, and are asked at every key.
	const pairs = stems.some(({ muted }) => muted) ? findVersions(stems) : [];
	const silent = pairs.flatMap(({ older, newer }) => {
		if (Boolean(older.muted) === Boolean(newer.muted)) return [];
		return older.muted ? older : newer;
	});
	return new Set(silent);
}

/** Those that play on top of what may be a newer version of them. */
export function findDoubledVersions<Stem extends StemFile>(stems: readonly Stem[]): Set<Stem> {
	const doubled = findVersions(stems).filter(({ older, newer }) => !older.muted && !newer.muted);
	return new Set(doubled.map(({ older }) => older));
}

function findVersions<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	return [...findNamesakes(stems), ...findOtherMix(stems)];
}

/**
 * Under other names, what came later may be a new mix, or what the song lacked. It is a mix if it has most of the song's
 * roles once more, or two of them in another length.
 */
function findOtherMix<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const first = stems.filter(({ isAdded }) => !isAdded);
	const later = stems.filter(({ isAdded }) => isAdded);
	const rolesOf = (some: readonly Stem[]) => new Set(some.map(({ role }) => role));
	return later.flatMap((newer) => {
		const newRoles = rolesOf(later.filter((stem) => areAsLong(stem, newer)));
		const countAgain = (some: readonly Stem[]) =>
			[...rolesOf(some)].filter((role) => newRoles.has(role)).length;
		const whole = first.filter((older) => areAsLong(older, newer, MIX_LENGTH_SHARE));
		const others = whole.filter((older) => !areAsLong(older, newer));
		const isMix = countAgain(whole) > rolesOf(first).size / 2 || countAgain(others) > 1;
		const replaced = whole.filter((older) => older.role === newer.role || others.includes(older));
		return isMix ? replaced.map((older) => ({ older, newer, isSure: false })) : [];
	});
}

/** One stem of another length or folder may be a part of its own, but several are a new mix. */
function findNamesakes<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const pairs = pairNamesakes(stems);
	const mixOf = ({ path }: Stem) => `${folderOf(path)} ${fileNameOf(path).match(VERSION)}`;
	const mixesOf = ({ older, newer }: Versions<Stem>) => `${mixOf(older)} ${mixOf(newer)}`;
	const mixes = groupBy(pairs, mixesOf);
	const versions = pairs.map((pair) => {
		const { older, newer } = pair;
		const replaced = new Set(mixes.get(mixesOf(pair))?.map((other) => other.newer.role));
		const isMix = replaced.size > 1 && !areNumbered(older, newer);
		const isReplaced = isMix || (older.muted === true && !newer.muted);
		return { ...pair, isSure: pair.isSure || (isReplaced && areAsLong(older, newer, MIX_LENGTH_SHARE)) };
	});
	return versions.filter(({ older, newer, isSure }) => isSure || older.role === newer.role);
}

/** Whether they lie in folders like "Part 1" and "Part 2", which may follow each other. */
function areNumbered(...stems: [StemFile, StemFile]): boolean {
	const [one = "", other = ""] = stems.map(({ path }) => folderOf(path).replace(VERSION, ""));
	return one !== other && one.replace(/\d+/g, "") === other.replace(/\d+/g, "");
}

function pairNamesakes<Stem extends StemFile>(stems: readonly Stem[]): Versions<Stem>[] {
	const parts = [...groupByPart(stems)];
	return parts.flatMap(([part, versions], index) => {
		// Of one delivery, equal names in several folders are several parts.
		const before = versions.every(({ isAdded }) => isAdded) ? parts.slice(0, index) : [];
		const elsewhere = before.flatMap(([other, stems]) =>
			fileNameOf(other) === fileNameOf(part) ? stems : [],
		);
		return sortByAge(versions).flatMap((newer, age, sorted) => [
			...elsewhere.map((older) => ({ older, newer, isSure: false })),
			...sorted.slice(0, age).map((older) => ({ older, newer, isSure: areAsLong(older, newer) })),
		]);
	});
}

function groupByPart<Stem extends StemFile>(stems: readonly Stem[]): Map<string, Stem[]> {
	const whole = stems.filter(({ durationSeconds }) => durationSeconds !== 0);
	const names = new Set(whole.map(nameOf));
	const partOf = (stem: Stem) => {
		const name = nameOf(stem);
		const part = name.replace(VERSION, "");
		// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
		const [, word = ""] = /.*(?<!\p{L})(\p{L}+)[\s_-]+V\d/u.exec(name) ?? [];
		const isCounted = /(?:\(\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = names.has(part) && names.has(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	};
	return groupBy(whole, partOf);
}

function nameOf({ path }: StemFile): string {
	return withoutExtension(path);
}

/** The newest last. What all have in common tells nothing, such as the folder "Show FINAL". */
function sortByAge<Stem extends StemFile>(versions: readonly Stem[]): Stem[] {
	const marksOf = (stem: Stem): string[] => nameOf(stem).toLowerCase().match(VERSION) ?? [];
	const [first = [], ...others] = versions.map(marksOf);
	const difference = first.findIndex((mark, index) => others.some((marks) => marks[index] !== mark));
	const ageOf = (stem: Stem) => {
		const marks = marksOf(stem).slice(difference < 0 ? first.length : difference);
		const version = marks.join(" ").replace(/[^a-z\d.]+/g, " ");
		const rank = version.includes("old") ? 0 : version.includes("final") ? 2 : 1;
		return `${rank}${version}`;
	};
	return versions.toSorted((a, b) => compare(ageOf(a), ageOf(b)));
}

function areAsLong(a: StemFile, b: StemFile, share = SAME_LENGTH_SHARE): boolean {
	if (Boolean(a.durationSeconds) !== Boolean(b.durationSeconds)) return true;
	const lengths = [a, b].map((stem) => stem.durationSeconds || stem.fileSizeBytes || 0);
	return Math.min(...lengths) >= share * Math.max(...lengths);
}
