import { groupBy } from "../groupBy.ts";
import {
	hasTitle,
	keyOf,
	labelOf,
	nameKey,
	nameStem,
	numberOf,
	type StemName,
	titleKey,
} from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import { CONTAINER_WORDS, COUNTED_WORDS, SECTION_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import { type NameWord, writeTitle } from "./nameWords.ts";
import type { SongFolder } from "./songFolders.ts";
import type { SongTitle } from "./songTitles.ts";

/** A file on its way to its song. */
export interface Stem extends StemName {
	folder: SongFolder;
	/** 0 where the length is not known. */
	seconds: number;
	/** Of compressed files, whose names and sizes are all that is known. */
	bytes: number;
	/** Whether its name says that it holds a click besides the music. */
	hasClick: boolean;
	song: SongTitle | null;
}

/** The stems of one song are bounced together; whole songs are hardly ever that close. */
const SAME_LENGTH_SECONDS = 1;

/** Names the song of every stem of one folder, which may hold folders of songs, too. */
export function nameSongs(stems: readonly Stem[], holdsSongFolders: boolean): void {
	countVoices(stems);
	takeNumbersForTitles(stems);
	joinSides(stems);
	findSongsOfClicks(stems);
	findStemsOfSeveralSongs(stems);
	findSongsByLength(stems);
	extendTitles(stems);
	findKnownTitles(stems);

	const music = stems.filter((stem) => hasTitle(stem) || !isTechnical(stem));
	if (music.length === 0) return;
	if (areTracksOfDisc(music)) music.forEach(takeWholeName);
	const songs = titlesWithStems(music);
	const inSongs = music.filter((stem) => songs.has(titleKey(stem)));
	const others = music.filter((stem) => !songs.has(titleKey(stem)));
	const alike = filesOfOneKind(others);
	const isMost = (part: readonly Stem[]) => part.length * 2 > music.length;
	const oneTitle = music.every(hasTitle) && new Set(music.map(titleKey)).size === 1;
	// What else a song's own folder holds is a stem with an odd or misspelled name.
	const isSongFolder =
		songs.size === 1 && songs.has(keyOf(stems[0]?.folder.title?.words ?? [])) && isMost(inSongs);
	// Beside the folders of songs lie finished ones, whatever they are called.
	const areFinished = holdsSongFolders && (music.length === 1 || !areEquallyLong(music));
	// Odd instruments look like titles, so a folder of songs must show most of its files to be one.
	if (!areFinished && (isSongFolder || !(oneTitle || isMost([...inSongs, ...alike])))) {
		nameByFolder(stems);
		return;
	}

	// "Home (Instrumental)" and "Sky (Instrumental)"
	const sayTheSame = haveOwnLengths(alike) || alike.every(isWhole) || new Set(alike.map(labelOf)).size === 1;
	if (areFinished || (alike.length > inSongs.length && sayTheSame)) nameFinishedSongs(others);
	nameByFiles(stems);
}

/** "Track 01" and "Track 02" are songs where each has a length of its own, and stems where they share one. */
function areTracksOfDisc(music: readonly Stem[]): boolean {
	const isCount = ({ key }: NameWord) =>
		/^\d+$/.test(key) || CONTAINER_WORDS.has(key) || COUNTED_WORDS.has(key);
	const areUnnamed = music.every(({ name }) => name.words.every(isCount));
	// What a second takes in compressed files is about the same in all of them.
	const lengths = music.map(({ seconds, bytes }) => Math.round(seconds || bytes / 40_000));
	return (
		areUnnamed &&
		music.length > 2 &&
		Math.min(...lengths) > 60 &&
		new Set(lengths).size * 4 > lengths.length * 3
	);
}

/** Among numbered files "2. Stimme" is the second file, not the second voice. */
function countVoices(stems: readonly Stem[]): void {
	const numbered = stems.filter((stem) => stem.start === 1);
	if (numbered.length * 2 <= stems.length) return;
	const isVoice = ({ name: { words } }: Stem) => words.length === 2 && words[1]?.key === "stimme";
	for (const stem of stems.filter(isVoice)) Object.assign(stem, { start: 1, from: 1, to: 1 });
}

/** Songs may go by number alone: "04. Adlibs", "04. Bass", "05. Bass". */
function takeNumbersForTitles(stems: readonly Stem[]): void {
	const counted = stems.filter((stem) => !hasTitle(stem) && stem.start === 1);
	const byNumber = counted.map((stem) => ({ ...stem, start: 0, from: 0, to: 1 }));
	if (counted.length * 2 <= stems.length || titlesWithStems(byNumber).size < 2) return;
	counted.forEach(takeNumberForTitle);
}

function takeNumberForTitle(stem: Stem): void {
	Object.assign(stem, { start: 0, from: 0, to: 1 });
}

/** "Home.L" and "Home.R" are the song "Home". */
function joinSides(stems: readonly Stem[]): void {
	const isSide = ({ name: { words } }: Stem) => words.length > 1 && /^[lr]$/.test(words.at(-1)?.key ?? "");
	for (const sides of groupBy(stems.filter(isSide), (stem) => nameKey(stem).slice(0, -1)).values()) {
		const areOther = sides.some(({ seconds }) => seconds > 0) && !areEquallyLong(sides);
		if (areOther || new Set(sides.map(nameKey)).size < 2) continue;
		for (const stem of sides) Object.assign(stem, nameStem(stem.name, stem.name.words.slice(0, -1)));
	}
}

/** What begins or ends as a click does is its song, whatever else it is called: "Home Track" and "Home Click". */
function findSongsOfClicks(stems: readonly Stem[]): void {
	const clicks = stems.filter((stem) => isTechnical(stem) && hasTitle(stem));
	const titles = new Set(clicks.map(titleOfClick));
	const titlesAtEnd = new Set(clicks.filter((stem) => stem.from > stem.start).map(titleKey));
	const found = stems.flatMap((stem) => {
		const place = isTechnical(stem) ? null : (titleAtStart(stem, titles) ?? endingWith(stem, titlesAtEnd));
		return place ? [{ stem, place }] : [];
	});
	for (const [title, song] of groupBy(found, ({ stem, place }) => titleKey({ ...stem, ...place }))) {
		const files = song.map(({ stem }) => stem);
		const ownClicks = clicks.filter((stem) => titleOfClick(stem) === title);
		const numbers = new Set(ownClicks.map(numberOf).filter(Boolean));
		// "Home Again" beside "Home" is another song.
		const isSong = ({ stem }: (typeof song)[number]) =>
			nameKey(stem) === title || numbers.has(numberOf(stem));
		const own = files.length === 1 || areBouncedTogether(files) ? song : song.filter(isSong);
		for (const { stem, place } of own) Object.assign(stem, place);
		if (own.length === 0) continue;
		for (const click of ownClicks) Object.assign(click, titleAtStart(click, new Set([title])));
	}
}

function endingWith({ name: { words }, start }: Stem, titles: ReadonlySet<string>): TitlePlace | null {
	const from = words.findIndex((_, index) => index > start && titles.has(keyOf(words.slice(index))));
	const isSong = from > 0 && words.slice(start, from).every(({ key }) => wordKind(key) !== "title");
	return isSong ? { from, to: words.length } : null;
}

/** "Stay High" of "Stay High Click" */
function titleOfClick(click: Stem): string {
	const { name, start } = click;
	let end = name.words.findLastIndex(({ key }) => isTechnicalWord(key));
	while (end > start && isTechnicalWord(name.words[end - 1]?.key ?? "")) end -= 1;
	return end > start ? keyOf(name.words.slice(start, end)) : titleKey(click);
}

/** What follows several titles alike is a stem, however odd: "Home Reese" and "Sky Reese". */
function findStemsOfSeveralSongs(stems: readonly Stem[]): void {
	if (stems.filter((stem) => stem.from > stem.start).length * 4 > stems.length) return;
	const places = stems.flatMap((stem) => {
		const { words } = stem.name;
		return words.flatMap((_, to) =>
			to > stem.start && words.slice(to).some(({ key }) => wordKind(key) !== "side")
				? [{ stem, to, title: keyOf(words.slice(stem.start, to)), label: keyOf(words.slice(to)) }]
				: [],
		);
	});
	const titlesOf = new Map(
		[...groupBy(places, ({ label }) => label)].map(([label, alike]) => [
			label,
			new Set(alike.map(({ title }) => title)).size,
		]),
	);
	const rank = ({ label }: (typeof places)[number]) => titlesOf.get(label) ?? 0;
	const best = [...groupBy(places, ({ stem }) => stem).values()].flatMap((own) => {
		const most = Math.max(...own.map(rank));
		return most > 1 ? own.filter((place) => rank(place) === most).slice(0, 1) : [];
	});
	for (const song of groupBy(best, ({ title }) => title).values()) {
		if (new Set(song.map(({ label }) => label)).size < 3) continue;
		// "Home (Live)" and "Home (Remix)" are songs.
		const files = song.map(({ stem }) => stem);
		const hasRhythm = song.some(({ stem, to }) =>
			/Drums|Bass/.test(kindOf({ ...stem, from: stem.start, to })),
		);
		if (!areBouncedTogether(files) && (areMeasured(files) || !hasRhythm)) continue;
		for (const { stem, to } of song) if (stem.to > to) Object.assign(stem, { from: stem.start, to });
	}
}

/** Beside titled songs, "Intro Pad" and "Intro Kick" are a song of their own when their length says so. */
function findSongsByLength(stems: readonly Stem[]): void {
	const titles = titlesWithStems(stems);
	const titled = stems.filter((stem) => titles.has(titleKey(stem)));
	if (titled.length === 0) return;
	const untitled = stems.filter((stem) => !hasTitle(stem) && stem.start < stem.name.words.length);
	for (const song of groupBy(untitled, ({ name, start }) => name.words[start]?.key).values()) {
		if (song.every(isTechnical)) continue;
		const titleLength = sharedWords(song).length || Math.min(...song.map(sectionsAtStart));
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.start + titleLength })));
		const hasOwnLength = areEquallyLong(song) && !titled.some((stem) => areEquallyLong([...song, stem]));
		if (titleLength === 0 || !hasOwnLength || (kinds.size < 2 && !kinds.has("whole"))) continue;
		for (const stem of song) stem.to = stem.start + titleLength;
	}
}

/** How many words of the name, from its start, name a section. */
function sectionsAtStart({ name, start }: Stem): number {
	const words = name.words.slice(start);
	const end = words.findIndex(({ key }) => !SECTION_WORDS.has(key));
	return end < 0 ? words.length : end;
}

export function areEquallyLong(stems: readonly Stem[]): boolean {
	const lengths = stems.map(({ seconds }) => seconds);
	const shortest = Math.min(...lengths);
	return shortest > 0 && Math.max(...lengths) - shortest < SAME_LENGTH_SECONDS;
}

function areMeasured(stems: readonly Stem[]): boolean {
	return stems.some(({ seconds }) => seconds > 0);
}

/** Compressed files tell no length, but those of one length are equally large. */
function areBouncedTogether(stems: readonly Stem[]): boolean {
	if (areMeasured(stems)) return areEquallyLong(stems);
	const sizes = stems.map(({ bytes }) => bytes);
	const smallest = Math.min(...sizes);
	return smallest > 0 && Math.max(...sizes) < smallest * 1.01;
}

function haveOwnLengths(stems: readonly Stem[]): boolean {
	const lengths = stems.map(({ seconds }) => seconds).sort((a, b) => a - b);
	return lengths.every((length, index) => length - (lengths[index - 1] ?? 0) >= SAME_LENGTH_SECONDS);
}

/** Looks in every name for the title of its folder and for those that other names show. */
function findKnownTitles(stems: readonly Stem[]): void {
	const folderTitle = stems[0]?.folder.title ?? null;
	const folderKey = keyOf(folderTitle?.words ?? []);
	const known = new Set([...titlesWithStems(stems), ...titlesWithClicks(stems), folderKey]);
	const opening = sharedWords(stems)[0];
	if (opening && folderTitle && isShortFor(opening, folderTitle)) known.add(opening);
	// One labelled stem is enough where a dash or underscore ends the title.
	const knownParts = new Set([...known, ...songsWithLabels(stems).keys()]);
	// In the folder "Strings", "Strings" is a stem like the others.
	const isStemName = wordKind(folderKey) === "role" && stems.filter((stem) => !isTechnical(stem)).length > 1;
	const isOtherSong = findOtherSongs(stems);
	for (const stem of stems) {
		if (isStemName && nameKey(stem) === folderKey) continue;
		const { words } = stem.name;
		// In the folder "99 Luftballons" the number belongs to the title.
		if (words.some((_, last) => keyOf(words.slice(0, last + 1)) === folderKey)) stem.start = 0;
		const place = titleAtStart(stem, known, knownParts) ?? titleAtEnd(stem, knownParts);
		if (place && isOtherSong({ ...stem, ...place })) takeWholeName(stem);
		else Object.assign(stem, place ?? folderTitleAtEnd(stem));
	}
}

/** Beside the finished song "Home", "Home Again" and "Home (Live)" are others, unless they are bounced together. */
function findOtherSongs(stems: readonly Stem[]): (stem: Stem) => boolean {
	const music = stems.filter((stem) => !isTechnical(stem));
	const finished = new Map(music.map((stem) => [titleKey(stem), stem]));
	const withStems = new Set(music.filter((stem) => !isWhole(stem)).map(titleKey));
	return (stem) => {
		const title = titleKey(stem);
		const song = finished.get(title);
		return (
			song !== undefined &&
			song.name !== stem.name &&
			nameKey(stem) !== title &&
			!withStems.has(title) &&
			classifyStemRole(labelOf(stem)).confidence === "medium" &&
			!areBouncedTogether([song, stem])
		);
	};
}

/** Where "Strings" and "Harmony" each have a click, they are songs. A single one may be the song's playback. */
function titlesWithClicks(stems: readonly Stem[]): string[] {
	const names = new Set(stems.filter((stem) => !isTechnical(stem)).map(nameKey));
	const titles = stems.filter(isTechnical).flatMap((stem) => {
		const place = titleAtStart(stem, names);
		return place ? titleKey({ ...stem, ...place }) : [];
	});
	const songs = stems.filter((stem) => titles.includes(nameKey(stem)));
	return songs.length > 1 && !areEquallyLong(songs) ? titles : [];
}

type TitlePlace = Pick<Stem, "from" | "to">;

function titleAtStart(
	{ name: { words }, start }: Stem,
	known: ReadonlySet<string>,
	knownParts: ReadonlySet<string> = known,
): TitlePlace | null {
	const startOf = (end: number) => keyOf(words.slice(start, end));
	const ends = words.map((_, index) => words.length - index).filter((end) => end > start);
	const to =
		ends.find((end) => (words[end]?.opensPart ?? true) && knownParts.has(startOf(end))) ??
		ends.find((end) => known.has(startOf(end)));
	return to ? { from: start, to } : null;
}

function titleAtEnd({ name: { words }, start }: Stem, knownParts: ReadonlySet<string>): TitlePlace | null {
	const from = words.findIndex(
		(word, index) => index > start && word.opensPart && knownParts.has(keyOf(words.slice(index))),
	);
	return from < 0 ? null : { from, to: words.length };
}

/** "Kick Major Tom" in the folder "Major Tom". But "Synth Bass" in the folder "Bass" is a bass. */
function folderTitleAtEnd({ name: { words }, start, folder }: Stem): TitlePlace | null {
	const title = folder.title?.words ?? [];
	const from = words.length - title.length;
	const isThere = from > start && keyOf(words.slice(from)) === keyOf(title);
	return isThere && title.some(({ key }) => wordKind(key) === "title") ? { from, to: words.length } : null;
}

/** The titles that come with stems of several kinds, as the titles of songs do. */
export function titlesWithStems(stems: readonly Stem[]): Set<string> {
	const songs = [...songsWithLabels(stems)].filter(([, files]) => new Set(files.map(kindOf)).size > 1);
	return new Set(songs.map(([title]) => title));
}

/**
 * The titles beside which files name a stem. Where most files that begin with one go on with other titles, it is the
 * band's name, and "The Ravens - Harmony" is a song.
 */
function songsWithLabels(stems: readonly Stem[]): Map<string, Stem[]> {
	const music = stems.filter((stem) => !isTechnical(stem));
	const songs = [...groupBy(stems.filter(hasTitle), titleKey)].filter(([title, files]) => {
		if (files.every(isWhole)) return false;
		const comesLast = files.some((stem) => stem.from > stem.start);
		const named = music.filter((stem) =>
			comesLast ? nameKey(stem).endsWith(title) : nameKey(stem).startsWith(title),
		);
		const others = named.filter((stem) => hasTitle(stem) && titleKey(stem) !== title).length;
		return others < 2 || others * 2 <= named.length || areEquallyLong(named);
	});
	return new Map(songs);
}

/** One file for each of several songs: finished mixes, or nothing but playbacks. */
function filesOfOneKind(stems: readonly Stem[]): Stem[] {
	const titled = stems.filter(hasTitle);
	// "Walking Bass" beside "Piano Man"
	const kinds = haveOwnLengths(titled) ? [titled] : [...groupBy(titled, kindOf).values()];
	const most = kinds.sort((a, b) => b.length - a.length)[0] ?? [];
	return new Set(most.map(titleKey)).size > 1 ? most : [];
}

/** Among finished songs a title may sound like a stem: "Major Tom", "Kids", "Original Sin", "Ride Playback". */
function nameFinishedSongs(songs: readonly Stem[]): void {
	const titled = songs.filter(hasTitle);
	const usual =
		[...groupBy(titled, labelOf)].find(([, alike]) => alike.length * 2 > titled.length)?.[0] ?? "";
	const isTitled = (stem: Stem) =>
		labelOf(stem) === usual || (hasTitle(stem) && stem.from === stem.start && isWhole(stem));
	for (const stem of songs.filter((song) => !isTitled(song))) {
		const name = labelOf({ ...stem, from: stem.start, to: stem.start });
		takeWholeName(stem);
		if (usual && name.endsWith(` ${usual}`)) stem.to -= usual.split(" ").length;
	}
}

export function nameByFolder(stems: readonly Stem[]): void {
	const song = stems[0]?.folder.title ?? null;
	for (const stem of stems) {
		stem.song = song;
		// What looked like a title is part of the stem's name.
		if (!song || titleKey(stem) !== keyOf(song.words)) stem.from = stem.to = stem.start;
	}
}

function nameByFiles(stems: readonly Stem[]): void {
	const titled = stems.filter(hasTitle);
	const titlesComeLast = titled.filter((stem) => stem.from > stem.start).length * 2 > titled.length;
	if (titlesComeLast) findTitlesAtEnd(stems);
	const titlesComeFirst = titled.filter((stem) => stem.from === stem.start).length * 2 > titled.length;
	if (titlesComeFirst && new Set(titled.map(titleKey)).size > 1) {
		findTitlesOfSideWords(stems.filter((stem) => !hasTitle(stem)));
		findKnownTitles(stems);
	}
	const songs = [...groupBy(stems.filter(hasTitle), titleKey).values()];
	const folderTitle = stems[0]?.folder.title ?? null;
	for (const song of songs) {
		const title =
			songs.length === 1 && folderTitle && isNamedAfter(song, folderTitle) ? folderTitle : commonTitle(song);
		for (const stem of song) stem.song = title;
	}
	const onlySong = songs.length === 1 ? (songs[0]?.[0]?.song ?? null) : null;
	for (const stem of stems) stem.song ??= onlySong ?? (isTechnical(stem) ? null : folderTitle);
}

/** Lets titles grow song by song; numbers that several files share tell "1 Stay Kick" from "2 Stay High Kick". */
function extendTitles(stems: readonly Stem[]): void {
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

/** "NIGHTDRIVE", "ND" or "Ann Ode - Night Drive" in the folder "Night Drive". */
function isNamedAfter(song: readonly Stem[], title: SongTitle): boolean {
	const folderKey = keyOf(title.words);
	return song.every((stem) => {
		const words = stem.name.words.slice(stem.from, stem.to);
		return (
			words.some((_, index) => keyOf(words.slice(index)) === folderKey) || isShortFor(keyOf(words), title)
		);
	});
}

/** "ND" for "Night Drive", "WF" for "Wildfire", "LMI" for "Let Me In (Live)". */
function isShortFor(key: string, { words }: SongTitle): boolean {
	const initials = words.map((word) => word.key[0]).join("");
	return (
		key === initials ||
		(/^\p{L}{2,3}$/u.test(key) && new RegExp(`^${[...key].join(".*")}`).test(keyOf(words)))
	);
}

/** The spelling that most stems use. */
function commonTitle(song: readonly Stem[]): SongTitle | null {
	const spellings = [
		...groupBy(song, ({ name, from, to }) => writeTitle(name, name.words.slice(from, to))).values(),
	];
	const stem = spellings.sort((a, b) => b.length - a.length)[0]?.[0];
	if (!stem) return null;
	const { name, start, from, to } = stem;
	const number = start === 1 ? (name.words[0] ?? null) : null;
	const isShared = song.every((other) => other.start === start && other.name.words[0]?.key === number?.key);
	return { name, words: name.words.slice(from, to), number: isShared ? number : null };
}

/** Among songs, "Kids - Kick" and "Kids - Bass" are stems of the song "Kids", and "Intro Pad" of an "Intro". */
function findTitlesOfSideWords(stems: readonly Stem[]): void {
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

/** The words that all names begin with; each keeps one of its own. */
export function sharedWords(stems: readonly Stem[]): string[] {
	const [first = [], ...others] = stems.map(({ name, start }) =>
		name.words.slice(start).map(({ key }) => key),
	);
	const end = first.findIndex(
		(word, index) =>
			index === first.length - 1 ||
			others.some((words) => words[index] !== word || index === words.length - 1),
	);
	return first.slice(0, Math.max(0, end));
}

/** Among "Kick Home" and "Bass Home", "Kick Broken Strings" is no stem called "Strings". */
function findTitlesAtEnd(stems: readonly Stem[]): void {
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

function takeWholeName(stem: Stem): void {
	Object.assign(stem, { from: stem.start, to: stem.name.words.length });
}

export function isTechnical(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).stemCategory === "technical";
}

function isTechnicalWord(word: string): boolean {
	return classifyStemRole(word).stemCategory === "technical";
}

export function isWhole(stem: Stem): boolean {
	return kindOf(stem) === "whole";
}

/** The role in the label; finished mixes and playbacks count as one kind. */
function kindOf(stem: Stem): string {
	const { role, confidence } = classifyStemRole(labelOf(stem));
	return confidence === "medium" || role === "Backing Track" || role === "Master" ? "whole" : role;
}
