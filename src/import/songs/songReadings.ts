import { groupBy } from "../../core/groupBy.ts";
import { keyOf, numberOf } from "../roles/stemNames.ts";
import { CONTAINER_WORDS, isArticle, SECTION_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import type { NameWord } from "./nameWords.ts";
import type { Stem } from "./stem.ts";
import { isPlaybackWord, labelOfWords, namesRole } from "./stemLabels.ts";
import { type SongNames, weighStems } from "./stemsOfSong.ts";
import { isNamedAfterFolder, type Place, placeFolderTitle, placeTitle, titleOf } from "./titlePlaces.ts";

export type Song = readonly Place[];

/**
 * One way to find songs in the names of files. Like a person, the program takes the one for which it has to assume the
 * least: few songs, and few stems that are called like nothing known.
 */
interface Reading {
	songs: Song[];
	/** What speaks against it, where each song costs 1. */
	cost: number;
}

interface FolderNames extends SongNames {
	/** Whether its files may be the stems of the song that it is called after. */
	couldBeSong: boolean;
	/** Whether its files count as one song: "01 Kick", "01 Bass". */
	sharesNumber: boolean;
}

/** Finds the titles in the names of a folder's files, be they before or behind what the stems are called. */
export function readFolder(stems: readonly Stem[], names: ImportNames, holdsSongFolders: boolean): Song[] {
	const readPart = (part: readonly Stem[], sharesNumber: boolean): Reading => {
		const isAmongStems = names.isAmongStems && !sharesNumber;
		const folder = { ...names, isAmongStems, sharesNumber, isSongFolder: false };
		const inFront = { ...folder, couldBeSong: !holdsSongFolders, isBehind: false };
		const behind = { ...folder, couldBeSong: false, isBehind: true };
		const [front, back] = [readNames(part, inFront), readNames(part, behind)];
		return back.cost < front.cost
			? readOthers(back, { ...inFront, couldBeSong: false })
			: readOthers(front, behind);
	};
	const whole = readPart(stems, false);
	const numbers = groupBy(stems, numberOf);
	const uncounted = numbers.get("")?.length ?? 0;
	// Numbers of songs come with several files: "01 Kick", "01 Bass". "12 String" and "80s Synth" count nothing.
	const areCounted = [...numbers.keys()].filter(Boolean).length * 2 <= stems.length - uncounted;
	if (!areCounted || numbers.size < 2) return whole.songs;
	const parts = join([...numbers].map(([number, part]) => readPart(part, number !== "")));
	// Only side by side, "01 Ann Ode Drums Home" and "02 Ann Ode Drums Sky" tell the act from the title.
	const isSurer = uncounted === 0 && whole.cost <= parts.cost && whole.songs.length === parts.songs.length;
	// "04. Adlibs", "04. Vox", "05. Drums" and "05. Bass" are two songs, though one would cost less.
	return (parts.cost <= whole.cost + 2 && !isSurer ? parts : whole).songs;
}

/** Among songs called "Home - Drums", another may come as "Drums - Sky", "Bass - Sky" and "Keys - Sky". */
function readOthers(found: Reading, folder: FolderNames): Reading {
	const songs = found.songs.filter((song) => song.length > 1);
	const stems = found.songs.flatMap((song) => (song.length > 1 ? [] : song.map(({ stem }) => stem)));
	if (songs.length === 0) return found;
	const others = readNames(stems, folder);
	const saved = readAlone(stems).cost - others.cost;
	// Two files are too few: "Vox - Home" and "Gtr - Home" may be late stems of a song that was found.
	return saved > 1 ? { songs: [...songs, ...others.songs], cost: found.cost - saved } : found;
}

/** The files of a folder may be the stems of the song that it is called after, or bring titles of their own. */
function readNames(stems: readonly Stem[], folder: FolderNames): Reading {
	const groups = readByNextWord(stems, 0, folder);
	const songs = join(groups);
	if (!folder.couldBeSong) return songs;
	// "04. Adlibs" and "04. Drums" have no other title, but "00 Intro Pad" and "00 Intro Kick" are better called "Intro".
	const places = stems.map((stem) => (folder.sharesNumber ? placeTitle(stem, 0, 1) : placeFolderTitle(stem)));
	const song = readAsSong(places, groups, { ...folder, isSongFolder: true });
	// Numbers may count instruments: "01 Kick", "01 Snare", "02 Bass DI", "02 Bass Amp".
	if (folder.sharesNumber) song.cost += 0.5;
	// Among other songs, "02 Metronome" and "04 Click" are none that is called like the folder.
	const isMostOfFolder = (song.songs[0]?.length ?? 0) * 2 > stems.length;
	return isMostOfFolder ? leastOf(songs, song) : songs;
}

/** Files that share some words are one song, unless those that share the next word, too, are better read as others. */
function readAlike(stems: readonly Stem[], sharedWords: number, folder: FolderNames): Reading {
	if (stems.length === 1) return readAlone(stems);
	const groups = readByNextWord(stems, sharedWords, folder);
	const songs = join(groups);
	const places = stems.map((stem) => {
		const from = folder.isBehind ? stem.end - sharedWords : stem.start;
		return placeTitle(stem, from, from + sharedWords);
	});
	const [title = []] = places.map(titleOf);
	// "The" is none, nor is the band that all folders name, nor what ends "Home (Karaoke)", "Click Track" and "Drums v3".
	const isBand =
		folder.trustsFolders &&
		title.every(({ key }) => folder.bands.has(key)) &&
		!places.every(isNamedAfterFolder);
	const endsStem =
		isPlaybackWord(title.at(-1)) || title.every(({ key }) => CONTAINER_WORDS.has(key) || /^\d$/.test(key));
	const isEnd = folder.isBehind && (endsStem || places.some(goesOnInTitle));
	const isTitle = !title.every(isArticle) && !isBand && !isEnd;
	return groups.length > 1 && isTitle ? leastOf(songs, readAsSong(places, groups, folder)) : songs;
}

/** "Take on Me" and "Count on Me" are no stems of a song called "on Me", but "Vocals only - Home" is one of "Home". */
function goesOnInTitle(place: Place): boolean {
	const { text } = place.stem.name;
	const title = titleOf(place);
	const [first, ...others] = title.map(({ start }) => text.charAt(start));
	const isKnown = wordKind(title[0]?.key ?? "") !== "title";
	return !place.isParted && !isKnown && /\p{Ll}/u.test(first ?? "") && /\p{Lu}/u.test(others.join(""));
}

interface Group extends Reading {
	stems: readonly Stem[];
}

function readByNextWord(stems: readonly Stem[], sharedWords: number, folder: FolderNames): Group[] {
	const nextWord = ({ name, start, end }: Stem) =>
		(folder.isBehind ? name.words.slice(start, end).at(-1 - sharedWords) : name.words[start + sharedWords])
			?.key;
	return [...groupBy(stems, nextWord)].map(([word, group]) => ({
		...(word === undefined ? readAlone(group) : readAlike(group, sharedWords + 1, folder)),
		stems: group,
	}));
}

/** Every file is a song, but "Drums/Home" and "Bass/Home" are one. */
function readAlone(stems: readonly Stem[]): Reading {
	const songs = stems.map((stem) => [placeTitle(stem, stem.start, stem.name.words.length)]);
	// "Full Mix" and "Home Click" are hardly called like their songs, but "Intro Playback" and "22 Karaoke" may be.
	const saysNoTitle = (title: readonly NameWord[]) => {
		const label = labelOfWords(title);
		const isPlayback = namesRole(label) && label.kind === "whole";
		return (
			label.isTechnical || (isPlayback && !title.some(({ key }) => SECTION_WORDS.has(key) || /^\d/.test(key)))
		);
	};
	const areClicks = songs.flat().some((place) => saysNoTitle(titleOf(place)));
	const titles = new Set(songs.flat().map((place) => keyOf(titleOf(place))));
	return { songs, cost: (areClicks ? 1.3 : 1) * titles.size };
}

/** A song of all groups that are better read as its stems than as songs of their own. */
function readAsSong(places: readonly Place[], groups: readonly Group[], names: SongNames): Reading {
	const costs = weighStems(places, names);
	const weigh = ({ stems }: Group) => stems.reduce((sum, stem) => sum + (costs.stems.get(stem) ?? 0), 0);
	const isOwn = (group: Group) => weigh(group) < group.cost;
	const own = groups.filter(isOwn);
	const stems = new Set(own.flatMap((group) => group.stems));
	const song = {
		songs: [places.filter(({ stem }) => stems.has(stem))],
		cost: own.reduce((sum, group) => sum + weigh(group), costs.song),
	};
	return join([song, ...groups.filter((group) => !isOwn(group))]);
}

function join(readings: readonly Reading[]): Reading {
	return {
		songs: readings.flatMap(({ songs }) => songs),
		cost: readings.reduce((sum, { cost }) => sum + cost, 0),
	};
}

function leastOf(first: Reading, second: Reading): Reading {
	return second.cost < first.cost ? second : first;
}
