import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, labelOf, titleKey } from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import { CHANNEL_SIDES, CONTAINER_WORDS, SECTION_WORDS } from "../roles/stemVocabulary.ts";
import { compareNames } from "./importNames.ts";
import { joinStrays, placeLoneTitles } from "./loneFiles.ts";
import { type NameWord, writeTitle } from "./nameWords.ts";
import { readFolder, type Song } from "./songReadings.ts";
import { isShortFor, type SongTitle } from "./songTitles.ts";
import { splitVersions } from "./songVersions.ts";
import { areEquallyLong, isTechnical, type Stem } from "./stem.ts";
import { labelOfWords } from "./stemLabels.ts";

/** Names the song of every stem. */
export function findSongs(stems: readonly Stem[]): void {
	const folders = groupBy(stems, ({ folder }) => folder.path);
	const names = compareNames(folders);
	for (const [path, inside] of folders) {
		const below = [...folders.keys()].filter((other) => other.startsWith(`${path}/`));
		countVoices(inside);
		findTitleEnds(inside, names.common);
		const songs = placeLoneTitles(readFolder(inside, names, below.length > 1), names);
		for (const { stem, from, to } of songs.flat())
			Object.assign(stem, { start: Math.min(stem.start, from), from, to });
		nameSongs(songs);
	}
	joinStrays(stems, names.common);
	for (const stem of stems) leaveOutWords(stem, names.common);
}

/** "Drums_Home_1" and "Bass_Home_2" have their title in common, and so do "Drums_Home_FINAL" and "Bass_Home_FINAL". */
function findTitleEnds(stems: readonly Stem[], common: ReadonlySet<string>): void {
	const saysNothing = ({ key }: NameWord) =>
		common.has(key) && (CONTAINER_WORDS.has(key) || /^\d{4}$/.test(key));
	for (const stem of stems) stem.end = stem.name.words.findLastIndex((word) => !saysNothing(word)) + 1;
	const labelOfFirst = ({ name, start, end }: Stem, left: number) =>
		labelOfWords(name.words.slice(start, end - left));
	const [beforeLast, last] = [2, 1].map((left) =>
		groupBy(stems, ({ name, end }) => name.words[end - left]?.key),
	);
	const endsWithCount = (stem: Stem) => {
		const [title, count = ""] = stem.name.words.slice(stem.end - 2, stem.end).map(({ key }) => key);
		if (
			!(/^(?:\d\d?|v)$/.test(count) || CHANNEL_SIDES.includes(count)) ||
			labelOfFirst(stem, 1).oddWords === 0
		)
			return false;
		const alike = beforeLast?.get(title) ?? [];
		// "Drums Area 51" and "Bass Area 51"
		const sameCount = alike.filter(({ name, end }) => name.words[end - 1]?.key === count);
		const isTitle = /^\d/.test(count) && sameCount.length > 1;
		return !isTitle && (sameCount.length < alike.length || last?.has(title));
	};
	for (const stem of stems.filter(endsWithCount)) stem.end -= 1;
}

/** "Drums (Custom Backing Track)" are drums where all are called so. */
function leaveOutWords(stem: Stem, common: ReadonlySet<string>): void {
	const { name, start, from, to } = stem;
	const isKept = ({ key }: NameWord, index: number) =>
		index < start || (index >= from && index < to) || !common.has(key);
	const words = name.words.filter(isKept);
	const before = name.words.slice(0, from).filter(isKept).length;
	const shortened = { ...stem, name: { ...name, words }, from: before, to: before + to - from };
	const namesRole = (named: Stem) => classifyStemRole(labelOf(named)).confidence === "high";
	if (namesRole(shortened) || !namesRole(stem)) Object.assign(stem, shortened);
}

/** Among numbered files "2. Stimme" is the second file, not the second voice. */
function countVoices(stems: readonly Stem[]): void {
	if (stems.filter(({ start }) => start === 1).length * 2 <= stems.length) return;
	const isVoice = ({ name: { words } }: Stem) => words.length === 2 && words[1]?.key === "stimme";
	for (const stem of stems.filter(isVoice)) stem.start = 1;
}

function nameSongs(found: readonly Song[]): void {
	const stems = found.flat().map(({ stem }) => stem);
	const folderTitle = stems[0]?.folder.title ?? null;
	const lone = new Set(found.flatMap((song) => (song.length === 1 ? song.map(({ stem }) => stem) : [])));
	const parts = findParts(stems);
	const titled = stems.filter((stem) => hasTitle(stem) && !parts.includes(stem));
	const songs = [...groupBy(titled, titleKey).values()].flatMap((alike) =>
		splitSongs(alike, lone).map((files, version) => ({ files, version })),
	);
	for (const { files, version } of songs) {
		const isFolder = songs.length === 1 && folderTitle && isNamedAfter(files, folderTitle);
		const title = isFolder ? folderTitle : commonTitle(files, version);
		for (const stem of files) stem.song = title;
	}
	const [first, ...others] = songs;
	const onlySong = (others.length === 0 && first?.files[0]?.song) || null;
	for (const stem of parts) Object.assign(stem, { from: stem.start, to: stem.start, song: onlySong });
	const untitled = stems.filter((stem) => !hasTitle(stem) && !parts.includes(stem));
	const isSongFolder = !untitled.every(isTechnical);
	for (const stem of untitled) stem.song = isSongFolder ? folderTitle : onlySong;
}

/** "It's Over" and "Its Over" are two finished songs, and each plays alone. */
function splitSongs(alike: readonly Stem[], lone: ReadonlySet<Stem>): Stem[][] {
	const isFinished = (stem: Stem) => lone.has(stem) && labelOf(stem) === "" && stem.folder.sortedBy === "";
	const [first, ...others] = alike.filter(isFinished);
	if (others.length === 0) return splitVersions(alike);
	return [alike.filter((stem) => stem === first || !isFinished(stem)), ...others.map((stem) => [stem])];
}

/** "Intro Pad" is a stem of the only song beside it, when that is as long. */
function findParts(stems: readonly Stem[]): Stem[] {
	const isPart = ({ name, from, to }: Stem) =>
		name.words.slice(from, to).every(({ key }) => SECTION_WORDS.has(key));
	const titles = new Set(stems.filter((stem) => !isPart(stem)).map(titleKey));
	return titles.size === 1 && areEquallyLong(stems) ? stems.filter(isPart) : [];
}

/** "NIGHTDRIVE", "ND" or "Ann Ode - Night Drive" in the folder "Night Drive". */
function isNamedAfter(song: readonly Stem[], title: SongTitle): boolean {
	return song.every(({ name, from, to }) => {
		const words = name.words.slice(from, to);
		const endsWithTitle = words.some((_, index) => keyOf(words.slice(index)) === keyOf(title.words));
		return endsWithTitle || isShortFor(keyOf(words), title.words);
	});
}

/** The spelling that most stems use. */
function commonTitle(song: readonly Stem[], version: number): SongTitle | null {
	const spellings = [
		...groupBy(song, ({ name, from, to }) => writeTitle(name, name.words.slice(from, to))).values(),
	];
	const stem = spellings.sort((a, b) => b.length - a.length)[0]?.[0];
	if (!stem) return null;
	const { name, start, from, to } = stem;
	const number = start === 1 ? (name.words[0] ?? null) : null;
	const isShared = song.every((other) => other.start === start && other.name.words[0]?.key === number?.key);
	return { name, words: name.words.slice(from, to), number: isShared ? number : null, version };
}
