import { groupBy } from "../../core/groupBy.ts";
import { numberOf } from "../roles/stemNames.ts";
import { isArticle } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import { isTechnical, type Stem } from "./stem.ts";
import { isInstrument, isPlaybackWord, labelOfWords } from "./stemLabels.ts";
import { weighStems } from "./stemsOfSong.ts";
import { type Place, placeFolderTitle, placeTitle, titleOf } from "./titlePlaces.ts";

export type Song = readonly Place[];

/** One way to sort files into songs. Like a person, the program takes the one that leaves the least in doubt. */
interface Reading {
	songs: readonly Song[];
	/** 1 for each song, and what is doubtful about its stems. */
	doubt: number;
}

/** Files that go on with the same word. */
interface Group extends Reading {
	stems: readonly Stem[];
}

interface Names extends ImportNames {
	/** Whether titles stand behind: "Kick - Home", "Bass - Home". */
	isBehind: boolean;
}

/** What tells for a song that is called after its folder, above all among folders of stems. */
const FOLDER_SONG = -0.55;
const AMONG_SONG_FOLDERS = -1.55;
/** "Click" and "Playback" are hardly songs. */
const LONE_CLICK = 0.3;
/** What tells for numbers that count songs, not stems. */
const COUNTED_SONGS = 1;

/** "04. Adlibs" and "04. Drums" have no other title. */
const placeNumber = (stem: Stem) => placeTitle(stem, 0, 1);

/** Finds the titles in the names of a folder's files, be they before or behind what the stems are called. */
export function readFolder(stems: readonly Stem[], names: ImportNames, holdsSongFolders: boolean): Song[] {
	/** The files may bring titles of their own, or be the stems of the song that their folder or number names. */
	const readPart = (part: readonly Stem[], placeWhole?: (stem: Stem) => Place): Reading => {
		const groups = readByNextWord(part, 0, { ...names, isBehind: false });
		const behind = join(readByNextWord(part, 0, { ...names, isBehind: true }));
		const front = join(groups);
		const titled = behind.doubt < front.doubt ? behind : front;
		if (!placeWhole || (placeWhole === placeNumber && front.songs.length === 1)) return titled;
		const isAmongSongFolders = placeWhole === placeFolderTitle && names.hasFolders && names.isAmongStems;
		const song = readAsSong(
			part.map(placeWhole),
			groups,
			{ ...names, isBehind: false },
			isAmongSongFolders ? AMONG_SONG_FOLDERS : FOLDER_SONG,
		);
		const countMusic = (files: readonly Stem[]) => files.filter((stem) => !isTechnical(stem)).length;
		const own = (song.songs[0] ?? []).map(({ stem }) => stem);
		const isMost = own.length * 2 > part.length && countMusic(own) * 2 >= countMusic(part);
		return isMost && song.doubt < titled.doubt ? song : titled;
	};
	const whole = readPart(stems, holdsSongFolders ? undefined : placeFolderTitle);
	const numbers = [...groupBy(stems, numberOf)];
	const counted = join(numbers.map(([number, part]) => readPart(part, number ? placeNumber : undefined)));
	const areNumbered = numbers.length > 1 && stems.filter(numberOf).length > 1;
	const areCounted = areNumbered && counted.doubt <= whole.doubt + COUNTED_SONGS;
	return [...(areCounted ? counted : whole).songs];
}

function readByNextWord(stems: readonly Stem[], sharedWords: number, names: Names): Group[] {
	const nextWord = ({ name, start, end }: Stem) =>
		(names.isBehind ? name.words.slice(start, end).at(-1 - sharedWords) : name.words[start + sharedWords])
			?.key;
	return [...groupBy(stems, nextWord)].map(([word, group]) => ({
		...(word === undefined || group.length === 1 ? readAlone(group) : read(group, sharedWords + 1, names)),
		stems: group,
	}));
}

/** Files that share some words are one song, unless those that share the next word, too, are better read as others. */
function read(stems: readonly Stem[], sharedWords: number, names: Names): Reading {
	const groups = readByNextWord(stems, sharedWords, names);
	const apart = join(groups);
	const places = stems.map((stem) => {
		const from = names.isBehind ? stem.end - sharedWords : stem.start;
		return placeTitle(stem, from, from + sharedWords);
	});
	if (apart.songs.length === 1 || isNoTitle(places, names.isBehind)) return apart;
	const song = readAsSong(places, groups, names);
	return song.doubt < apart.doubt ? song : apart;
}

/** "The", "Click" before "Home" and "Sky", and "Drums" behind them */
function isNoTitle(places: readonly Place[], isBehind: boolean): boolean {
	const title = places[0] ? titleOf(places[0]) : [];
	if (title.every(isArticle) || (isBehind && isPlaybackWord(title.at(-1)))) return true;
	const label = labelOfWords(title);
	const isStem = isBehind
		? label.oddWords === 0
		: isInstrument(label) && (label.isTechnical || label.kind === "whole");
	return isStem && places.filter(({ rest }) => isInstrument(labelOfWords(rest))).length * 2 <= places.length;
}

/** Every file is a song, but "Drums/Home" and "Bass/Home" are one. */
function readAlone(stems: readonly Stem[]): Reading {
	const songs = stems.map((stem) => [placeTitle(stem, stem.start, stem.name.words.length)]);
	const areClicks = songs.flat().some((place) => {
		const label = labelOfWords(titleOf(place));
		return label.isTechnical || (isInstrument(label) && label.kind === "whole");
	});
	const folders = new Set(stems.map(({ folder }) => folder.sortedBy));
	return { songs, doubt: ((areClicks ? 1 + LONE_CLICK : 1) * stems.length) / folders.size };
}

/** A song of all groups that are better read as its stems than as songs of their own. */
function readAsSong(places: readonly Place[], groups: readonly Group[], names: Names, folder = 0): Reading {
	const doubts = weighStems(places, names, names.isBehind, folder < 0);
	const weigh = ({ stems }: Group) => stems.reduce((sum, stem) => sum + (doubts.stems.get(stem) ?? 0), 0);
	const isOwn = (group: Group) => weigh(group) < group.doubt;
	const own = groups.filter(isOwn);
	const stems = new Set(own.flatMap((group) => group.stems));
	const song = {
		songs: [places.filter(({ stem }) => stems.has(stem))],
		doubt: own.reduce((sum, group) => sum + weigh(group), doubts.song + folder),
	};
	return join([song, ...groups.filter((group) => !isOwn(group))]);
}

function join(readings: readonly Reading[]): Reading {
	return {
		songs: readings.flatMap(({ songs }) => songs),
		doubt: readings.reduce((sum, { doubt }) => sum + doubt, 0),
	};
}
