import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, nameKey, numberOf, titleKey } from "../roles/stemNames.ts";
import { CONTAINER_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import { type TitlePlace, titleAtStart, titlesWithStems } from "./sharedTitles.ts";
import {
	areBouncedTogether,
	areEquallyLong,
	groupByLength,
	isTechnical,
	isTechnicalWord,
	isWhole,
	type Stem,
} from "./stem.ts";

/** What begins or ends as a click does is its song, whatever else it is called: "Home Track" and "Home Click". */
export function findSongsOfClicks(stems: readonly Stem[]): void {
	const names = new Set(stems.map(nameKey));
	// Beside "Say No", "Say No Click" is no song without a click.
	const isItsClick = (stem: Stem) =>
		isTechnicalWord(stem.name.words.at(-1)?.key ?? "") && names.has(titleOfClick(stem));
	const clicks = new Set(stems.filter((stem) => isTechnical(stem) || isItsClick(stem)));
	const music = new Map(stems.filter((stem) => !clicks.has(stem)).map((stem) => [stem, nameKey(stem)]));
	const songs = [...groupBy(clicks, titleOfClick)]
		.map(([title, clicks]) => ({ title, clicks, files: filesOfClicks(title, clicks, music) }))
		.filter(({ files }) => files.length > 0);
	// "Strings" and "Harmony" are songs where each has a click. A single one may be the song's playback.
	const areSongs = songs.length > 1 && !areEquallyLong(songs.flatMap(({ files }) => files));
	for (const { title, clicks, files } of songs) {
		if (!areSongs && !clicks.some(hasTitle)) continue;
		for (const stem of [...files, ...clicks]) Object.assign(stem, placeOf(title, stem));
	}
}

/** Of several with lengths of their own only the one called just so: "Home Again" is another song than "Home". */
function filesOfClicks(title: string, clicks: readonly Stem[], music: ReadonlyMap<Stem, string>): Stem[] {
	const files = [...music].flatMap(([stem, name]) =>
		(name.startsWith(title) || name.endsWith(title)) && placeOf(title, stem) ? stem : [],
	);
	if (files.length === 1 || areEquallyLong(files)) return files;
	const numbers = new Set(clicks.map(numberOf).filter(Boolean));
	return files.filter((stem) => music.get(stem) === title || numbers.has(numberOf(stem)));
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
	const titlesComeLast = stems.filter((stem) => stem.from > stem.start).length * 2 > stems.length;
	if (lengths.length < 2 || titlesComeLast) return;
	const firstWord = ({ name, start }: Stem) => name.words[start]?.key;
	const areSongs = titlesWithStems(stems).size > 0;
	const endings = countEndings(stems);
	for (const song of lengths.flatMap((together) => [...groupBy(together, firstWord).values()])) {
		// "Medley 1 - Kick" and "Medley 2 - Kick"
		if (titlesWithStems(song).size > 1) continue;
		const title = song.length > 2 || areBouncedTogether(song) ? sharedTitle(song) : [];
		// Among songs "Kids Gtr" is one's guitar, but among stems "E-Git" is none of a song "E".
		const isTitle = areSongs || title.some(({ key }) => wordKind(key) === "title");
		const placed = song.map((stem) => ({ ...stem, from: stem.start, to: stem.start + title.length }));
		// What stands behind other titles, too, is a stem: "Home Growl" and "Sky Growl".
		const areStems = placed.filter(
			(stem) => (endings.get(keyOf(stem.name.words.slice(stem.to))) ?? 0) > 1 || (isTitle && !isWhole(stem)),
		);
		// Two songs of a show may be equally long: "The River" and "The Storm".
		if (title.length === 0 || areStems.length * 2 <= song.length) continue;
		for (const stem of song) Object.assign(stem, { from: stem.start, to: stem.start + title.length });
	}
}

/** The words that all of these begin with, but for those that name a stem: "Home Gtr L" and "Home Gtr R". */
function sharedTitle(song: readonly Stem[]): NameWord[] {
	const [first = [], ...others] = song.map(({ name, start }) => name.words.slice(start));
	const end = first.findIndex(({ key }, index) => others.some((words) => words[index]?.key !== key));
	const alike = end < 0 ? first : first.slice(0, end);
	// "Home Stems Growl" and "Home Stems Zap", but "Black Track - Growl"
	const endsPart = first[alike.length]?.opensPart ?? true;
	const lastTitleWord = alike.findLastIndex(({ key }) => !CONTAINER_WORDS.has(key));
	const shared = endsPart ? alike : alike.slice(0, lastTitleWord + 1);
	const differInSides = [first, ...others].every((words) =>
		words.slice(shared.length).every(({ key }) => wordKind(key) === "side"),
	);
	if (!differInSides) return shared;
	return shared.slice(0, shared.findLastIndex(({ key }) => wordKind(key) === "title") + 1);
}

/** How many names end with the same words. */
function countEndings(stems: readonly Stem[]): Map<string, number> {
	const endings = stems.flatMap(({ name, start }) =>
		name.words.slice(start + 1).map((_, index) => keyOf(name.words.slice(start + 1 + index))),
	);
	return new Map([...groupBy(endings, (ending) => ending)].map(([ending, all]) => [ending, all.length]));
}
