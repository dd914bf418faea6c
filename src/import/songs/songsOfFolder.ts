import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, labelOf, nameKey, nameStem, titleKey } from "../roles/stemNames.ts";
import { CONTAINER_WORDS, COUNTED_WORDS } from "../roles/stemVocabulary.ts";
import { findSongsByLength, findSongsOfClicks } from "./filesOfSongs.ts";
import { type NameWord, writeTitle } from "./nameWords.ts";
import {
	extendTitles,
	findKnownTitles,
	findTitlesAtEnd,
	findTitlesOfSideWords,
	isShortFor,
	titlesWithStems,
} from "./sharedTitles.ts";
import type { SongTitle } from "./songTitles.ts";
import { splitVersions } from "./songVersions.ts";
import {
	areBouncedTogether,
	areEquallyLong,
	groupByLength,
	haveOwnLengths,
	isClick,
	isTechnical,
	isWhole,
	kindOf,
	type Stem,
	takeNumberForTitle,
	takeWholeName,
} from "./stem.ts";

/** Names the song of every stem of one folder, which may hold folders of songs, too. */
export function nameSongs(stems: readonly Stem[], holdsSongFolders: boolean): void {
	countVoices(stems);
	takeNumbersForTitles(stems);
	joinSides(stems);
	keepTitlesWhole(stems);
	findSongsOfClicks(stems);
	findSongsByLength(stems);
	extendTitles(stems);
	findKnownTitles(stems);

	const music = stems.filter((stem) => !isTechnical(stem));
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
	const areFinished = holdsSongFolders && !areEquallyLong(music);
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

/**
 * "Track 01", "AudioTrack 02" and "03" are songs where each has a length of its own, and stems where they share one.
 * "Audio 1" is always a stem.
 */
function areTracksOfDisc(music: readonly Stem[]): boolean {
	const isNumber = ({ key }: NameWord) => /^\d+$/.test(key);
	const isCounted = ({ key }: NameWord) => COUNTED_WORDS.has(key);
	const isAudio = ({ key }: NameWord) => CONTAINER_WORDS.has(key);
	const isTrack = ({ name: { words } }: Stem) =>
		words.every((word) => isNumber(word) || isCounted(word) || isAudio(word)) &&
		(words.some(isCounted) || words.every(isNumber));
	return music.length > 2 && music.every(isTrack) && groupByLength(music).length * 4 > music.length * 3;
}

/** "Piano Man" is a title, unless "Man" has other stems, or other songs a piano. */
function keepTitlesWhole(stems: readonly Stem[]): void {
	const isBehindDash = ({ name, from }: Stem) =>
		/[-–—_]\s*$/.test(name.text.slice(0, name.words[from]?.start));
	const behindStems = stems.filter((stem) => stem.from > stem.start && !isBehindDash(stem));
	const names = new Set(stems.map(nameKey));
	const titles = groupBy(stems, titleKey);
	const labels = groupBy(behindStems, labelOf);
	const isTitle = (stem: Stem) => {
		const [name, title] = [nameKey(stem), titleKey(stem)];
		const namesakes = titles.get(title) ?? [];
		// "Piano Man" and "Tambourine Man" among others
		const areSongs = haveOwnLengths(namesakes) && namesakes.length * 2 <= stems.length;
		const alike = [...(areSongs ? [] : namesakes), ...(labels.get(labelOf(stem)) ?? [])];
		const isKnown = names.has(title) || title === keyOf(stem.folder.title?.words ?? []);
		return !isKnown && alike.every((other) => nameKey(other) === name) && !isClickOfSong(stem, stems);
	};
	behindStems.filter(isTitle).forEach(takeWholeName);
}

/** A click is as long as its song; "Click Boom" has a length of its own. */
function isClickOfSong(stem: Stem, stems: readonly Stem[]): boolean {
	return isClick(stem) && stems.some((other) => other !== stem && areBouncedTogether([stem, other]));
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

/** "Home.L" and "Home.R" are the song "Home". */
function joinSides(stems: readonly Stem[]): void {
	const isSide = ({ name: { words } }: Stem) => words.length > 1 && /^[lr]$/.test(words.at(-1)?.key ?? "");
	for (const sides of groupBy(stems.filter(isSide), (stem) => nameKey(stem).slice(0, -1)).values()) {
		const areOther = sides.some(({ seconds }) => seconds > 0) && !areEquallyLong(sides);
		if (areOther || new Set(sides.map(nameKey)).size < 2) continue;
		for (const stem of sides) Object.assign(stem, nameStem(stem.name, stem.name.words.slice(0, -1)));
	}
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
	const untitled = stems.filter((stem) => !hasTitle(stem) && !isTechnical(stem));
	const areAmongSongs = new Set(stems.filter(hasTitle).map(titleKey)).size > 1;
	// "505" and "Strings" are songs, too.
	if (areAmongSongs && haveOwnLengths(untitled)) untitled.forEach(takeWholeName);
	const songs = [...groupBy(stems.filter(hasTitle), titleKey).values()].flatMap((song) =>
		splitVersions(song, song.length === stems.length).map((files, version) => ({ files, version })),
	);
	const folderTitle = stems[0]?.folder.title ?? null;
	for (const { files, version } of songs) {
		const isFolder = songs.length === 1 && folderTitle && isNamedAfter(files, folderTitle);
		const title = isFolder ? folderTitle : commonTitle(files, version);
		for (const stem of files) stem.song = title;
	}
	const onlySong = songs.length === 1 ? (songs[0]?.files[0]?.song ?? null) : null;
	for (const stem of stems) stem.song ??= onlySong ?? (isTechnical(stem) ? null : folderTitle);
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
