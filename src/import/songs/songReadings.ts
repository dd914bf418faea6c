import { groupBy } from "../../core/groupBy.ts";
import { keyOf, kindsOfWords, labelOf, nameKey, numberOf, textOf } from "../roles/stemNames.ts";
import {
	CHANNEL_SIDES,
	isArticle,
	SECTION_WORDS,
	WITH_WORDS,
	WITHOUT_WORDS,
} from "../roles/stemVocabulary.ts";
import { isInBrackets, isShortFor } from "./songTitles.ts";
import { areEquallyLong, groupByLength, isLonger, isTechnical, isWhole, type Stem } from "./stem.ts";
import { isInstrument, type Label, labelOfWords, nameSeveralSongs, readLabel } from "./stemLabels.ts";

/**
 * How much a person would doubt what a reading claims; the reading with the fewest doubts is right. The small ones only
 * settle where a title ends, and hardly bear a change.
 */
const DOUBTS = {
	/** For each song, and for a click or timecode without one */
	song: 1,
	/** For each, so that a title holds no more than what the names of its song share */
	titleWord: 0.15,
	/** "Strings", "Track 3" or "Home - Growl" */
	oddTitle: 0.5,
	/** "Growl - Home", or only the number before a name */
	titleElsewhere: 0.1,
	/** "Home Growl" */
	noDash: 0.2,
	/** In the name of a stem, for each word that is in no list */
	oddWord: 1,
	noInstrument: 0.5,
	/** A file with another length or number than its song, or a title that ends beside the dash */
	misfit: 2,
};

/** So many jingles or dances may have one length, though no song has them as stems. */
const MOST_CUT_ALIKE = 4;

/** The words from `from` to `to` of a name as its title, and what speaks against that. */
interface Place {
	stem: Stem;
	start: number;
	from: number;
	to: number;
	key: string;
	label: Label;
	/** Whether a dash or bracket stands between title and stem. */
	isParted: boolean;
	/** For what the label holds besides instruments. */
	oddity: number;
	doubt: number;
}

export interface Reading {
	places: readonly Place[];
	doubt: number;
}

/** What the files of a folder tell together. */
interface Folder {
	stems: readonly Stem[];
	title: string;
	/** "ND" where most names in "Night Drive" begin so. */
	shortTitle: string | null;
	names: ReadonlySet<string>;
	/** Files of one length have the same number here. */
	lengths: ReadonlyMap<Stem, number>;
	/** Those that are as long as another. */
	equallyLong: ReadonlySet<Stem>;
	/** "01 Kick" and "02 Kick" are songs where each number comes with several files. */
	numbersCountSongs: boolean;
	/** "01 Home" and "02 Metronome" */
	numbersAreOrder: boolean;
	/** How many names of the import begin or end with the same words. */
	ends: ReadonlyMap<string, number>;
	/** "Kids/Music" and "Teens/Music" are called after their folders. */
	sharedNames: ReadonlySet<string>;
	/** Whether most folders hold instruments. */
	isAmongStems: boolean;
	/** Whether it brings clicks, guides or timecode: as long as their music, or nothing else. */
	holdsReferences: boolean;
}

/** Reads the files of a folder as one song, and as the songs that their names tell. */
export function readFolder(
	stems: readonly Stem[],
	names: Pick<Folder, "ends" | "sharedNames" | "isAmongStems">,
	holdsSongFolders: boolean,
): Reading {
	const numbered = stems.filter((stem) => stem.start === 1);
	const numbers = new Set(numbered.map(numberOf)).size;
	const lengths = groupByLength(stems);
	const equallyLong = new Set(lengths.filter((group) => group.length > 1).flat());
	const title = stems[0]?.folder.title?.words ?? [];
	const openings = groupBy(stems, ({ name, start }) => name.words[start]?.key ?? "");
	const [opening = ""] = [...openings].find(([, alike]) => alike.length * 2 > stems.length) ?? [];
	const folder: Folder = {
		stems,
		title: keyOf(title),
		shortTitle: isShortFor(opening, title) ? opening : null,
		names: new Set(stems.map(nameKey)),
		lengths: new Map(lengths.flatMap((group, index) => group.map((stem) => [stem, index] as const))),
		equallyLong,
		numbersCountSongs: numbers * 2 <= numbered.length,
		numbersAreOrder: numbers === stems.length && stems.filter(isWhole).length * 2 >= stems.length,
		holdsReferences: [...equallyLong].some(isTechnical) || (stems.every(isTechnical) && !holdsSongFolders),
		...names,
	};
	const titles = stems.flatMap((stem) => placesIn(stem, folder));
	const songs = readAsSongs(folder, titles);
	// Beside the folders of songs lie finished ones, whatever they are called.
	if (stems.every(isTechnical) || (holdsSongFolders && !areEquallyLong(stems))) return songs;
	const song = readAsOne(folder, titles);
	return song.doubt <= songs.doubt ? song : songs;
}

function readAsOne(folder: Folder, titles: readonly Place[]): Reading {
	const { stems } = folder;
	const titled = new Map(
		titles.filter(({ key }) => isFolderTitle(key, folder)).map((place) => [place.stem, place]),
	);
	const places = stems.map((stem) => titled.get(stem) ?? placeTitle(stem, stem.start, stem.start, folder));
	const music = places.filter(({ label }) => !label.isTechnical);
	// Among instruments an odd name is less odd.
	const oddness = 1.5 - music.filter(({ label }) => isInstrument(label)).length / Math.max(music.length, 1);
	// "Strings" and "Harmony" are songs where each has a click. A single one may be the song's playback.
	const clicks = titles.filter(({ key, label }) => label.isTechnical && folder.names.has(key));
	const songs = new Set(clicks.map(({ key }) => key)).size;
	return {
		places,
		doubt:
			sumOf(asSong(places, folder, oddness)) +
			(songs > 1 ? songs * DOUBTS.misfit : 0) +
			(folder.title ? 0 : stems.length * DOUBTS.song),
	};
}

/** At first each file is a song of its own. Then come the titles that take the most doubts away. */
function readAsSongs(folder: Folder, titles: readonly Place[]): Reading {
	const placesOf = groupBy(titles, ({ key }) => key);
	const found = new Map(
		folder.stems.map((stem) => {
			const untitled = placeTitle(stem, stem.start, stem.start, folder);
			const whole = placeTitle(stem, stem.start, stem.name.words.length, folder);
			return [
				stem,
				isReference(untitled, folder)
					? { ...untitled, doubt: untitled.oddity + DOUBTS.song }
					: { ...whole, doubt: doubtSong([whole], folder) },
			];
		}),
	);
	const doubtOf = (stem: Stem) => found.get(stem)?.doubt ?? 0;
	const judge = (key: string) => {
		const isBetter = ({ stem, doubt }: Place) => doubt < doubtOf(stem);
		const places = asSong((placesOf.get(key) ?? []).filter(isBetter), folder).filter(isBetter);
		const doubt = doubtSong(places, folder);
		const before = places.reduce((sum, { stem }) => sum + doubtOf(stem), 0);
		return { key, places, doubt, gain: before - sumOf(places) - doubt };
	};
	let open = [...placesOf.keys()].map(judge);
	for (;;) {
		open = open.filter(({ gain }) => gain > 0.001).sort((a, b) => b.gain - a.gain);
		const [first, ...others] = open;
		if (!first) break;
		// Those found since may have taken its files.
		const song = judge(first.key);
		if (song.gain < first.gain - 0.001) {
			open = [song, ...others];
			continue;
		}
		open = others;
		for (const place of song.places) {
			found.set(place.stem, { ...place, doubt: place.doubt + song.doubt / song.places.length });
		}
	}
	const places = [...found.values()];
	return { places, doubt: sumOf(places) };
}

/** All that could be the title in a name: its first words, its last ones, or the number before it. */
function placesIn(stem: Stem, folder: Folder): Place[] {
	const { start, name } = stem;
	const { words } = name;
	// "Keys - Home 2" and "Keys - Home v2" can be files of "Home".
	const count = /(?<!\S)(?:v )?\d$/.exec(textOf(words))?.[0].split(" ").length ?? 0;
	const titleEnds = new Set([words.length, words.length - count]);
	const spans = words.flatMap((word, index) => {
		const end = index + 1;
		// In the folder "99 Luftballons" the number belongs to the title.
		const isNumbered = start === 1 && isFolderTitle(keyOf(words.slice(0, end)), folder);
		const isNumber = index < start && folder.numbersCountSongs;
		const withNumber = isNumbered || isNumber ? [[0, end]] : [];
		if (index < start) return withNumber;
		const rest = words.slice(end);
		const key = keyOf(words.slice(start, end));
		// "Home ohne Klick" is no click. But among the stems of "Say No" is "Say No Click" its click.
		const isWithout =
			WITHOUT_WORDS.includes(word.key) && !rest[0]?.opensPart && labelOfWords(rest).isTechnical;
		const isKnown = folder.names.has(key) || key === folder.title || (folder.ends.get(key) ?? 0) > 1;
		const canEnd = isKnown || !isWithout;
		// "Playback 2" is no stem of "2", nor "Tango_v2" of "v2".
		const canFollow = /\D|\d\d/.test(keyOf(rest).replace(/^v(?=\d)/, ""));
		return [
			...withNumber,
			...(canEnd ? [[start, end]] : []),
			...(canEnd && canFollow ? [...titleEnds].filter((to) => to > end).map((to) => [end, to]) : []),
		];
	});
	return spans.map(([from = 0, to = 0]) => placeTitle(stem, from, to, folder));
}

function placeTitle(stem: Stem, from: number, to: number, folder: Folder): Place {
	const { names, ends } = folder;
	const { words } = stem.name;
	const start = Math.min(stem.start, from);
	const key = keyOf(words.slice(from, to));
	const rest = [...words.slice(start, from), ...words.slice(to)];
	const label = labelOfWords(rest);
	const place = { stem, start, from, to, key, label, isParted: true, oddity: 0, doubt: 0 };
	const isBehind = from > start;
	const isParted = words[isBehind ? from : to]?.opensPart ?? true;
	const side = keyOf(rest);
	// "Home.L" and "Home.R" are the song "Home", but "Right Now" and "All Right" are no sides.
	if (["", ...CHANNEL_SIDES].includes(side))
		return side.length < 2 || isParted ? place : { ...place, doubt: DOUBTS.noDash };

	// "Home Growl" and "Sky Growl"
	const uses = key === "" ? 0 : (ends.get(keyOf(rest)) ?? 0);
	// "Home (mit Chor)", but "Original Sin Drums" are no drums that "Original" lacks.
	const joining = rest.filter(({ key }) => WITH_WORDS.includes(key) || WITHOUT_WORDS.includes(key));
	const oddWords = label.oddWords - (rest[0]?.opensPart ? joining.length : 0);
	const oddity = oddWords * DOUBTS.oddWord + (label.isNamed ? 0 : DOUBTS.noInstrument);
	place.oddity = uses > 1 && !label.isTechnical ? oddity / 2 : oddity;
	if (key === "" || isFolderTitle(key, folder)) return place;

	const isNumber = from < stem.start;
	// Where all names end in "Choir", it is no part of any title.
	const isEverywhere = label.isNamed && !isBehind && uses > 2 && uses >= names.size;
	place.isParted = isEverywhere || isParted;
	if (isNumber || isBehind) place.doubt += DOUBTS.titleElsewhere;
	// "Bass Mambo No 5"
	if (isBehind && to < words.length) place.doubt += DOUBTS.titleElsewhere;
	const isUsual = label.isNamed && uses > (isBehind && !label.isTechnical ? 2 : 1);
	if (isNumber || place.isParted || isUsual) return place;
	const others = isBehind ? words.slice(start + 1, from) : words.slice(to + 1);
	// Beside "Home Playback", "White Room Playback" is no playback of "White".
	const isTitleCut =
		rest.at(-1)?.key !== "mix" && rest.some((_, at) => at > 0 && (ends.get(keyOf(rest.slice(at))) ?? 0) > 1);
	// "Home Playback" is a song alone, too, but "Party Mix" is a title.
	const isFinished =
		!isBehind && !isTitleCut && isInstrument(label) && label.kind === "whole" && keyOf(rest) !== "mix";
	if (others.some((word) => word.opensPart)) place.doubt += DOUBTS.misfit;
	else if (!isFinished) place.doubt += DOUBTS.noDash;
	return place;
}

/** With the doubts about each as a file of one song, which has one length and one number. */
function asSong(places: readonly Place[], folder: Folder, oddness = 1): Place[] {
	const { lengths, numbersCountSongs, isAmongStems } = folder;
	const music = places.filter(({ label }) => !label.isTechnical);
	const length = mostOf(music, ({ stem }) => lengths.get(stem));
	const hasLength = ({ stem }: Place) => lengths.get(stem) === length;
	const together = music.filter(hasLength).length;
	const number = mostOf(music, ({ stem }) => numberOf(stem));
	const instruments = music.filter(({ label }) => isInstrument(label));
	const kinds = new Set(instruments.map(({ label }) => label.kind)).size;
	const isBracketed = ({ stem, to }: Place) => isInBrackets(stem, [stem.name.words.slice(to)]);
	const areBracketed = instruments.filter(isBracketed).length * 2 > instruments.length;
	const areUncut = instruments.length > 2 && instruments.every(hasLength);
	const known = places.filter(({ label }) => isInstrument(label)).map(({ stem }) => stem);
	const hasClick = places.some((place) => place.label.kind === "Click" && hasLength(place));
	const playbacks = instruments.filter(({ label }) => label.kind === "whole").length;
	const areStems =
		playbacks < 2 &&
		new Set(instruments.map(({ stem }) => nameKey(stem))).size > 1 &&
		!nameSeveralSongs(music.map(({ stem, start, from, to }) => labelOf({ ...stem, start, from, to })));
	// Two of twelve finished songs by one band may be called like instruments.
	const areMostlyKnown = kinds > 2 || instruments.length * 3 >= music.length;
	return places.map((place) => {
		const { stem, key, label } = place;
		const oddity = place.oddity * oddness;
		if (label.isTechnical) return { ...place, doubt: place.doubt + oddity };
		const isEquallyLong = together * 2 > music.length && hasLength(place);
		// "Home Kick" needs no dash beside "Sky Kick", nor beside drums, bass and voice.
		const isTitled = place.doubt < DOUBTS.noDash || kinds > 2;
		// "Home - Whale" is a stem beside "Home - Kick", while "Home (Live)" and the longer "Home Again" are songs.
		const isAlike = isBracketed(place) === areBracketed && !(areUncut && isLonger(stem, known));
		// Some studios cut the silence off their stems.
		const isCut =
			areStems && (isInstrument(label) ? place.from === stem.start || isTitled : areMostlyKnown && isAlike);
		// Dances have one length, too.
		const isTold = key !== "" || label.oddWords === 0 || isAmongStems || kinds > 0 || hasClick;
		const isSure =
			(isCut && key !== "") || (isTitled && isTold && isEquallyLong && length !== undefined && together > 1);
		const misfits = Number(!isEquallyLong && !isCut) + Number(numbersCountSongs && numberOf(stem) !== number);
		return { ...place, doubt: place.doubt + (isSure ? oddity / 4 : oddity) + misfits * DOUBTS.misfit };
	});
}

function mostOf<Value>(places: readonly Place[], factOf: (place: Place) => Value): Value | undefined {
	return [...groupBy(places, factOf)].sort(([, a], [, b]) => b.length - a.length)[0]?.[0];
}

/** The doubts about the title, and whether these files are stems. */
function doubtSong(places: readonly Place[], folder: Folder): number {
	const [first, ...others] = places;
	if (!first) return 0;
	const doubt = isFolderTitle(first.key, folder) ? 0 : doubtTitle(first, places.length, folder);
	// "The Bass Line" is no bass of "The", where no other file is.
	if (others.length === 0) {
		if (folder.title && folder.sharedNames.has(first.key)) return doubt + DOUBTS.misfit;
		// "Atmo Hafen" and "Atmo Wald" are whole titles, too.
		const { stem, from, to, isParted, label } = first;
		const isTitled =
			(isParted && !isInBrackets(stem, [stem.name.words.slice(from, to)])) ||
			(first.doubt < DOUBTS.noDash && (label.kind === "whole" || leadsMusic(label, first.stem, folder)));
		return isTitled ? doubt : doubt + DOUBTS.oddTitle;
	}
	// "Home - Whale" and "Home - Growl", but neither "Home (Live)" and "Home (Remix)" nor two of many songs by Abba.
	const isTold =
		places.length > MOST_CUT_ALIKE ||
		((folder.ends.get(first.key) ?? 0) <= places.length &&
			!isInBrackets(first.stem, [first.stem.name.words.slice(first.to)]) &&
			places.every(({ label, isParted, oddity }) => isParted && (label.oddWords > 0 || oddity === 0)));
	const areStems =
		places.some(({ label }) => label.isNamed) ||
		(isTold && new Set(places.map(({ stem }) => folder.lengths.get(stem) ?? nameKey(stem))).size === 1);
	// "Home" and "Home (-2)", or "Home Playback" and "Home Playback (Live)"
	const names = places.map(({ stem }) => stem.name.words.slice(stem.start));
	const [shortest = [], ...longer] = names.sort((a, b) => a.length - b.length);
	const isVersion = (name: typeof shortest) =>
		keyOf(name).startsWith(keyOf(shortest)) && !labelOfWords(name.slice(shortest.length)).isNamed;
	const areVersions = keyOf(longer.at(-1) ?? []) !== keyOf(shortest) && longer.every(isVersion);
	// "The Click Drums" and "The Click Bass" are no two clicks of "The".
	const isTitleCut =
		places.every(({ label }) => label.isTechnical) &&
		places.filter(({ label }) => label.holdsMusic).length > 1;
	const isSong = areStems && !isTitleCut && !areVersions;
	return isSong ? doubt : places.length * (doubt + DOUBTS.misfit);
}

function doubtTitle({ stem, from, to, key }: Place, files: number, folder: Folder): number {
	const words = stem.name.words.slice(from, to);
	const dashes = words.filter((word, index) => index > 0 && word.opensPart).length;
	const doubt = DOUBTS.song + words.length * DOUBTS.titleWord + dashes * DOUBTS.oddTitle;
	// No song is called so, and no audience must hear it.
	if (words.some((word) => readLabel(word.key).kind === "LTC")) return doubt + files * DOUBTS.misfit;
	// "Home Click Track" is the click of "Home", while "Still Counting Stars" is a title.
	const ends = words
		.map((_, at) => at)
		.filter((at) => !words.slice(0, at).every(isArticle))
		.map((at) => labelOfWords(words.slice(at)));
	if (files === 1 && ends.some((end) => leadsMusic(end, stem, folder))) return doubt + DOUBTS.song;
	if (kindsOfWords(words).includes("title") || words.some(({ key }) => SECTION_WORDS.has(key))) return doubt;
	// "Strings (Playback)" is no stem of "Playback", when others have a playback, too.
	return doubt + ((folder.ends.get(key) ?? 0) > files ? files * DOUBTS.misfit : DOUBTS.oddTitle);
}

/** "The Click/The Click" is none, nor is "04 Metronome" among numbered songs. */
function isReference({ stem, label }: Place, folder: Folder): boolean {
	if (!label.isTechnical || nameKey(stem) === folder.title) return false;
	const isSong = folder.numbersAreOrder && isInstrument(label) && label.kind !== "LTC";
	return !isSong || folder.equallyLong.has(stem);
}

/** "Home Click" leads "Home", but "Still Counting" is a song, and so is "It Clicks" where no other has a click. */
function leadsMusic(label: Label, stem: Stem, folder: Folder): boolean {
	const isUsual = label.kind === "Click" && folder.holdsReferences;
	return label.isTechnical && isInstrument(label) && (isUsual || folder.equallyLong.has(stem));
}

function sumOf(places: readonly Place[]): number {
	return places.reduce((sum, { doubt }) => sum + doubt, 0);
}

/** Among the names of an import. */
export function countEnds(stems: readonly Stem[]): Map<string, number> {
	const names = [...groupBy(stems, nameKey).values()].flatMap(([stem]) => stem ?? []);
	const ends = names.flatMap(({ name: { words }, start }) => [
		...new Set(
			words.flatMap((_, at) => (at > start ? [keyOf(words.slice(at)), keyOf(words.slice(start, at))] : [])),
		),
	]);
	return new Map([...groupBy(ends, (end) => end)].map(([end, all]) => [end, all.length]));
}

/** The names of files in several folders that are not the same song twice. */
export function findSharedNames(stems: readonly Stem[]): Set<string> {
	const shared = [...groupBy(stems, nameKey)].filter(
		([, alike]) => new Set(alike.map(({ folder }) => folder.path)).size > 1 && !areEquallyLong(alike),
	);
	return new Set(shared.map(([name]) => name));
}

function isFolderTitle(key: string, { title, shortTitle }: Folder): boolean {
	return key === title || key === shortTitle;
}
