import { groupBy } from "../../core/groupBy.ts";
import { keyOf } from "../roles/stemNames.ts";
import { CHANNEL_SIDES, VERSION_WORDS, WITH_WORDS } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import type { NameWord } from "./nameWords.ts";
import { isInBrackets } from "./songTitles.ts";
import { groupByLength, type Stem } from "./stem.ts";
import { isInstrument, isPlaybackWord, labelOfWords, namesVersion } from "./stemLabels.ts";
import type { Place } from "./titlePlaces.ts";

/**
 * What a file may be called besides the title, and how doubtful it is that it is a stem then, where a song of its own
 * counts as 1. The more of the files beside it are instruments, the less of that doubt is left: `relief` tells how fast.
 * Measured on thousands of made-up deliveries.
 */
const KINDS = {
	/** "Home Click" */
	lead: { doubt: 0, relief: 0 },
	/** "Home", "Home L" */
	title: { doubt: 0, relief: 0 },
	/** "Home Strings", though "Strings" may be a song */
	instrument: { doubt: 0.4, relief: 2 },
	/** "Home Playback" beside "Home Karaoke" */
	playback: { doubt: 0.5, relief: 0 },
	/** "Home Whale" beside "Sky Whale" */
	usual: { doubt: 0.5, relief: 1 },
	/** "Home 2", "Home Verse" */
	counted: { doubt: 0.72, relief: 2 },
	/** "Home Whale" */
	odd: { doubt: 1.18, relief: 0.5 },
	/** "Home (Live)" */
	song: { doubt: Infinity, relief: 0 },
};
type Kind = keyof typeof KINDS;

/** "Home and Away" is rather a title than "Home Whale". */
const FURTHER_WORD = 0.4;
/** What its length adds to that. */
const SAME_LENGTH = -0.25;
const OTHER_LENGTH = 0.5;
/** Two songs have two lengths. */
const NO_COMMON_LENGTH = 0.95;
/** For a song of which nothing is called like a stem. */
const NOTHING_PLAIN = 0.65;

/** By which one stem may outlast another. */
const LONGEST_TAIL_SECONDS = 7;

/**
 * How doubtful it is that files with one title are the stems of a song: for the song itself, and for each file. Beside
 * "Home - Drums" and "Home - Bass", "Home - Whale" leaves less doubt than a second song would, so it is a stem; "Home
 * (Live)" names a version, and no version is a stem.
 */
export function weighStems(
	places: readonly Place[],
	names: ImportNames,
	isBehind: boolean,
	isFolder: boolean,
) {
	const shared = countShared(places);
	const files = findKinds(places, shared, names, isBehind, isFolder);
	const music = files.filter(({ isMusic }) => isMusic);
	const count = (sought: Kind) => files.filter(({ kind }) => kind === sought).length;
	const instruments = music.filter(({ kind }) => kind === "instrument");
	// "Piano Man" and "Guitar Man" are two songs.
	const byChance = isBehind ? (music.every(({ isParted }) => isParted) ? 1 : 2) : 0;
	const known = instruments.length + Math.min(instruments.length, 0.7 * count("usual")) - byChance;
	// What all names in a folder begin with is rather their title than the folder's name.
	const share =
		isFolder && shared > 0 ? 0 : Math.max(0, known) / Math.max(1, music.length - count("playback"));
	const weighLength = compareLengths(instruments.length > 1 ? instruments : music, share);
	const weigh = ({ stem, kind, role, oddWords }: (typeof files)[number]) => {
		if (kind === "lead") return 0;
		// "Home Playback" beside "Home Mix", but not beside "Home Karaoke"
		if (kind === "playback" && files.filter((file) => file.kind === kind && file.role === role).length === 1)
			return 0;
		const { doubt, relief } = KINDS[kind];
		const left = Math.max(0, 1 - relief * share);
		const name = (kind === "odd" ? doubt + FURTHER_WORD * (oddWords - 1) : doubt) * left;
		return Math.max(0, name + (music.length > 1 ? weighLength(stem, kind === "odd" ? 1 : left) : 0));
	};
	const isPlain = instruments.length > 0 || count("lead") > 0 || count("title") > 1;
	return {
		song: isPlain ? 1 : 1 + NOTHING_PLAIN,
		stems: new Map(files.map((file) => [file.stem, weigh(file)])),
	};
}

/** What the files are called besides their title, side by side: some of them may be other songs. */
function findKinds(
	places: readonly Place[],
	shared: number,
	names: ImportNames,
	isBehind: boolean,
	isFolder: boolean,
) {
	const twins = isBehind ? [] : findTwins(places, shared);
	const described = places.map((place) => ({
		...place,
		...describe(place, names),
		isTwin: twins.includes(place),
	}));
	// "Moog Bass", "Moog Lead", "Juno Bass" and "Juno Lead" beside "Drums"
	const areParts = isFolder && described.some(({ kind, isTwin }) => kind === "instrument" && !isTwin);
	// "Sky (Wedding Edit)" beside "Sky - Drums"
	const isAside = ({ stem, rest }: Place) => rest.length > shared && isInBrackets(stem, [rest.slice(shared)]);
	const areAside = places.filter(isAside).length * 2 > places.length;
	return described.map((file) => {
		const own = file.rest.slice(shared);
		const isOdd = own.length > 0 && isAside(file) !== areAside && !isInstrument(labelOfWords(own));
		const isOther =
			(file.isTwin && !areParts) || isOdd || isVersion(file.stem, own) || (shared > 0 && namesVersion(own));
		const kind: Kind = isOther && file.kind !== "lead" ? "song" : file.kind;
		return { ...file, kind };
	});
}

/** What the rest of a name says by itself. */
function describe({ rest, from, to }: Place, { common, hasFolders, uses }: ImportNames) {
	// In a single folder, what all names end with may be the title.
	const isNoise = (word: NameWord) =>
		common.has(word.key) &&
		(from < to || hasFolders || /^\d{4}$/.test(word.key) || isInstrument(labelOfWords([word])));
	const telling = rest.filter((word) => !isNoise(word));
	const label = labelOfWords(telling.length > 0 ? telling : rest);
	const key = keyOf(rest);
	const kindOf = (): Kind => {
		if (key === "" || CHANNEL_SIDES.includes(key)) return "title";
		if (!isInstrument(label))
			return (uses.get(key) ?? 0) > 1 ? "usual" : label.oddWords === 0 ? "counted" : "odd";
		if (label.isTechnical) return "lead";
		if (label.kind === "whole") return "playback";
		// "Harmony Playback" is no harmony.
		return isPlaybackWord(rest.findLast(({ key }) => !/^\d$/.test(key))) ? "counted" : "instrument";
	};
	return { kind: kindOf(), oddWords: label.oddWords, isMusic: !label.isTechnical, role: label.role };
}

/** Stems are equally long, or all were cut where their sound ends. */
function compareLengths(files: readonly Place[], share: number): (stem: Stem, doubt: number) => number {
	const stems = files.map(({ stem }) => stem);
	const most = (tolerance?: number) =>
		groupByLength(stems, tolerance).find((group) => group.length > 1 && group.length * 2 >= stems.length);
	const alike = most(LONGEST_TAIL_SECONDS);
	const areCut = groupByLength(stems).length * 2 > stems.length;
	return (stem, doubt) => {
		if (!(stem.seconds || stem.bytes)) return 0;
		if (!alike) return NO_COMMON_LENGTH * (areCut ? Math.max(0, 1 - 2 * share) : 1);
		if (groupByLength([...alike, stem], LONGEST_TAIL_SECONDS).length === 1) return SAME_LENGTH;
		return most() ? OTHER_LENGTH * doubt : 0;
	};
}

/** How many words stand behind the title of all files. */
function countShared([first, ...others]: readonly Place[]): number {
	const words = first && others.length > 0 ? first.rest : [];
	const end = words.findIndex(({ key }, index) => others.some(({ rest }) => rest[index]?.key !== key));
	return end < 0 ? words.length : end;
}

/** A song has its drums once: "Kids Drums" and "Kids Bass" are of another than "Voices Drums" and "Voices Bass". */
function findTwins(places: readonly Place[], shared: number): readonly Place[] {
	const namesOf = (files: readonly Place[], titleWords: number) => {
		const labels = files.map(({ rest }) => rest.slice(shared + titleWords));
		return new Set(
			labels.filter((words) => words.length === 0 || isInstrument(labelOfWords(words))).map(keyOf),
		);
	};
	const songs = [...groupBy(places, ({ rest }) => rest[shared]?.key).values()].map((files) => ({
		files,
		names: namesOf(files, 1),
	}));
	const all = { files: places, names: namesOf(places, 0) };
	const isTwin = (song: typeof all) =>
		[all, ...songs].some(
			(other) => other !== song && [...song.names].filter((name) => other.names.has(name)).length > 1,
		);
	return songs.filter(isTwin).flatMap(({ files }) => files);
}

/** "Home (Live)", "Home (-2)", "Home Piano Version" and "Home mit Gesang" */
function isVersion(stem: Stem, words: readonly NameWord[]): boolean {
	const last = words.at(-1);
	if (!last) return false;
	const isTransposed = /^\d$/.test(last.key) && /\s[([]?[+-]$/.test(stem.name.text.slice(0, last.start));
	const isJoined = words.length > 1 && WITH_WORDS.includes(words[0]?.key ?? "");
	// "Live Drums" are drums.
	const version = words.slice(words.findIndex(({ key }) => VERSION_WORDS.has(key)));
	const label = labelOfWords(version);
	const isCalledSo = VERSION_WORDS.has(version[0]?.key ?? "") && (!label.isNamed || label.kind === "whole");
	return isTransposed || isJoined || isCalledSo || words.some(({ key }) => key.endsWith("version"));
}
