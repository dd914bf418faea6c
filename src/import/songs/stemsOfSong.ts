import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, numberOf } from "../roles/stemNames.ts";
import {
	CHANNEL_SIDES,
	CONTAINER_WORDS,
	SECTION_WORDS,
	VERSION_WORDS,
	wordKind,
} from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import { hasWord, keyIn, type NameWord } from "./nameWords.ts";
import { isInBrackets } from "./songTitles.ts";
import { areEquallyLong, groupByLength, lengthOf, type Stem } from "./stem.ts";
import { type Label, labelOfWords, mayNameVersion, namesRole } from "./stemLabels.ts";
import { type Place, titleOf } from "./titlePlaces.ts";

/** How the files are named that may be one song. */
export interface SongNames extends ImportNames {
	/** Whether the title stands behind: "Kick - Home", "Bass - Home". */
	isBehind: boolean;
	/** Whether the folder's title is theirs. */
	isSongFolder: boolean;
}

/** What speaks against a song or one of its stems, where each song costs 1. Fitted to thousands of made-up deliveries. */
const COST = {
	/** "Home - Whale"; each further word makes a title more likely: "Home and Away". */
	oddName: 1.1,
	oddWord: 0.4,
	/** "Home Vox Anna" */
	player: -0.5,
	/** "Home (Short)" and "Home (Acoustic)" beside "Home - Drums" */
	bracket: 1,
	/** "Strings" and "Harmony" may be songs. */
	instrument: 0.7,
	/** "Home 1" and "Home 2", "Home Playback" and "Home Playback 2" */
	counted: 0.86,
	/** "Home - Whale" beside "Sky - Whale" */
	usual: -1,
	/** Beside nothing but instruments, any file is a stem. */
	amongInstruments: -1.8,
	/** "Kids Drums" and "Voices Drums": a song has its drums once. */
	doubled: 0.8,
	/** The stems of one song are equally long. */
	otherLength: 0.9,
	equallyLong: -0.2,
	/** Three songs are never equally long: "Home (Demo)", "Home (Playback)" and "Home (Split Track)" are one. */
	allEquallyLong: -0.5,
	unknownLength: 0.32,
	/** A stem rather ends before all others than after them: "Home Again" beside "Home Drums" and "Home Bass". */
	longer: 0.35,
	noInstruments: 0.5,
	songFolder: -0.5,
	amongSongFolders: -1,
};

/** More equally long files of which none names an instrument are pieces, cut to one length for dancers. */
const MOST_ODD_STEMS = 8;
/** "Home FINAL" and "Home v2" are the song again. */
const VERSION_MARK = /^(?:final|new|neu|old|copy|kopie|v)\d*$/;
/** By which one stem may outlast another. */
const LONGEST_TAIL_SECONDS = 7.5;

interface Costs {
	/** Of the song itself. */
	song: number;
	/** Of each stem; infinity for those that are none. */
	stems: ReadonlyMap<Stem, number>;
}

/** A file on trial. */
interface Candidate extends Place {
	key: string;
	label: Label;
}

/**
 * Weighs files that share a title as the stems of one song. Beside "Home - Drums" and "Home - Bass", "Home - Whale" costs
 * less than a second song would, so it is a stem; "Home (Live)" names a version, and no version is a stem.
 */
export function weighStems(places: readonly Place[], names: SongNames): Costs {
	const { isBehind, isSongFolder } = names;
	const isOnlyFolder = isSongFolder && !names.trustsFolders;
	const files = readCandidates(places, names, isOnlyFolder);
	const music = files.filter(({ label }) => !label.isTechnical);
	const instruments = music.filter(isInstrument);
	const hasClick = files.some(({ label }) => label.isTechnical && namesRole(label));
	// "Click Home" leads "Track Home", but "Count On Me" does not lead "Take On Me".
	const isLed = !isBehind || music.some(({ label }) => namesRole(label));
	// Without any instrument, "Home" is the whole song and "Home (in C)" is another, also where "Sky (in C)" is one. But
	// "Vocals/Home Anna" belongs to "Playback/Home".
	const wholes = instruments.length === 0 ? music.filter(({ key }) => key === "") : [];
	const isBesideWhole = ({ stem }: Place) =>
		wholes.some((whole) => whole.stem.folder.sortedBy === stem.folder.sortedBy);
	const isNamedSongFolder = isSongFolder && !bringTitle(places, music, names);
	const isAmongSongFolders = isNamedSongFolder && names.trustsFolders && names.isAmongStems;
	// "Guitar Man" and "Piano Man" are two songs, and so may be "Strings" and "Harmony" in one folder.
	const doubtful = (isBehind ? 1 : 0) + (isSongFolder && !isAmongSongFolders ? 0.5 : 0);
	const shared = countShared(music);
	// "Drums Kick", "Drums Snare" and "Drums Loop" may be stems of a song called "Drums".
	const known = isOnlyFolder && shared > 0 ? 0 : instruments.length - doubtful;
	const trust = Math.max(0, known) / Math.max(1, music.length);
	const weighLength = judgeLengths(music, !isSongFolder || music.every(hasTitle));
	const isInBracket = ({ stem, rest }: Place) => isInBrackets(stem, [[...rest]]);
	const areInBrackets = files.filter(isInBracket).length * 2 > files.length;
	// "Intro Drums" and "Verse Drums" may be sections of the song "Home".
	const areSections = isNamedSongFolder && areEquallyLong(music.map(({ stem }) => stem));
	const doubled = new Set(isBehind || areSections ? [] : findDoubled(files, isSongFolder, shared));
	// "Pad in C" and "Pad in D"
	const inKeys = groupBy(files, ({ key }) => key);
	const isInOtherKey = (file: Candidate) =>
		isSongFolder && new Set(inKeys.get(file.key)?.map(({ stem }) => keyIn(stem.name))).size > 1;
	const weigh = (file: Candidate) => {
		const { key, label, rest } = file;
		if (isVersion(file) || isInOtherKey(file)) return Infinity;
		const again = doubled.has(file) ? COST.doubled : 0;
		if (label.isTechnical) return again + (namesRole(label) ? 0 : COST.oddName);
		const mayBeSong = label.oddWords > 0 || mayNameVersion(rest);
		const bracket = mayBeSong && isInBracket(file) !== areInBrackets ? COST.bracket : 0;
		const usual =
			(names.uses.get(key) ?? 0) > 1 && (!isBesideWhole(file) || label.isNamed || VERSION_MARK.test(key))
				? COST.usual
				: 0;
		const sum = weighName(file, music) + weighLength(file) + usual + COST.amongInstruments * trust;
		return again + Math.max(0, sum + bracket);
	};
	return {
		song:
			1 +
			(instruments.length > 0 || (hasClick && isLed) ? 0 : COST.noInstruments) +
			(isNamedSongFolder ? COST.songFolder : 0) +
			(isAmongSongFolders ? COST.amongSongFolders : 0),
		stems: new Map(files.map((file) => [file.stem, weigh(file)])),
	};
}

/** Reads what each file is called besides the title, without what nearly all names say: "Home Drums master". */
function readCandidates(places: readonly Place[], names: SongNames, isOnlyFolder: boolean): Candidate[] {
	// Beside "Ann Ode - Home Drums" and "Ann Ode - Home Bass", "Ann Ode - Sky" shows that "Home" is a title.
	const everywhere = [...names.common].filter((key) =>
		places.every(({ stem }) => stem.name.words.some((word) => word.key === key)),
	);
	// In the folder "Home", "Home Vox" shows that "Ann Ode Drums" and "Ann Ode Bass" name the band.
	const mayBeNoise = new Set(names.isSongFolder && places.some(hasTitle) ? names.common : everywhere);
	// In the only folder of an import, what all say may be the title: "1999 Drums", but not "Drums 2027".
	const isNoise = ({ key }: NameWord, index: number) =>
		mayBeNoise.has(key) && (!isOnlyFolder || (index > 0 && /^\d{4}$/.test(key)));
	return places.map((place) => {
		const title = titleOf(place).map(({ key }) => key);
		// "Holy Drums" and "Holy Holy Drums" are two songs.
		const own = place.rest.filter((word, index) => title.includes(word.key) || !isNoise(word, index));
		const isClear = names.isBehind || hasWord(own);
		// "BV 1" and "BV 2" are backing vocals, though all names say so.
		const isTold = (word: NameWord) => own.includes(word) || wordKind(word.key) === "role";
		const told = isClear ? own : place.rest.filter(isTold);
		const rest = told.length > 0 ? told : place.rest;
		return { ...place, rest, key: keyOf(place.rest), label: labelOfWords(rest) };
	});
}

/** "Ann Ode/Home Drums" and "Ann Ode/Home Bass" do, but "Home/Ann Ode - Home Drums" has the title of its folder. */
function bringTitle(places: readonly Place[], music: readonly Candidate[], { bands }: SongNames): boolean {
	const [first] = music;
	if (!first || hasTitle(first)) return false;
	const shared = countShared(places);
	const wordsOf = ({ stem }: Place) => stem.name.words.slice(stem.start);
	// "Click Keys" and "Click Bass" may be of a song called "Click", but "BV 1" and "BV 2" are of none called "BV".
	const tellStems = music.every((file) => hasWord(wordsOf(file).slice(shared)));
	const isTitle = ({ key }: NameWord) =>
		!bands.has(key) && !CONTAINER_WORDS.has(key) && (tellStems || wordKind(key) === "title");
	return wordsOf(first).slice(0, shared).some(isTitle);
}

/** A song has its drums once: "Kids Drums" may be of the song "Kids", and "02 Drums" of another than "01 Drums". */
function findDoubled(files: readonly Candidate[], isSongFolder: boolean, shared: number): Candidate[] {
	const versions = groupBy(files, ({ stem, key }) =>
		[numberOf(stem), key, ...stem.name.facts.map(({ text }) => text)].join(),
	);
	const isTitle = (word: NameWord | undefined) =>
		word && (SECTION_WORDS.has(word.key) || /^\d\d/.test(word.key));
	const endsOf = ({ rest }: Candidate) =>
		[...rest.keys()]
			// "Lead Vox" and "Main Vox" are of one song, and so are "Bass Synth" and "Pad Synth".
			.filter((from) => !/^(?:lead|main)$/.test(rest[from - 1]?.key ?? ""))
			.filter((from) => from > shared || (from === 0 && isSongFolder))
			.map((from) => rest.slice(from))
			// "Drums - Intro" beside "Drums - 1999", but not "Gtr 1" beside "Gtr 2"
			.concat(isSongFolder && isTitle(rest.at(-1)) ? [rest.slice(0, -1)] : [])
			.filter((words) => namesRole(labelOfWords(words)))
			.map(keyOf)
			.filter((name) => !/^(?:synth|loop|sax)s?$/.test(name));
	const names = [...versions.values()].flatMap(([file]) =>
		file ? [...new Set([file.key, ...endsOf(file)])] : [],
	);
	const uses = groupBy(names, (name) => name);
	return files.filter((file) => endsOf(file).some((name) => (uses.get(name)?.length ?? 0) > 1));
}

function isInstrument({ label }: Candidate): boolean {
	return namesRole(label) && label.kind !== "whole";
}

function weighName(file: Candidate, music: readonly Candidate[]): number {
	const { key, rest, label } = file;
	if (key === "" || CHANNEL_SIDES.includes(key)) return 0;
	if (label.oddWords > 0) {
		const player = namesRole(labelOfWords(rest.slice(0, 1))) ? COST.player : 0;
		return COST.oddName + COST.oddWord * (label.oddWords - 1) + player;
	}
	if (isInstrument(file)) return COST.instrument;
	// "Home Playback" beside "Home Mix"
	const isOnly = music.filter((other) => other.label.role === label.role).length === 1;
	return label.isNamed && isOnly ? 0 : COST.counted;
}

/** The stems of one song are equally long, but so are pieces that were cut for dancers. */
function judgeLengths(music: readonly Candidate[], areTitled: boolean): (file: Candidate) => number {
	const stems = music.map(({ stem }) => stem);
	const weigh = compareLengths(stems);
	if (music.some(isInstrument)) return ({ stem }) => weigh(stem);
	const areDances = !areTitled && stems.length > MOST_ODD_STEMS;
	// "Ballet Waltz", "Ballet Intro" and "Ballet Drum Battle" were cut to one length, too.
	const nameStems =
		music.some(({ label }) => namesRole(label)) ||
		music.every(({ label, rest }) =>
			label.isNamed ? label.kind !== "whole" : label.oddWords === 0 && hasWord(rest),
		);
	const areStems = areTitled && stems.length > 2 && nameStems && areEquallyLong(stems);
	return ({ stem, label }) => {
		const cost = weigh(stem);
		if (label.oddWords === 0) return cost;
		return areDances ? Math.max(0, cost) : cost + (areStems ? COST.allEquallyLong : 0);
	};
}

function compareLengths(stems: readonly Stem[]): (stem: Stem) => number {
	const isMeasured = stems.filter(({ seconds }) => seconds > 0).length * 2 > stems.length;
	const groups = groupByLength(
		stems.filter(({ seconds }) => seconds > 0 === isMeasured),
		LONGEST_TAIL_SECONDS,
	);
	const most = groupByLength(stems).find((group) => group.length > 1 && group.length * 2 >= stems.length);
	const groupOf = new Map(groups.flatMap((group) => group.map((stem) => [stem, group])));
	return (stem) => {
		if (stems.length < 2) return 0;
		const group = groupOf.get(stem);
		if (!group) return COST.unknownLength;
		const shareAlike = (group.length - 1) / (stems.length - 1);
		const longer = most?.[0] && !most.includes(stem) ? Math.sign(lengthOf(stem) - lengthOf(most[0])) : 0;
		return COST.otherLength * (1 - shareAlike) + COST.equallyLong * shareAlike + COST.longer * longer;
	};
}

/** Never a stem: "Home (Live)", "Home (-2)" and "Home Piano Version", but not "Home Live Drums" */
function isVersion({ stem, rest, label }: Candidate): boolean {
	const isTransposed = ({ key, start }: NameWord) =>
		/^\d$/.test(key) && /\s[([]?[+-]$/.test(stem.name.text.slice(0, start));
	const isCalledSo = rest.some((word) => VERSION_WORDS.has(word.key) || isTransposed(word));
	return (
		(isCalledSo && (!label.isNamed || label.kind === "whole")) ||
		rest.some(({ key }) => key.endsWith("version"))
	);
}

/** How many words stand behind the title of all files. "Thunder Road Kids" and "Thunder Road Kids (Live)" are no choirs. */
function countShared(files: readonly Place[]): number {
	const [first, ...others] = files.map(({ rest }) => rest.map(({ key }) => key));
	if (!first || others.length === 0) return 0;
	const differs = first.findIndex((key, index) => others.some((words) => words[index] !== key));
	return differs < 0 ? first.length : differs;
}
