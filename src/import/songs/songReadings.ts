import { groupBy } from "../../core/groupBy.ts";
import { keyOf, nameKey, numberOf } from "../roles/stemNames.ts";
import { CHANNEL_WORDS, CONTAINER_WORDS, isArticle } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import { type ClickFacts, placeLoneTitle } from "./loneFiles.ts";
import type { NameWord } from "./nameWords.ts";
import { areEquallyLong, groupByLength, isTechnical, type Stem } from "./stem.ts";
import { isInstrument, labelOfWords } from "./stemLabels.ts";
import { weighStems } from "./stemsOfSong.ts";
import { type Place, placeFolderTitle, placeTitle, titleOf } from "./titlePlaces.ts";

/**
 * One way to find songs in the names of files. Like a person, the program takes the one for which it has to assume the
 * least: few songs, and few stems that are called like nothing known.
 */
interface Reading {
	songs: readonly (readonly Place[])[];
	assumptions: number;
}

interface Folder extends ImportNames, ClickFacts {
	size: number;
	/** Whether titles stand behind: "Kick - Home", "Bass - Home". */
	isBehind: boolean;
	/** Whether its files may be the stems of the song that it is called after. */
	couldBeSong: boolean;
	/** Whether its files count as one song: "01 Kick", "01 Bass". */
	sharesNumber: boolean;
}

/** Finds the titles in the names of a folder's files, be they before or behind what the stems are called. */
export function readFolder(stems: readonly Stem[], names: ImportNames, holdsSongFolders: boolean): Place[] {
	const numbered = stems.filter(({ start }) => start === 1);
	const numbersCountSongs = new Set(numbered.map(numberOf)).size * 2 <= numbered.length;
	const parts = numbersCountSongs ? [...groupBy(stems, numberOf).values()] : [stems];
	return parts.flatMap((part) => {
		const sharesNumber = numbersCountSongs && part[0]?.start === 1;
		const folder = { ...names, ...findClickFacts(part), size: part.length, sharesNumber };
		const couldBeSong = !holdsSongFolders;
		const front = readNames(part, { ...folder, couldBeSong, isBehind: false });
		const behind = readNames(part, { ...folder, couldBeSong: false, isBehind: true });
		const { songs } = behind.assumptions < front.assumptions ? behind : front;
		const places = keepVersionsApart(songs).flat().map(joinSecondFile);
		return sharesNumber
			? places.map((place) => (place.from < place.to ? place : placeNumber(place)))
			: places;
	});
}

function findClickFacts(stems: readonly Stem[]): ClickFacts {
	const equallyLong = new Set(groupByLength(stems).flatMap((group) => (group.length > 1 ? group : [])));
	const numbers = new Set(stems.filter(({ start }) => start === 1).map(numberOf)).size;
	return {
		equallyLong,
		holdsClicks: [...equallyLong].some(isTechnical),
		areNumberedSongs: numbers === stems.length,
	};
}

/** The files of a folder may be the stems of the song that it is called after, or bring titles of their own. */
function readNames(stems: readonly Stem[], folder: Folder): Reading {
	const groups = readByNextWord(stems, 0, folder);
	const songs = join(groups);
	if (!folder.couldBeSong) return songs;
	const places = stems.map(placeFolderTitle);
	const song = readAsSong(places, groups, folder);
	const isOnlySong = song.songs.length === 1;
	if (!isOnlySong && !folder.sharesNumber) return songs;
	const isNamed = !places.some(hasTitle) && namesSong(songs);
	const isBetter = song.assumptions < songs.assumptions;
	return isBetter || (isOnlySong && !isNamed && song.assumptions === songs.assumptions) ? song : songs;
}

/** "Home Kick" and "Home Bass", but neither "Drums L" and "Drums R" nor "Track 1" and "Track 2" */
function namesSong({ songs: [song = [], ...others] }: Reading): boolean {
	const [title = [], ...stems] = song.map(titleOf);
	return others.length === 0 && stems.length > 0 && !isInstrument(labelOfWords(title)) && isTitle(title);
}

/** No song is called "The", "Track" or "v2", but one is "22". */
function isTitle(words: readonly NameWord[]): boolean {
	const isNumber = ({ key }: NameWord) => /^\d+$/.test(key);
	const saysNothing = (word: NameWord) =>
		isArticle(word) || CONTAINER_WORDS.has(word.key) || CHANNEL_WORDS.has(word.key) || isNumber(word);
	return words.every(isNumber) || !words.every(saysNothing);
}

/** Files that share some words are one song, unless those that share the next word, too, are better read as others. */
function read(stems: readonly Stem[], sharedWords: number, folder: Folder): Reading {
	const [first, ...others] = stems;
	if (first && others.length === 0) return readAlone(first, folder);
	const groups = readByNextWord(stems, sharedWords, folder);
	const songs = join(groups);
	const places = stems.map((stem) => placeTitle(stem, sharedWords, folder.isBehind));
	if (groups.length === 1 || !places.map(titleOf).every(isTitle)) return songs;
	const song = readAsSong(places, groups, folder);
	return song.assumptions < songs.assumptions ? song : songs;
}

interface Group extends Reading {
	stems: readonly Stem[];
}

function readByNextWord(stems: readonly Stem[], sharedWords: number, folder: Folder): Group[] {
	const nextWord = ({ name, start }: Stem) =>
		(folder.isBehind ? name.words.slice(start).at(-1 - sharedWords) : name.words[start + sharedWords])?.key;
	return [...groupBy(stems, nextWord)].map(([word, group]) => {
		const isWhole = word === undefined;
		const reading = isWhole
			? join(group.map((stem) => readAlone(stem, folder)))
			: read(group, sharedWords + 1, folder);
		return { ...reading, stems: group };
	});
}

function readAlone(stem: Stem, folder: Folder): Reading {
	return { songs: [[placeLoneTitle(stem, folder)]], assumptions: 1 };
}

/** A song of all groups that are better read as its stems than as songs of their own. */
function readAsSong(places: readonly Place[], groups: readonly Group[], folder: Folder): Reading {
	const weights = weighStems(places, { ...folder, isFolder: places.length === folder.size });
	const weightOf = new Map(places.map(({ stem }, index) => [stem, weights[index] ?? 0]));
	const weigh = ({ stems }: Group) => stems.reduce((sum, stem) => sum + (weightOf.get(stem) ?? 0), 0);
	const isOwn = (group: Group) => weigh(group) < group.assumptions;
	const own = groups.filter(isOwn);
	const stems = new Set(own.flatMap((group) => group.stems));
	const song = {
		songs: [places.filter(({ stem }) => stems.has(stem))],
		assumptions: own.reduce((sum, group) => sum + weigh(group), 1),
	};
	return join([song, ...groups.filter((group) => !isOwn(group))]);
}

/** "Home Playback" and "Home Playback (-2)" are two songs, and each is called by its whole name. */
function keepVersionsApart(songs: Reading["songs"]): Reading["songs"] {
	const keyFor = ([first]: readonly Place[]) => (first ? keyOf(titleOf(first)) : "");
	const isPlayback = (song: readonly Place[]) => song.length === 1 && song.every((place) => hasTitle(place));
	const titles = groupBy(songs, keyFor);
	return songs.map((song) => {
		const isVersion = isPlayback(song) && (titles.get(keyFor(song))?.length ?? 0) > 1;
		return isVersion
			? song.map(({ stem }) => placeTitle(stem, stem.name.words.length - stem.start, false))
			: song;
	});
}

/** "Keys - Home 2" is a second file of "Keys - Home", if it is as long. */
function joinSecondFile(place: Place, _: number, places: readonly Place[]): Place {
	const { stem, rest } = place;
	const isFirst = (other: Place) =>
		other.rest.length > 0 &&
		/^\d$/.test(nameKey(stem).replace(nameKey(other.stem), "")) &&
		areEquallyLong([stem, other.stem]);
	const first = rest.length === 0 && places.find(isFirst);
	return first ? { ...place, from: first.from, to: first.to } : place;
}

/** "04. Adlibs" and "04. Drums" have no other title. */
function placeNumber({ stem }: Place): Place {
	return { ...placeTitle({ ...stem, start: 0 }, 1, false), stem };
}

function hasTitle({ from, to }: Place): boolean {
	return from < to;
}

function join(readings: readonly Reading[]): Reading {
	return {
		songs: readings.flatMap(({ songs }) => songs),
		assumptions: readings.reduce((sum, { assumptions }) => sum + assumptions, 0),
	};
}
