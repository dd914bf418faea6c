import { groupBy } from "../../core/groupBy.ts";
import { keyOf } from "../roles/stemNames.ts";
import { CHANNEL_SIDES, VERSION_WORDS, WITH_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import type { NameWord } from "./nameWords.ts";
import { isInBrackets } from "./songTitles.ts";
import { groupByLength, type Stem } from "./stem.ts";
import { isInstrument, isPlaybackWord, type Label, labelOfWords, namesVersion } from "./stemLabels.ts";
import type { Place } from "./titlePlaces.ts";

/** How the files are named that may be one song. */
export interface SongNames extends ImportNames {
	/** Whether the title stands behind: "Kick - Home", "Bass - Home". */
	isBehind: boolean;
	/** Whether the folder's title is theirs. */
	isSongFolder: boolean;
}

/**
 * What has to be assumed to read files as the stems of a song, where each song counts as 1. Measured on thousands of
 * made-up deliveries.
 */
const ASSUMED = {
	/** "Home - Whale"; each further word makes a title more likely: "Home and Away". */
	oddStem: 1.1,
	oddWord: 0.4,
	/** The share of it that falls away beside nothing but instruments. */
	amongInstruments: 0.5,
	/** "Home - Whale" beside "Sky - Whale" */
	usualStem: 0.6,
	/** "Home 1" and "Home 2" */
	counted: 0.8,
	/** "Strings" and "Piano Man" may be songs. */
	instrument: 0.4,
	/** "Home Playback" and "Home Karaoke" */
	secondPlayback: 0.6,
	noInstruments: 0.5,
	songFolder: -0.5,
	amongSongFolders: -0.8,
	equallyLong: -0.25,
	/** Where all others are equally long. */
	otherLength: 0.3,
	/** Two songs have two lengths. */
	noCommonLength: 0.95,
};

/** By which one stem may outlast another. */
const LONGEST_TAIL_SECONDS = 7.5;

/** A file on trial. */
interface Candidate extends Place {
	key: string;
	label: Label;
	isMusic: boolean;
	/** "Home Kick" */
	isPart: boolean;
	/** "Home Playback" */
	isPlayback: boolean;
	/** Other songs have the same. */
	isUsual: boolean;
}

interface Assumptions {
	/** For the song itself. */
	song: number;
	/** For each stem; infinity for those that are none. */
	stems: ReadonlyMap<Stem, number>;
}

/**
 * Weighs files that share a title as the stems of one song. Beside "Home - Drums" and "Home - Bass", "Home - Whale" costs
 * less than a second song would, so it is a stem; "Home (Live)" names a version, and no version is a stem.
 */
export function weighStems(places: readonly Place[], names: SongNames): Assumptions {
	const files = places.map((place) => describe(place, names));
	const music = files.filter(({ isMusic }) => isMusic);
	// "Thunder Road Kids" and "Thunder Road Kids (Live)" are no choirs.
	const shared = countShared(music);
	const others = findOtherSongs(files, names.isBehind, shared);
	// "Moog Bass", "Moog Lead", "Juno Bass" and "Juno Lead" beside "Drums", or the parts of a song
	const areParts = names.isSongFolder && files.some((file) => file.isPart && !others.includes(file));
	const ofOtherSongs = new Set(areParts ? [] : others);
	const parts = music.filter((file) => file.isPart && !ofOtherSongs.has(file));
	const hasClick = files.some(({ isMusic, label }) => !isMusic && isInstrument(label));
	// "Szene 1 Playback" and "Szene 4 Playback"
	const [counted, ...othersCounted] = new Set(music.map(({ key }) => /^\d+(\D.*)/.exec(key)?.[1]));
	const areCounted = counted !== undefined && othersCounted.length === 0 && music.length > 1;
	const areInBrackets = files.filter(inBrackets).length * 2 > files.length;
	// "Guitar Man" and "Piano Man" are two songs, but not "Guitar - Man" and "Piano - Man".
	const isParted = music.every((file) => file.isParted);
	const doubtful = names.isBehind && !isParted ? 2 : Number(names.isBehind || names.isSongFolder);
	const areMostlyParts = parts.length > doubtful && parts.length * 2 - doubtful >= music.length;
	// A folder of finished songs has some that are nearly as long as others.
	const tail = names.isSongFolder && parts.length === 0 && !hasClick ? undefined : LONGEST_TAIL_SECONDS;
	const weighLength = compareLengths(music, parts, areMostlyParts, tail);
	/** "Home Playback" beside "Home Mix", but not beside "Home Karaoke" */
	const isOnly = ({ label }: Candidate) =>
		music.filter((other) => other.isPlayback && other.label.role === label.role).length === 1;
	const areAllParts =
		names.isSongFolder && shared === 0 && music.every(({ isPart, isPlayback }) => isPart || isPlayback);
	const isKnown = (file: Candidate) => {
		if (!file.isMusic) return isInstrument(file.label);
		if (file.isPlayback) return isOnly(file);
		return file.isPart && (file.isUsual || areAllParts || (areMostlyParts && file.from < file.to));
	};
	const weighName = ({ key, label, isPart, isPlayback, isUsual }: Candidate) => {
		if (key === "" || CHANNEL_SIDES.includes(key)) return 0;
		if (isPlayback) return ASSUMED.secondPlayback;
		if (isPart) return ASSUMED.instrument;
		if (label.oddWords === 0) return parts.length > 0 ? 0 : ASSUMED.counted;
		if (isUsual) return ASSUMED.usualStem;
		const oddName = ASSUMED.oddStem + ASSUMED.oddWord * (label.oddWords - 1);
		return oddName * (1 - (ASSUMED.amongInstruments * parts.length) / music.length);
	};
	const isAmongSongFolders = names.isSongFolder && names.hasFolders && names.isAmongStems;
	const weigh = (file: Candidate) => {
		if (areCounted || ofOtherSongs.has(file) || isVersion(file, shared)) return Infinity;
		if (isKnown(file)) return 0;
		const isOdd = !file.isPart && !file.isPlayback && file.key !== "";
		if (isOdd && inBrackets(file) !== areInBrackets) return Infinity;
		const isStem =
			names.isSongFolder &&
			file.from === file.to &&
			(areMostlyParts || isAmongSongFolders || (file.isUsual && parts.length > 0));
		return Math.max(0, weighName(file) + (isStem ? Math.min(0, weighLength(file)) : weighLength(file)));
	};
	return {
		song:
			1 +
			(parts.length === 0 && !hasClick ? ASSUMED.noInstruments : 0) +
			(names.isSongFolder ? ASSUMED.songFolder : 0) +
			(isAmongSongFolders ? ASSUMED.amongSongFolders : 0),
		stems: new Map(files.map((file) => [file.stem, weigh(file)])),
	};
}

/** Stems are equally long, or all were cut where their sound ends. */
function compareLengths(
	music: readonly Candidate[],
	parts: readonly Candidate[],
	areMostlyParts: boolean,
	tail: number | undefined,
): (file: Candidate) => number {
	const telling = (parts.length > 1 ? parts : music).map(({ stem }) => stem);
	const findMost = (tolerance?: number) =>
		groupByLength(telling, tolerance).find((group) => group.length > 1 && group.length * 2 >= telling.length);
	const alike = findMost(tail);
	const areUncut = findMost() !== undefined;
	const areCut = parts.length > 1 && areMostlyParts && groupByLength(telling).length * 2 > telling.length;
	return ({ stem }) => {
		if (music.length < 2 || !(stem.seconds || stem.bytes)) return 0;
		if (alike && groupByLength([...alike, stem], tail).length === 1) return ASSUMED.equallyLong;
		if (!alike && !areCut) return ASSUMED.noCommonLength;
		return areUncut ? ASSUMED.otherLength : 0;
	};
}

function describe(place: Place, { uses, common, hasFolders }: SongNames): Candidate {
	const { rest, from, to } = place;
	// In a single folder, what all names end with may be the title.
	const isNoise = (word: NameWord) =>
		common.has(word.key) &&
		!isPlaybackWord(word) &&
		(from < to || hasFolders || /^\d{4}$/.test(word.key) || isInstrument(labelOfWords([word])));
	const end = rest.findLastIndex((word) => !isNoise(word)) + 1;
	const label = labelOfWords(end > 0 ? rest.slice(0, end) : rest);
	const key = keyOf(rest);
	const isPlayback = isInstrument(label) && label.kind === "whole";
	return {
		...place,
		key,
		label,
		isMusic: !label.isTechnical,
		isPart:
			key !== "" &&
			isInstrument(label) &&
			!isPlayback &&
			!isPlaybackWord(rest.findLast(({ key }) => !/^\d$/.test(key))),
		isPlayback,
		isUsual: (uses.get(key) ?? 0) > 1,
	};
}

/** "Home (Live)", "Home (-2)", "Home Piano Version" and "Home mit Gesang" */
function isVersion({ stem, rest }: Candidate, shared: number): boolean {
	const words = rest.slice(shared);
	const last = words.at(-1);
	if (!last) return false;
	const label = labelOfWords(words);
	const isJoined = words.length > 1 && WITH_WORDS.includes(words[0]?.key ?? "");
	const isTransposed = /^\d$/.test(last.key) && /\s[([]?[+-]$/.test(stem.name.text.slice(0, last.start));
	const isCalledSo = isTransposed || words.some(({ key }) => VERSION_WORDS.has(key));
	return (
		last.key.endsWith("version") ||
		isJoined ||
		(shared > 0 && namesVersion(words)) ||
		(isCalledSo && (!label.isNamed || label.kind === "whole"))
	);
}

/** How many words stand behind the title of all files. */
function countShared(files: readonly Candidate[]): number {
	let shared = 0;
	const isShared = () => new Set(files.map(({ rest }) => rest[shared]?.key ?? "")).size === 1;
	while (files.length > 1 && files[0]?.rest[shared] && isShared()) shared += 1;
	return shared;
}

function inBrackets({ stem, rest }: Place): boolean {
	return isInBrackets(stem, [[...rest]]);
}

/** A song has its drums once: "Kids Drums" and "Kids Bass" are of another than "Voices Drums" and "Voices Bass". */
function findOtherSongs(files: readonly Candidate[], isBehind: boolean, shared: number): Candidate[] {
	const withoutTitle = ({ rest }: Candidate, titleWords: number) =>
		isBehind ? rest.slice(0, rest.length - titleWords) : rest.slice(shared + titleWords);
	const isNamed = (words: readonly NameWord[]) =>
		words.length === 0 ? !isBehind : isInstrument(labelOfWords(words));
	const instrumentsOf = (song: readonly Candidate[], titleWords: number) =>
		new Set(
			song
				.map((file) => withoutTitle(file, titleWords))
				.filter(isNamed)
				.map(keyOf),
		);
	const shareSeveral = (one: Set<string>, other: Set<string>) =>
		[...one].filter((name) => other.has(name)).length > 1;
	const isCount = (word: string) => CHANNEL_SIDES.includes(word) || (isBehind && /^\d$/.test(word));

	const whole = instrumentsOf(files, 0);
	const songs = [...groupBy(files, ({ rest }) => rest.at(isBehind ? -1 : shared)?.key ?? "")]
		.filter(([title]) => !isCount(title))
		.map(([title, song]) => ({ title, song, instruments: instrumentsOf(song, 1) }));
	const isOther = ({ title, instruments }: (typeof songs)[number]) =>
		(wordKind(title) !== "role" && shareSeveral(instruments, whole)) ||
		songs.some((other) => other.title !== title && shareSeveral(instruments, other.instruments));
	return songs.filter(isOther).flatMap(({ song }) => song);
}
