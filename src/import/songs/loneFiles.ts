import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, numberOf, textOf } from "../roles/stemNames.ts";
import { joinsNext, SECTION_WORDS } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import { isBareTempo, keyIn, type NameWord, type NameWords } from "./nameWords.ts";
import type { Song } from "./songReadings.ts";
import { groupByLength, isTechnical, type Stem } from "./stem.ts";
import { labelOfWords, mayNameVersion, namesRole } from "./stemLabels.ts";
import { type Place, placeTitle, titleOf } from "./titlePlaces.ts";

/** Finds the titles of files that share theirs with no other in their folder: "Home Playback", but "Piano Man". */
export function placeLoneTitles(songs: readonly Song[], names: ImportNames): Song[] {
	const findTitle = ([place, ...others]: Song, isTitle: (place: Place) => boolean) => {
		// The title of a folder is certain: "Say No/Say No Click".
		if (!place || others.length > 0 || place.isParted) return undefined;
		return findPlaces(place.stem).find((each) => namesRole(labelOfWords(each.rest)) && isTitle(each));
	};
	const leadsBand = compareLeads(songs.flat().map(({ stem }) => stem));
	const leads = songs.map((song) => findTitle(song, leadsBand));
	const ledTitles = new Set(leads.map((lead) => lead && keyOf(titleOf(lead))));
	// "Home Track Mix 1" beside "Home Click Mix 1"
	const isLed = (place: Place) => hasTitle(place) && ledTitles.has(keyOf(titleOf(place)));
	const placed = songs.map((song, index) => {
		const title =
			leads[index] ?? findTitle(song, isLed) ?? findTitle(song, (place) => standsApart(place, names));
		return title ? [title] : song;
	});
	const music = placed.flat().filter(({ rest }) => !labelOfWords(rest).isTechnical);
	const titles = groupBy(music, (place) => keyOf(titleOf(place)));
	// "Home Playback" and "Home Playback (-2)" are two songs, and each is called by its whole name.
	const versions = new Set([...titles.values()].flatMap((alike) => (alike.length > 1 ? alike : [])));
	return placed.map((song, index) => (song.some((place) => versions.has(place)) && songs[index]) || song);
}

/** Tells what leads the band, as "Home Click" and "01 Guide" do, from songs that are called like it. */
function compareLeads(stems: readonly Stem[]): (place: Place) => boolean {
	const equallyLong = groupByLength(stems).flatMap((group) => (group.length > 1 ? group : []));
	// "Home Click" is as long as its playback, or lies there alone.
	const holdsClicks = equallyLong.some(isTechnical) || stems.every(isTechnical);
	const numbers = groupBy(stems, numberOf);
	return ({ stem, from, to, rest }) => {
		const { isTechnical: isLead, kind } = labelOfWords(rest);
		if (!isLead || kind === "LTC") return isLead;
		// "Es macht Klick" is a song where nothing else clicks, but "Home Click" leads "Home Track".
		if (from < to) return kind === "Click" && holdsClicks;
		// "02 Metronome" is a song like "01 Home", but "01 Guide" leads it.
		const hasOwnNumber = stem.start === 1 && numbers.get(numberOf(stem))?.length === 1;
		return !hasOwnNumber || equallyLong.includes(stem);
	};
}

/** Gives late stems to their songs: "Vox Home" and "Home Mix" to "Home Drums" and "Home Bass". */
export function joinStrays(stems: readonly Stem[], common: ReadonlySet<string>): void {
	const keyFor = (title: readonly NameWord[]) =>
		keyOf(title.filter(({ key }) => !common.has(key) && !isBareTempo(key))) || keyOf(title);
	// "G" of "Key of G"
	const letterIn = (name: NameWords) => keyIn(name)?.replace(/.* /, "");
	const songs = [...groupBy(stems, ({ song }) => song)];
	const known = new Map(
		songs.flatMap(([song, files]) => (song && files.length > 1 ? [[keyFor(song.words), song]] : [])),
	);
	for (const stem of songs.flatMap(([, files]) => (files.length === 1 ? files : []))) {
		const place = findPlaces(stem).find((each) => known.has(keyFor(titleOf(each))));
		const song = place && known.get(keyFor(titleOf(place)));
		// "Home (Key of A) Track" is no stem of "Home-G".
		const isInKey = song && [undefined, letterIn(song.name)].includes(letterIn(stem.name));
		if (isInKey) Object.assign(stem, { from: place.from, to: place.to, song });
	}
}

/** All that may be the title of a file, while the rest of its name says what stem it is. */
function findPlaces(stem: Stem): Place[] {
	const { start, name } = stem;
	const namesStem = (place: Place) => {
		const { rest, isParted } = place;
		// What stands in one bracket belongs together, and so does what is with or without something: "Home mit Chor".
		const isInBracket = /[([][^)\]]*$/.test(name.text.slice(0, rest[0]?.start));
		const isJoined = joinsNext(titleOf(place).at(-1)?.key ?? "") || (isInBracket && !isParted);
		return labelOfWords(rest).oddWords === 0 && !mayNameVersion(rest) && !isJoined;
	};
	const words = name.words.slice(start);
	const titles = words.flatMap((_, left) =>
		words.slice(0, left + 1).map((_, before) => {
			const from = start + before;
			return placeTitle(stem, from, from + words.length - left);
		}),
	);
	return [placeTitle(stem, start, start), ...titles].filter(namesStem);
}

/** Whether a lone name says more than its title: "Home Playback" and "Home - Strings" do, "Broken Strings" does not. */
function standsApart(place: Place, { bands, common, uses, trustsFolders }: ImportNames): boolean {
	const { stem, from, rest, isParted } = place;
	const isCommon = ({ key }: NameWord) => common.has(key);
	const title = titleOf(place);
	// "Party Mix" is a title.
	const isPlayback = labelOfWords(rest).kind === "whole" && textOf(rest) !== "mix";
	if (title.length === 0) return false;
	// "Playback Home" beside "Playback Sky", but neither "Playback 1" nor, beside other songs, "Karaoke Night"
	if (from > stem.start) return isPlayback && rest.every(isCommon) && /\p{L}/u.test(keyOf(title));
	// "The Lanterns - Strings" is no song called "The Lanterns".
	if (!isPlayback && title.every(({ key }) => bands.has(key))) return false;
	const isOfSection = SECTION_WORDS.has(rest[0]?.key ?? "");
	// "Tom/Home Drums" and "Tom/Sky Drums". In a single folder, "Strings" and "Broken Strings" may be two songs.
	const isUsual = (uses.get(keyOf(rest)) ?? 0) > (trustsFolders ? 1 : 2);
	return isParted || isPlayback || isOfSection || isUsual;
}
