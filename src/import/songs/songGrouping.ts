import { groupBy } from "../../core/groupBy.ts";
import { normalizeFileName } from "../../core/text.ts";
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

/** Joins groups of one song whose names are spelled differently. */
export function stage0MergeGroups<Stem extends GroupedStem>(
	groups: readonly ExactSongGroup<Stem>[],
): MergedSongGroup<Stem>[] {
	const slugs = new Map(groups.map((group) => [group, normalizeForGroup(group.name)]));
	const byLength = new Set(groups.filter(({ restsOnLength }) => restsOnLength));
	const songs = joinAlike(groups, (a, b) => {
		if (a.folder !== b.folder && withoutNumbers(a.name) !== withoutNumbers(b.name)) return false;
		if (a.version !== b.version || areBothComplete(a, b)) return false;
		// One song may come in several folders; that of another evening has other lengths.
		if (a.folder !== b.folder && haveOtherLengths(a.stems, b.stems)) return false;
		const similarity = slugSimilarity(slugs.get(a) ?? "", slugs.get(b) ?? "");
		const areNamedAlike =
			a.folder === b.folder
				? similarity >= DEFAULT_NAME_SIMILARITY_THRESHOLD
				: a.name === b.name && a.name !== UNKNOWN_SONG;
		if (areNamedAlike) return true;
		if (!couldBeOneSong(a, b) || !hasRescueMatch(a.stems, b.stems)) return false;
		// A length that a third song has too says nothing.
		const others = groups.filter((group) => group !== a && group !== b && group.folder === a.folder);
		if (others.some((group) => hasRescueMatch(a.stems, group.stems))) return false;
		byLength.add(a).add(b);
		return true;
	});
	return songs.map((members) => {
		const stems = members.flatMap((group) => group.stems);
		const canonical = pickCanonicalName(members);
		const usual = pickCanonicalName(members, ({ stems }) => -stems.filter(isMusic).length);
		const hints = [
			hint("merged_by_length", members.some((group) => byLength.has(group)) ? stems : []),
			hint("length_outlier", lengthOutliers(stems)),
		].filter(({ stems }) => stems.length > 0);
		return {
			songName: canonical.name,
			title: usual.title,
			sourceNames: [...new Set(members.map(({ name }) => name))],
			stems,
			confidence: hints.length > 0 ? "yellow" : "green",
			hints,
		};
	});
}

/** Sets of items that are alike, directly or through others; the earliest item stands first. */
export function joinAlike<Item>(items: readonly Item[], areAlike: (a: Item, b: Item) => boolean): Item[][] {
	const leaders = items.map((_, index) => index);
	items.forEach((item, i) => {
		for (let j = i + 1; j < items.length; j += 1) {
			if (!areAlike(item, items[j] as Item)) continue;
			const [a = i, b = j] = [leaders[i], leaders[j]];
			leaders.forEach((leader, index) => {
				if (leader === Math.max(a, b)) leaders[index] = Math.min(a, b);
			});
		}
	});
	return [...groupBy(items.keys(), (index) => leaders[index]).values()].map((set) =>
		set.map((index) => items[index] as Item),
	);
}

/** A song may come in two parts: "Home Stems 1.zip", "Home Stems 2.zip". */
function withoutNumbers(name: string): string {
	return name.replace(/\d+/g, "").trim();
}

function hint(code: GroupHint["code"], stems: readonly GroupedStem[]): GroupHint {
	return { code, stems: [...new Set(stems.map((stem) => stem.originalFileName).filter(Boolean))] };
}

/** The roles of what leads the band. */
const TECHNICAL = ["Click", "LTC", "Guide Vocals"];

function isMusic({ detectedRole }: GroupedStem): boolean {
	return !TECHNICAL.includes(detectedRole);
}

/** The roles of finished songs, whether their names say so or nothing. */
const FINISHED = ["Master", "Backing Track", "MidHighs"];

/** Two groups with the same kinds of music are two songs, however alike their names ("Heartbeat", "Heartbeats"). */
function areBothComplete(a: ExactSongGroup, b: ExactSongGroup): boolean {
	const kindOf = ({ detectedRole }: GroupedStem) => (FINISHED.includes(detectedRole) ? "" : detectedRole);
	const [rolesA, rolesB] = [a, b].map(({ stems }) => new Set(stems.filter(isMusic).map(kindOf)));
	if (!rolesA || !rolesB) return false;
	const shared = [...rolesA].filter((role) => rolesB.has(role)).length;
	return shared >= 3 || (shared === rolesA.size && shared === rolesB.size);
}

function haveOtherLengths(a: readonly GroupedStem[], b: readonly GroupedStem[]): boolean {
	const [lengthsA = [], lengthsB = []] = [a, b].map((stems) =>
		stems.map(({ durationSeconds }) => durationSeconds).filter((seconds) => seconds > 0),
	);
	const isNearB = (seconds: number) =>
		lengthsB.some((other) => Math.abs(other - seconds) <= LONGEST_TAIL_SECONDS);
	return lengthsA.length > 0 && lengthsB.length > 0 && !lengthsA.some(isNearB);
}

/** Equal length alone joins nothing: songs of a show are often cut to the same length. */
function couldBeOneSong(a: ExactSongGroup, b: ExactSongGroup): boolean {
	const roles = new Set(a.stems.map((stem) => stem.detectedRole));
	return (
		a.name.startsWith(b.name) ||
		b.name.startsWith(a.name) ||
		!b.stems.some((stem) => roles.has(stem.detectedRole))
	);
}

function hasRescueMatch(a: readonly GroupedStem[], b: readonly GroupedStem[]): boolean {
	const isMeasured = (stem: GroupedStem) =>
		stem.durationSeconds >= MIN_RESCUE_DURATION_SEC && fingerprint(stem) !== "0/0/0";
	return a.some(
		(stem) =>
			isMeasured(stem) &&
			b.some(
				(other) =>
					isMeasured(other) &&
					fingerprint(other) === fingerprint(stem) &&
					differenceMs(stem, other.durationSeconds) <= DURATION_RESCUE_TOLERANCE_MS,
			),
	);
}

function fingerprint({ sampleRate, channels, bitDepth }: GroupedStem): string {
	return `${sampleRate ?? 0}/${channels ?? 0}/${bitDepth ?? 0}`;
}

function differenceMs(stem: GroupedStem, seconds: number): number {
	return Math.abs(stem.durationSeconds - seconds) * 1000;
}

/** The stems whose length stands out from the song's. It has none where each file ends with its last sound. */
function lengthOutliers<Stem extends GroupedStem>(stems: readonly Stem[]): Stem[] {
	const measured = stems.filter((stem) => stem.durationSeconds > 0);
	const lengths = measured.map((stem) => stem.durationSeconds).sort((a, b) => a - b);
	const dominant = lengths[Math.floor(lengths.length / 2)] ?? 0;
	const outliers = measured.filter((stem) => differenceMs(stem, dominant) > DURATION_CONFIRM_TOLERANCE_MS);
	return outliers.length > measured.length / 2 ? [] : outliers;
}

/** A real title wins over none, then the lowest weight. */
function pickCanonicalName<Group extends ExactSongGroup>(
	groups: readonly Group[],
	weightOf = ({ name }: Group) => name.length,
): Group {
	const rank = ({ name }: Group) => Number(name === UNKNOWN_SONG);
	return [...groups].sort(
		(a, b) => rank(a) - rank(b) || weightOf(a) - weightOf(b) || (a.name < b.name ? -1 : 1),
	)[0] as Group;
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
