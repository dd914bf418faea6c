import { groupBy } from "../groupBy.ts";
import { hasTitle, keyOf, nameKey, numberOf, titleKey } from "../roles/stemNames.ts";
import { CONTAINER_WORDS, SECTION_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import { type TitlePlace, titleAtStart } from "./knownTitles.ts";
import type { NameWord } from "./nameWords.ts";
import {
	areEquallyLong,
	groupByLength,
	isTechnical,
	isTechnicalWord,
	kindOf,
	type Stem,
	sharedWords,
	takeNumberForTitle,
} from "./stem.ts";

/** What begins or ends as a click does is its song, whatever else it is called: "Home Track" and "Home Click". */
export function findSongsOfClicks(stems: readonly Stem[]): void {
	const music = stems.filter((stem) => !isTechnical(stem));
	const songs = [...groupBy(stems.filter(isTechnical), titleOfClick)].map(([title, clicks]) => ({
		title,
		clicks,
		files: filesOfClicks(title, clicks, music),
	}));
	const called = songs.flatMap(({ files }) => files);
	// "Strings" and "Harmony" are songs where each has a click. A single one may be the song's playback.
	const areSongs = songs.filter(({ files }) => files.length > 0).length > 1 && !areEquallyLong(called);
	for (const { title, clicks, files } of songs) {
		if (files.length === 0 || !(areSongs || clicks.some(hasTitle))) continue;
		for (const stem of [...files, ...clicks]) Object.assign(stem, placeOf(title, stem));
	}
}

/** Of several with lengths of their own only the one called just so: "Home Again" is another song than "Home". */
function filesOfClicks(title: string, clicks: readonly Stem[], music: readonly Stem[]): Stem[] {
	const files = music.filter((stem) => placeOf(title, stem));
	if (files.length === 1 || areEquallyLong(files)) return files;
	const numbers = new Set(clicks.map(numberOf).filter(Boolean));
	return files.filter((stem) => nameKey(stem) === title || numbers.has(numberOf(stem)));
}

function placeOf(title: string, stem: Stem): TitlePlace | null {
	const { words } = stem.name;
	const from = words.findIndex((_, index) => index > stem.start && keyOf(words.slice(index)) === title);
	const isBehindStem =
		from > 0 && words.slice(stem.start, from).every(({ key }) => wordKind(key) !== "title");
	return titleAtStart(stem, new Set([title])) ?? (isBehindStem ? { from, to: words.length } : null);
}

/** "Stay High" of "Stay High Click" and of "Click - Stay High" */
function titleOfClick(click: Stem): string {
	const { name, start } = click;
	let end = name.words.findLastIndex(({ key }) => isTechnicalWord(key));
	while (end > start && isTechnicalWord(name.words[end - 1]?.key ?? "")) end -= 1;
	return end > start ? keyOf(name.words.slice(start, end)) : titleKey(click);
}

/** Beside others, files of one length that begin alike are a song, however odd its stems are called. */
export function findSongsByLength(stems: readonly Stem[]): void {
	const lengths = groupByLength(stems);
	if (lengths.length < 2) return;
	for (const together of lengths) {
		const music = together.filter((stem) => !isTechnical(stem));
		for (const song of groupBy(music, ({ name, start }) => name.words[start]?.key).values()) {
			const length = song.length > 1 ? titleLengthOf(song, stems) : 0;
			if (length > 0)
				for (const stem of song) Object.assign(stem, { from: stem.start, to: stem.start + length });
		}
	}
}

/** How many words all stems of a song begin with, but for those that name a stem: "Home Gtr L", "Home Gtr R". */
function titleLengthOf(song: readonly Stem[], all: readonly Stem[]): number {
	const [first = [], ...others] = song.map(({ name, start }) => name.words.slice(start));
	const end = first.findIndex(({ key }, index) => others.some((words) => words[index]?.key !== key));
	const length = end < 0 ? first.length : end;
	const lastOfTitle = first.slice(0, length).findLastIndex(({ key }) => wordKind(key) === "title");
	const labels = [first, ...others].map((words) => words.slice(length));
	if (labels.every((label) => label.every(({ key }) => wordKind(key) === "side"))) return lastOfTitle + 1;
	if (lastOfTitle >= 0) return length;
	const kinds = new Set(song.map((stem) => kindOf({ ...stem, from: stem.start, to: stem.start + length })));
	// What stands behind other titles, too, is a stem: "Kids Growl" and "Home Growl".
	const isStem = (label: string) => all.some((stem) => !song.includes(stem) && nameKey(stem).endsWith(label));
	return kinds.size > 1 || labels.map(keyOf).every(isStem) ? length : 0;
}

/** How many words of the name, from its start, name a section. */
function sectionsAtStart({ name, start }: Stem): number {
	const words = name.words.slice(start);
	const end = words.findIndex(({ key }) => !SECTION_WORDS.has(key));
	return end < 0 ? words.length : end;
}

/** Lets titles grow song by song; numbers that several files share tell "1 Stay Kick" from "2 Stay High Kick". */
export function extendTitles(stems: readonly Stem[]): void {
	const numbered = stems.filter((stem) => stem.start === 1);
	const numbersCountSongs = new Set(numbered.map(numberOf)).size * 2 <= numbered.length;
	const songOf = (stem: Stem) => `${numbersCountSongs ? numberOf(stem) : ""} ${titleKey(stem)}`;
	for (const song of groupBy(stems.filter(hasTitle), songOf).values()) extendTitle(song);
}

/** A word that stands before the role in all stems of a song belongs to its title: "Let Me In", "Spirit Guide". */
function extendTitle(song: readonly Stem[]): void {
	for (;;) {
		const next = song.map(({ name, to }) => name.words[to]);
		const word = next[0];
		if (!word || next.some((other) => other?.key !== word.key || other.opensPart)) return;
		if (CONTAINER_WORDS.has(word.key) || word.key.startsWith("0")) return;
		// One kind of stem proves nothing ("Home Clean Gtr"), unless it is the song's playback ("Stay High Playback").
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.to + 1 })));
		if (kinds.size < 2 && (wordKind(word.key) === "role" || !kinds.has("whole"))) return;
		for (const stem of song) stem.to += 1;
	}
}

/** Among songs, "Kids - Kick" and "Kids - Bass" are stems of the song "Kids", and "Intro Pad" of an "Intro". */
export function findTitlesOfSideWords(stems: readonly Stem[]): void {
	for (const song of groupBy(stems, openingOf).values()) {
		if (song.every(isTechnical)) continue;
		const titleLength = sharedWords(song).length;
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.start + titleLength })));
		for (const stem of song) {
			// "22 - Kick" and "22 - Bass"
			if (kinds.size > 1 && titleLength === 0 && stem.start === 1) takeNumberForTitle(stem);
			else stem.to = stem.start + (kinds.size > 1 ? titleLength : sectionsAtStart(stem));
		}
	}
}

/** What counts the songs, or else the name's first part or word. */
function openingOf(stem: Stem): string {
	const { words } = stem.name;
	const end = words.findIndex((word, index) => index > 0 && word.opensPart);
	return numberOf(stem) || keyOf(words.slice(0, end < 0 ? 1 : end));
}

/** Among "Kick Home" and "Bass Home", "Kick Broken Strings" is no stem called "Strings". */
export function findTitlesAtEnd(stems: readonly Stem[]): void {
	const lastWord = ({ name }: Stem) => name.words.at(-1)?.key ?? "";
	// "Lead Home 2" is the second lead.
	const named = stems.filter(
		(stem) => stem.name.words.length > stem.start + 1 && !/^\d$/.test(lastWord(stem)),
	);
	for (const song of groupBy(named, lastWord).values()) if (song.length > 1) growTitle(song, 1);
}

/** Takes words into a title from its end on, as long as its stems have them in common. */
function growTitle(song: readonly Stem[], length: number): void {
	for (const stem of song) {
		const to = stem.name.words.length;
		Object.assign(stem, { from: to - length, to });
	}
	// A number is a title's tempo: "Kick_Home_128".
	const isOpen = (word?: NameWord) => !word?.opensPart || /^\d+$/.test(word.key);
	const canGrow = ({ name, start, from }: Stem) => from > start && isOpen(name.words[from]);
	const longer = groupBy(song.filter(canGrow), ({ name, from }) => name.words[from - 1]?.key ?? "");
	for (const [word, stems] of longer) {
		const isTitleWord = wordKind(word) === "title";
		const kinds = new Set(stems.map((stem) => kindOf({ ...stem, from: stem.from - 1 }))).size;
		// "Gtr L" and "OH L" share a word, too.
		if (kinds > (isTitleWord ? 1 : 2) && (isTitleWord || stems.length === song.length))
			growTitle(stems, length + 1);
	}
}
