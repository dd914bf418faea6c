import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, titleKey } from "../roles/stemNames.ts";
import { SECTION_WORDS } from "../roles/stemVocabulary.ts";
import { writeTitle } from "./nameWords.ts";
import { FEW_SONGS, withoutRecurringWords } from "./recurringWords.ts";
import { countEnds, findSharedNames, readFolder } from "./songReadings.ts";
import { isInBrackets, isShortFor, type SongTitle } from "./songTitles.ts";
import { splitVersions } from "./songVersions.ts";
import { areEquallyLong, isTechnical, type Stem } from "./stem.ts";
import { namesInstrument } from "./stemLabels.ts";

/** A band that stands in the titles of a few songs, or of finished ones, leaves no fewer doubts than a song. */
const BAND = 1;

/** Names the song of every stem, and leaves out of their names what tells neither songs nor stems apart. */
export function findSongs(stems: Stem[]): Stem[] {
	const doubt = nameFolders(stems);
	const withoutBand = withoutRecurringWords(stems);
	if (!withoutBand) return stems;
	const fewerDoubts = doubt - nameFolders(withoutBand);
	const songs = groupBy(
		withoutBand.flatMap(({ song }) => song ?? []),
		(title) => title,
	);
	const areStems = [...songs.values()].filter((files) => files.length > 1).length > FEW_SONGS;
	// In the names of a single song it is the title, and so is what stands before "(Live)" and "(Remix)", or 1 and 2.
	const areTitles = songs.size > 1 && [...songs.keys()].some(isTitle);
	if (areTitles && fewerDoubts > (areStems ? 0 : BAND)) return withoutBand;

	const shortened = withoutRecurringWords(stems, findTitleWords(stems));
	if (!shortened) return stems;
	nameFolders(shortened);
	return shortened;
}

/** Those that mostly stand in titles: "Home Vox_Sommer" is no song where "Home Drums_Sommer" is a stem. */
function findTitleWords(stems: readonly Stem[]): Set<string> {
	const names = stems.map(({ name, song }) => ({
		words: name.words.map(({ key }) => key),
		title: firstPart(song),
	}));
	const isMostly = (word: string) => {
		const named = names.filter(({ words }) => words.includes(word));
		return named.filter(({ title }) => title.includes(word)).length * 2 > named.length;
	};
	return new Set([...new Set(names.flatMap(({ title }) => title))].filter(isMostly));
}

function isTitle(title: SongTitle): boolean {
	return !isInBrackets(title, [title.words]) && title.words.some(({ key }) => !/^\d$/.test(key));
}

function firstPart(title: SongTitle | null): string[] {
	const words = title?.words ?? [];
	const end = words.findIndex((word, index) => index > 0 && word.opensPart);
	return words.slice(0, end < 0 ? words.length : end).map(({ key }) => key);
}

/** Gives what remains to be doubted. */
function nameFolders(stems: readonly Stem[]): number {
	const folders = groupBy(stems, (stem) => stem.folder.path);
	const names = {
		ends: countEnds(stems),
		sharedNames: findSharedNames(stems),
		isAmongStems:
			[...folders.values()].filter((inFolder) => inFolder.some(namesInstrument)).length * 2 > folders.size,
	};
	const doubts = [...folders].map(([path, inFolder]) => {
		const below = [...folders.keys()].filter((other) => other.startsWith(`${path}/`));
		countVoices(inFolder);
		const { places, doubt } = readFolder(inFolder, names, below.length > 1);
		for (const { stem, start, from, to } of places) Object.assign(stem, { start, from, to });
		nameSongs(inFolder);
		return doubt;
	});
	return doubts.reduce((sum, doubt) => sum + doubt, 0);
}

/** Among numbered files "2. Stimme" is the second file, not the second voice. */
function countVoices(stems: readonly Stem[]): void {
	if (stems.filter(({ start }) => start === 1).length * 2 <= stems.length) return;
	const isVoice = ({ name: { words } }: Stem) => words.length === 2 && words[1]?.key === "stimme";
	for (const stem of stems.filter(isVoice)) stem.start = 1;
}

function nameSongs(stems: readonly Stem[]): void {
	joinSections(stems);
	const folderTitle = stems[0]?.folder.title ?? null;
	const songs = [...groupBy(stems.filter(hasTitle), titleKey).values()].flatMap((song) =>
		splitVersions(song, song.length === stems.length).map((files, version) => ({ files, version })),
	);
	for (const { files, version } of songs) {
		const isFolder = songs.length === 1 && folderTitle && isNamedAfter(files, folderTitle);
		const title = isFolder ? folderTitle : commonTitle(files, version);
		for (const stem of files) stem.song = title;
	}
	const [first, ...others] = songs;
	const belongsToNone = (stem: Stem) => isTechnical(stem) && (others.length > 0 || stems.every(isTechnical));
	const onlySong = (others.length === 0 && first?.files[0]?.song) || folderTitle;
	for (const stem of stems) if (!hasTitle(stem)) stem.song = belongsToNone(stem) ? null : onlySong;
}

/** "Intro Pad" is a stem of the only song beside it, when that is as long. */
function joinSections(stems: readonly Stem[]): void {
	const isSection = ({ name, from, to }: Stem) =>
		name.words.slice(from, to).every(({ key }) => SECTION_WORDS.has(key));
	const titles = new Set(stems.filter((stem) => !isSection(stem)).map(titleKey));
	if (titles.size !== 1 || !areEquallyLong(stems)) return;
	for (const stem of stems.filter(isSection)) stem.from = stem.to = stem.start;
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
