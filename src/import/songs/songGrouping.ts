import { normalizeFileName } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import { UNKNOWN_SONG } from "./songDetector.ts";

/** What the merge reads of a stem. */
export interface GroupedStem {
	originalFileName: string;
	detectedRole: string;
	durationSeconds: number;
	sampleRate: number | null;
	channels: number | null;
	bitDepth: number | null;
}

/** The stems that share a song name. */
export interface ExactSongGroup<Stem extends GroupedStem = GroupedStem> {
	name: string;
	/** As users read it. */
	title: string;
	/** The song folder; only groups of one name meet across folders. */
	folder: string;
	/** Counts the songs that share a title in one folder. */
	version: number;
	/** Whether nothing but their length tells that these stems are one song. */
	restsOnLength: boolean;
	stems: Stem[];
}

export interface GroupHint {
	code: "merged_by_length" | "length_outlier";
	/** File names. */
	stems: string[];
}

export interface MergedSongGroup<Stem extends GroupedStem = GroupedStem> {
	songName: string;
	title: string;
	sourceNames: string[];
	stems: Stem[];
	confidence: "green" | "yellow";
	hints: GroupHint[];
}

export interface NameOptions {
	/** Words that recur through the whole import: the artist, a producer's tag, the year. */
	boilerplate?: ReadonlySet<string>;
}

export const DEFAULT_NAME_SIMILARITY_THRESHOLD = 0.85;
export const DURATION_RESCUE_TOLERANCE_MS = 20;
export const MIN_RESCUE_DURATION_SEC = 5;
export const DURATION_CONFIRM_TOLERANCE_MS = 150;
/** By which a mix may outlast the stems of its song. */
const LONGEST_TAIL_SECONDS = 5;

/** Joins groups of one song whose names are spelled differently, or whose length is all that they share. */
export function stage0MergeGroups<Stem extends GroupedStem>(
	groups: readonly ExactSongGroup<Stem>[],
): MergedSongGroup<Stem>[] {
	const byLength = new Set(groups.filter(({ restsOnLength }) => restsOnLength));
	const songs = joinAlike(groups, (a, b) => {
		if (a.version !== b.version || areBothComplete(a, b)) return false;
		if (areNamedAlike(a, b)) return true;
		// A length that a third song has too says nothing.
		const others = groups.filter((group) => group !== a && group !== b && group.folder === a.folder);
		if (!couldBeOneSong(a, b) || others.some((group) => hasRescueMatch(a.stems, group.stems))) return false;
		byLength.add(a).add(b);
		return true;
	});
	return songs.map((members) => {
		const stems = members.flatMap((group) => group.stems);
		const titled = members.filter(({ name }) => name !== UNKNOWN_SONG);
		const named = titled.length > 0 ? titled : members;
		const mostStems = Math.max(...named.map(countMusic));
		const hints = [
			hint("merged_by_length", members.some((group) => byLength.has(group)) ? stems : []),
			hint("length_outlier", lengthOutliers(stems)),
		].filter(({ stems }) => stems.length > 0);
		return {
			songName: pickCanonicalName(named)?.name ?? UNKNOWN_SONG,
			title:
				pickCanonicalName(named.filter((group) => countMusic(group) === mostStems))?.title ?? UNKNOWN_SONG,
			sourceNames: [...new Set(members.map(({ name }) => name))],
			stems,
			confidence: hints.length > 0 ? "yellow" : "green",
			hints,
		};
	});
}

/** The group with the shortest name. */
function pickCanonicalName<Group extends ExactSongGroup>(groups: readonly Group[]): Group | undefined {
	return groups.toSorted((a, b) => a.name.length - b.name.length || (a.name < b.name ? -1 : 1))[0];
}

/** Sets of items that are alike, directly or through others; the earliest item stands first. */
export function joinAlike<Item>(items: readonly Item[], areAlike: (a: Item, b: Item) => boolean): Item[][] {
	let sets: Item[][] = [];
	for (const item of items) {
		const alike = sets.filter((set) => set.some((other) => areAlike(other, item)));
		const [first = [], ...others] = alike;
		first.push(...others.flat(), item);
		sets = alike.length > 0 ? sets.filter((set) => !others.includes(set)) : [...sets, first];
	}
	return sets;
}

function hint(code: GroupHint["code"], stems: readonly GroupedStem[]): GroupHint {
	return { code, stems: [...new Set(stems.map((stem) => stem.originalFileName).filter(Boolean))] };
}

/** The roles of what leads the band. */
const TECHNICAL = ["Click", "LTC", "Guide Vocals"];

function musicIn({ stems }: ExactSongGroup): GroupedStem[] {
	return stems.filter(({ detectedRole }) => !TECHNICAL.includes(detectedRole));
}

function countMusic(group: ExactSongGroup): number {
	return musicIn(group).length;
}

/** The roles of finished songs, whether their names say so or nothing. */
const FINISHED = ["Master", "Backing Track", "MidHighs"];

/** Two groups with the same kinds of music are two songs, however alike their names ("Heartbeat", "Heartbeats"). */
function areBothComplete(a: ExactSongGroup, b: ExactSongGroup): boolean {
	const kindOf = ({ detectedRole }: GroupedStem) => (FINISHED.includes(detectedRole) ? "" : detectedRole);
	const [kinds, others] = [new Set(musicIn(a).map(kindOf)), new Set(musicIn(b).map(kindOf))];
	const shared = [...kinds].filter((kind) => others.has(kind)).length;
	return shared >= 3 || (shared === kinds.size && shared === others.size);
}

const slugOf = remembered((name) => normalizeForGroup(name));

/** One song may come in several folders; that of another evening has other lengths. */
function areNamedAlike(a: ExactSongGroup, b: ExactSongGroup): boolean {
	if (a.folder === b.folder)
		return slugSimilarity(slugOf(a.name), slugOf(b.name)) >= DEFAULT_NAME_SIMILARITY_THRESHOLD;
	return a.name === b.name && a.name !== UNKNOWN_SONG && haveLengthInCommon(a.stems, b.stems);
}

function haveLengthInCommon(a: readonly GroupedStem[], b: readonly GroupedStem[]): boolean {
	const [stems = [], others = []] = [a, b].map((all) => all.filter((stem) => stem.durationSeconds > 0));
	const isNear = (stem: GroupedStem) =>
		others.some((other) => differenceMs(stem, other.durationSeconds) <= LONGEST_TAIL_SECONDS * 1000);
	return stems.length === 0 || others.length === 0 || stems.some(isNear);
}

/**
 * Equally long, "Nachtfahrt Vox" and "Night Drive Drums" are one song, and "Home (Live)" is a stem of "Home". Across
 * folders, a song may come in two parts: "Home Stems 1.zip", "Home Stems 2.zip".
 */
function couldBeOneSong(a: ExactSongGroup, b: ExactSongGroup): boolean {
	const [name, other] = [a, b].map(({ name }) => name.replace(/\d+/g, "").trim());
	const roles = new Set(a.stems.map((stem) => stem.detectedRole));
	return (
		(a.folder === b.folder || name === other) &&
		(a.name.startsWith(b.name) ||
			b.name.startsWith(a.name) ||
			!b.stems.some((stem) => roles.has(stem.detectedRole))) &&
		hasRescueMatch(a.stems, b.stems)
	);
}

function hasRescueMatch(a: readonly GroupedStem[], b: readonly GroupedStem[]): boolean {
	const formatOf = ({ sampleRate, channels, bitDepth }: GroupedStem) =>
		[sampleRate, channels, bitDepth].map((value) => value || 0).join("/");
	return a.some((stem) =>
		b.some(
			(other) =>
				stem.durationSeconds >= MIN_RESCUE_DURATION_SEC &&
				differenceMs(stem, other.durationSeconds) <= DURATION_RESCUE_TOLERANCE_MS &&
				formatOf(stem) === formatOf(other) &&
				formatOf(stem) !== "0/0/0",
		),
	);
}

function differenceMs(stem: GroupedStem, seconds: number): number {
	return Math.abs(stem.durationSeconds - seconds) * 1000;
}

/** The stems whose length stands out from the song's. */
function lengthOutliers<Stem extends GroupedStem>(stems: readonly Stem[]): Stem[] {
	const measured = stems.filter((stem) => stem.durationSeconds > 0);
	const lengths = measured.map((stem) => stem.durationSeconds).sort((a, b) => a - b);
	const dominant = lengths[Math.floor(lengths.length / 2)] ?? 0;
	return measured.filter((stem) => differenceMs(stem, dominant) > DURATION_CONFIRM_TOLERANCE_MS);
}

/** What tells one song's name from another's. Role words stay: "Drum Song" is not "Bass Song". */
export function normalizeForGroup(songName: string, { boilerplate = new Set() }: NameOptions = {}): string {
	const all = tokenize(songName);
	const own = all.filter((token) => !boilerplate.has(token) && !isYearToken(token));
	if (own.length > 1 && isShortNumberToken(own[0] ?? "")) own.shift();
	return (own.length > 0 ? own : all).join("");
}

/** From 0 to 1. */
export function slugSimilarity(a: string, b: string): number {
	// "Medley 1" is not "Medley 2".
	const [numberA, numberB] = [a, b].map((slug) => slug.replace(/\D+/g, " ").trim());
	return !a || !b || (numberA && numberB && numberA !== numberB) ? 0 : ratio(a, b);
}

export function tokenize(text: string): string[] {
	return normalizeFileName(text)
		.split(/[^\p{L}\p{M}\p{N}]+/u)
		.filter(Boolean);
}

export function isYearToken(token: string): boolean {
	return /^(?:19|20)\d\d$/.test(token);
}

export function isShortNumberToken(token: string): boolean {
	return /^\d\d?$/.test(token);
}

/** 1 for equal texts, 0 for texts without a common letter. */
export function ratio(a: string, b: string): number {
	const longer = Math.max(a.length, b.length);
	return longer === 0 ? 1 : 1 - levenshtein(a, b) / longer;
}

/** The number of letters to insert, delete or replace. */
export function levenshtein(a: string, b: string): number {
	let row = Array.from({ length: b.length + 1 }, (_, index) => index);
	for (let i = 1; i <= a.length; i += 1) {
		const next = [i];
		for (let j = 1; j <= b.length; j += 1) {
			const replaced = (row[j - 1] ?? 0) + (a[i - 1] === b[j - 1] ? 0 : 1);
			next.push(Math.min(replaced, (row[j] ?? 0) + 1, (next[j - 1] ?? 0) + 1));
		}
		row = next;
	}
	return row[b.length] ?? 0;
}
