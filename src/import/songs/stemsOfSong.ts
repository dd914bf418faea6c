import { groupBy } from "../../core/groupBy.ts";
import { keyOf } from "../roles/stemNames.ts";
import { CHANNEL_SIDES, VERSION_WORDS, WHOLE_SONG_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import type { NameWord } from "./nameWords.ts";
import { isInBrackets } from "./songTitles.ts";
import { areEquallyLong, isLonger } from "./stem.ts";
import { isInstrument, type Label, labelOfWords } from "./stemLabels.ts";
import type { Place } from "./titlePlaces.ts";

/** How the files are named that may be one song. */
export interface SongNames extends ImportNames {
	/** Whether the title stands behind: "Kick - Home", "Bass - Home". */
	isBehind: boolean;
	/** Whether they are all files of their folder. */
	isFolder: boolean;
}

/** What a file is called besides the title that it may have. */
interface Candidate extends Place {
	label: Label;
	isMusic: boolean;
	/** "Home" itself */
	isTitle: boolean;
	/** "Home Kick", or one side of "Home" */
	isNamed: boolean;
	/** "Home Solo" and "Home Loop 1" say what else stands beside instruments. */
	isDetail: boolean;
	/** Other songs have the same. */
	isUsual: boolean;
}

type Weigh = (file: Candidate) => number;

/** What has to be assumed for a stem that is called like nothing known, where a song counts as 1. */
const ODD_STEM = 0.5;

/**
 * Files that may share a title, as the stems of one song: 0 for those that plainly are, infinity for those that are not,
 * and for others what has to be assumed.
 */
export function weighStems(places: readonly Place[], names: SongNames): number[] {
	const files = places.map((place) => describe(place, names));
	const ofOtherSongs = new Set(findOtherSongs(files, names.isBehind));
	if (names.isFolder) for (const file of findOtherSongs(files, true)) ofOtherSongs.add(file);
	const own = files.filter((file) => !ofOtherSongs.has(file));
	const hasInstruments = own.some(({ isNamed, isMusic }) => isNamed && isMusic);
	const weigh = (hasInstruments ? weighBesideInstruments : weighNameless)(own, names);
	return files.map((file) => (ofOtherSongs.has(file) ? Infinity : weigh(file)));
}

/** "Home - Whale" is a stem beside "Home - Kick", while "Home (Live)" and the longer "Home Again" are songs. */
function weighBesideInstruments(files: readonly Candidate[], { isBehind }: SongNames): Weigh {
	const music = files.filter(({ isMusic }) => isMusic);
	const instruments = music.filter(({ isNamed }) => isNamed);
	if (nameSongs(music, instruments, isBehind)) return () => Infinity;

	const stems = instruments.map(({ stem }) => stem);
	const areUncut = stems.length > 2 && areEquallyLong(stems);
	const areInBrackets = instruments.filter(inBrackets).length * 2 > instruments.length;
	const isAmongStems = music.filter(isKnown).length > 1;
	const fits = ({ stem }: Candidate) =>
		isAmongStems
			? !(areUncut && isLonger(stem, stems))
			: areEquallyLong(music.map(({ stem }) => stem)) || (stem.seconds === 0 && stem.bytes === 0);
	return (file) => {
		if (file.isTitle || file.isNamed) return 0;
		const isMaster = file.rest.every(({ key }) => WHOLE_SONG_WORDS.has(key));
		if (isVersion(file) || (inBrackets(file) !== areInBrackets && !isMaster)) return Infinity;
		if (file.isDetail) return 0;
		return fits(file) ? ODD_STEM : Infinity;
	};
}

/** Whether they are songs that only begin or end alike, though some of them are called like instruments. */
function nameSongs(
	music: readonly Candidate[],
	instruments: readonly Candidate[],
	isBehind: boolean,
): boolean {
	const besides = music.filter(({ isTitle }) => !isTitle);
	// "Home Playback" and "Home Playback (Live)"
	if (besides.length > 1 && instruments.every(({ label }) => label.kind === "whole")) return true;
	if (areEquallyLong(music.map(({ stem }) => stem))) return false;
	const known = music.filter(isKnown);
	const odd = music.filter((file) => !isKnown(file) && !isVersion(file));
	// "Ann Ode - Strings" beside "Ann Ode - Home" and "Ann Ode - Sky"
	if (new Set(odd.map((file) => wordBeside(file, isBehind))).size > known.length) return true;
	const kinds = new Set(known.map(({ isNamed, label }) => (isNamed ? label.kind : "detail")));
	// "Piano Man" and "Tambourine Man"
	return isBehind && kinds.size < 3 && !instruments.some(({ isParted, isUsual }) => isParted || isUsual);
}

/** "Home - Growl" and "Home - Zap" beside "Sky - Growl" and "Sky - Zap", or the tracks of a recorder */
function weighNameless(files: readonly Candidate[], { isFolder, isAmongStems }: SongNames): Weigh {
	const music = files.filter(({ isMusic }) => isMusic);
	const hasClick = files.some(({ isMusic, isNamed }) => isNamed && !isMusic);
	const areTracks = music.every(({ isDetail }) => isDetail);
	const areUsual = music.every(({ isUsual }) => isUsual);
	const areTold = areUsual || (isFolder && (hasClick || isAmongStems || areTracks));
	const isOnly = music.length < 2 && areTracks;
	const areStems =
		!music.some(({ isTitle }) => isTitle) &&
		(isOnly || (areTold && areEquallyLong(music.map(({ stem }) => stem))));
	return ({ isTitle, isNamed }) => {
		if (isTitle || isNamed || (isOnly && areStems)) return 0;
		return areStems ? ODD_STEM : Infinity;
	};
}

function describe(place: Place, { uses, common, hasFolders, isFolder }: SongNames): Candidate {
	const { rest } = place;
	// In a single folder, what all names end with is the title.
	const isNoise = ({ key }: NameWord) => common.has(key) && (!isFolder || hasFolders || /^\d{4}$/.test(key));
	const end = rest.findLastIndex((word) => !isNoise(word)) + 1;
	const label = labelOfWords(end > 0 ? rest.slice(0, end) : rest);
	const key = keyOf(rest);
	const isSide = CHANNEL_SIDES.includes(key);
	return {
		...place,
		label: isSide ? { ...label, kind: "side" } : label,
		isMusic: !label.isTechnical,
		isTitle: key === "",
		isNamed: key !== "" && (isInstrument(label) || isSide),
		isDetail: label.oddWords === 0,
		isUsual: (uses.get(key) ?? 0) > 1,
	};
}

function isKnown({ isTitle, isNamed, isDetail }: Candidate): boolean {
	return isTitle || isNamed || isDetail;
}

function isVersion({ rest }: Place): boolean {
	return rest.some(({ key }) => VERSION_WORDS.has(key));
}

function inBrackets({ stem, rest }: Place): boolean {
	return isInBrackets(stem, [[...rest]]);
}

/** The one that may belong to the title. */
function wordBeside({ rest }: Place, isBehind: boolean): string {
	return rest.at(isBehind ? -1 : 0)?.key ?? "";
}

/** A song has its drums once: "Kids Drums" and "Kids Bass" are of another than "Voices Drums" and "Voices Bass". */
function findOtherSongs(files: readonly Candidate[], isBehind: boolean): Candidate[] {
	const instrumentsOf = (song: readonly Candidate[], titleWords: number) => {
		const names = song.map(({ rest }) =>
			isBehind ? rest.slice(0, rest.length - titleWords) : rest.slice(titleWords),
		);
		const isInstrumentOf = (words: readonly NameWord[]) =>
			words.length === 0 ? !isBehind : isInstrument(labelOfWords(words));
		return new Set(names.filter(isInstrumentOf).map(keyOf));
	};
	const shareSeveral = (one: Set<string>, other: Set<string>) =>
		[...one].filter((name) => other.has(name)).length > 1;
	const isCount = (word: string) => CHANNEL_SIDES.includes(word) || (isBehind && /^\d$/.test(word));

	const whole = instrumentsOf(files, 0);
	const songs = [...groupBy(files, (file) => wordBeside(file, isBehind))]
		.filter(([title]) => !isCount(title))
		.map(([title, song]) => ({ title, song, instruments: instrumentsOf(song, 1) }))
		.filter(({ instruments }) => instruments.size > 1);
	const isOther = ({ title, instruments }: (typeof songs)[number]) =>
		(wordKind(title) !== "role" && shareSeveral(instruments, whole)) ||
		songs.some((other) => other.title !== title && shareSeveral(instruments, other.instruments));
	return songs.filter(isOther).flatMap(({ song }) => song);
}
