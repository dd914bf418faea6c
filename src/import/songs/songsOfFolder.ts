import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, numberOf } from "../roles/stemNames.ts";
import { CHANNEL_SIDES, CONTAINER_WORDS, joinsNext } from "../roles/stemVocabulary.ts";
import { compareNames, findCommonWords } from "./importNames.ts";
import { joinStrays, placeLoneTitles } from "./loneFiles.ts";
import { hasWord, lastLetterOf, lettersAreKeys, type NameWord, writeTitle } from "./nameWords.ts";
import { readFolder, type Song } from "./songReadings.ts";
import type { SongTitle } from "./songTitles.ts";
import { areEquallyLong, type Stem } from "./stem.ts";
import { labelOfWords } from "./stemLabels.ts";
import { isNamedAfterFolder, type Place, placeFolderTitle, placeTitle, titleOf } from "./titlePlaces.ts";

/** Finds the song of every stem. Its name then begins with the song's title, and the rest says what it is. */
export function findSongs(stems: readonly Stem[]): void {
	readLoneKeys(stems);
	const folders = groupBy(stems, ({ folder }) => folder.path);
	const names = compareNames(folders);
	const read = [...folders].map(([path, inside]) => {
		const below = [...folders.keys()].filter((other) => other.startsWith(`${path}/`));
		// Each song may come from somebody else, and only the stems of "Home" are called "Home_Whale_master".
		const common = below.length === 0 ? findCommonWords(inside) : names.bands;
		const trustsFolders = names.trustsFolders || inside.some((stem) => hasTitle(placeFolderTitle(stem)));
		const own = { ...names, common, trustsFolders };
		readLoneKeys(inside);
		countVoices(inside);
		findTitleEnds(inside, common);
		titleSongs(placeLoneTitles(readFolder(inside, own, below.length > 1), own));
		return { inside, common };
	});
	joinStrays(stems, names.bands);
	for (const { inside, common } of read) for (const stem of inside) nameAfterSong(stem, common);
}

/**
 * Where all other names hold a key, "D" is one too. That may show in one folder ("Pad C", "Pad D", "Pad G") or only among
 * all ("Home/Home D", "Sky/Sky F#m").
 */
function readLoneKeys(stems: readonly Stem[]): void {
	if (!lettersAreKeys(stems.map(({ name }) => ({ name, words: name.words })))) return;
	for (const stem of stems) {
		const { text, words, facts } = stem.name;
		const letter = lastLetterOf(words);
		if (!letter) continue;
		const key = { kind: "key" as const, text: text.slice(letter.start, letter.end) };
		stem.name = { ...stem.name, words: words.filter((word) => word !== letter), facts: [...facts, key] };
	}
}

/** Among numbered files "2. Stimme" is the second file, not the second voice. */
function countVoices(stems: readonly Stem[]): void {
	if (stems.filter(({ start }) => start === 1).length * 2 <= stems.length) return;
	const isVoice = ({ name: { words } }: Stem) => words.length === 2 && words[1]?.key === "stimme";
	for (const stem of stems.filter(isVoice)) stem.start = 1;
}

/**
 * "Drums_Home_1" and "Bass_Home_2" have their title in common, and so do "Drums_Home_FINAL" and "Bass_Home_FINAL". But
 * "Area 51" is one.
 */
function findTitleEnds(stems: readonly Stem[], common: ReadonlySet<string>): void {
	const saysNothing = ({ key }: NameWord) =>
		common.has(key) && (CONTAINER_WORDS.has(key) || /^\d{4}$/.test(key));
	const names = stems.map(({ name, start }) =>
		name.words.slice(start, name.words.findLastIndex((word) => !saysNothing(word)) + 1),
	);
	const endings = names.map((words) => words.slice(-2).map(({ key }) => key));
	const endsWithCount = (words: readonly NameWord[]) => {
		const [title = "", count = ""] = words.slice(-2).map(({ key }) => key);
		const isSide = CHANNEL_SIDES.includes(count);
		if (!(isSide || /^\d\d?$/.test(count)) || labelOfWords(words.slice(0, -1)).oddWords === 0) return false;
		const alike = endings.filter((ending) => ending.includes(title));
		const same = alike.filter(([word, last]) => word === title && last === count);
		// In "Bass - Opening Act 1" and "Vox - Opening Act 1", the number is one of the title.
		return same.length < alike.length && (isSide || same.length === 1);
	};
	for (const [index, stem] of stems.entries()) {
		const words = names[index] ?? [];
		stem.end = stem.start + words.length - (endsWithCount(words) ? 1 : 0);
	}
}

/**
 * "Drums (Custom Backing Track)" are drums where all are called so. But where all say "Chor" or "Click", "ohne" and
 * "only" mean nothing without that.
 */
function nameAfterSong(stem: Stem, common: ReadonlySet<string>): void {
	const place = placeTitle(stem, stem.from, stem.to);
	const own = place.rest.filter(({ key }) => !common.has(key));
	const { isNamed, isTechnical } = labelOfWords(place.rest);
	const tellsStem =
		labelOfWords(own).isNamed || (hasWord(own.filter(({ key }) => !joinsNext(key))) && !isTechnical);
	const words = [...titleOf(place), ...(tellsStem || !isNamed ? own : place.rest)];
	Object.assign(stem, { name: { ...stem.name, words }, start: 0, from: 0, to: stem.to - stem.from });
}

/** Titles the songs of a folder. What was found twice under one title is one song, or two versions of it. */
function titleSongs(found: readonly Song[]): void {
	const places = found.flat();
	const hasFolderTitle = (place: Place) =>
		keyOf(titleOf(place)) === keyOf(place.stem.folder.title?.words ?? []);
	// "Ann Ode - Home Drums" and "Home Vox" in the folder "Home", but not "Home Ann Ode" and "Sky Ann Ode" in hers
	const areOfFolder =
		found.some((song) => song.length > 1) && places.every(isNamedAfterFolder) && places.some(hasFolderTitle);
	const keyFor = (song: Song) =>
		areOfFolder ? "" : keyOf(song.map(titleOf).find((title) => title.length > 0) ?? []);
	const songs = [...groupBy(found, keyFor).values()].flatMap((alike) => splitVersions(alike.flat()));
	const areStems = areEquallyLong(places.map(({ stem }) => stem));
	// "Click" and, where all are equally long, "Keys" and "Intro Pad" are stems of the only song beside them.
	const isPart = (song: Song) => song.every(isClick) || (areStems && song.every(namesPart));
	const [whole, ...others] = songs.filter((song) => !isPart(song));
	const titleFor = (song: Song): SongTitle | null => {
		if (song.every(isClick)) return null;
		const isFolder = !song.every(hasTitle) || (others.length === 0 && song.every(isNamedAfterFolder));
		if (isFolder) return song[0]?.stem.folder.title ?? null;
		const versions = songs.filter((other) => keyFor(other) === keyFor(song));
		return commonTitle(song, versions.indexOf(song));
	};
	const titles = new Map(songs.map((song) => [song, titleFor(song)]));
	const only = whole && others.length === 0 ? titles.get(whole) : null;
	for (const [song, title] of titles) {
		const isOfOnly = only && isPart(song);
		for (const { stem, from, to } of song)
			Object.assign(stem, isOfOnly ? { from, to: from, song: only } : { from, to, song: title });
	}
}

/** Or a guide, or timecode. */
function isClick(place: Place): boolean {
	return !hasTitle(place) && labelOfWords(place.rest).isTechnical;
}

function namesPart(place: Place): boolean {
	return labelOfWords(titleOf(place)).oddWords === 0;
}

/**
 * A title that comes twice with the same files is two songs: "Home (Key of G)" and "Home (Key of A)", "01 Home" and
 * "12 Home". But "01 Home Kick" and "02 Home Bass" are one, and so are "Home A-Gtr", "Home E-Gtr" and "Home Bass".
 */
function splitVersions(song: Song): Song[] {
	const versionOf = ({ stem }: Place) => [numberOf(stem), ...stem.name.facts.map(({ text }) => text)].join();
	const [first = [], ...others] = groupBy(song, versionOf).values();
	const again = others.filter((files) => areSameFiles(files, first));
	const rest = song.filter((place) => !again.flat().includes(place));
	const areVersions = rest.every((place) => first.includes(place) || labelOfWords(place.rest).isTechnical);
	return areVersions && song.every(hasTitle) ? [rest, ...again] : [song];
}

function areSameFiles(files: Song, others: Song): boolean {
	const labelOf = ({ stem, rest }: Place) => `${stem.folder.sortedBy}/${keyOf(rest)}`;
	const labels = new Set(others.map(labelOf));
	const shared = files.filter((place) => labels.has(labelOf(place))).length;
	return shared * 2 > Math.max(files.length, others.length);
}

/** In the spelling that most stems use. */
function commonTitle(song: Song, version: number): SongTitle | null {
	const spellings = groupBy(song, (place) => writeTitle(place.stem.name, titleOf(place)));
	const [[place] = []] = [...spellings.values()].sort((a, b) => b.length - a.length);
	if (!place) return null;
	const numberIn = ({ stem, from }: Place) => (stem.start === 1 && from > 0 ? stem.name.words[0] : undefined);
	const number = numberIn(place);
	const isShared = song.every((other) => numberIn(other)?.key === number?.key);
	return { name: place.stem.name, words: titleOf(place), number: (isShared && number) || null, version };
}
