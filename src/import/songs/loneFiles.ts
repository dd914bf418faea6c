import { keyOf, textOf } from "../roles/stemNames.ts";
import { joinsNext, SECTION_WORDS } from "../roles/stemVocabulary.ts";
import type { ImportNames } from "./importNames.ts";
import type { Stem } from "./stem.ts";
import { isInstrument, labelOfWords, namesVersion } from "./stemLabels.ts";
import { type Place, placeTitle, titleOf } from "./titlePlaces.ts";

/** What tells a click from a song that is called like one. */
export interface ClickFacts {
	/** Files that are as long as another. */
	equallyLong: ReadonlySet<Stem>;
	holdsClicks: boolean;
	/** "01 Home" and "02 Metronome" */
	areNumberedSongs: boolean;
}

/** Reads the name of a file with which no other shares a title: "Home Playback" is "Home", but "Piano Man" is a title. */
export function placeLoneTitle(stem: Stem, folder: ClickFacts & ImportNames & { isBehind: boolean }): Place {
	const { isBehind } = folder;
	const whole = placeTitle(stem, stem.name.words.length - stem.start, isBehind);
	if (leadsShow(whole, folder)) return placeTitle(stem, 0, isBehind);
	const titles = titleOf(whole)
		.map((_, index) => index)
		.slice(1)
		.reverse();
	const stemOf = (isBehind: boolean, isStem: (place: Place) => boolean) =>
		titles.map((titleWords) => placeTitle(stem, titleWords, isBehind)).find(isStem);
	const isClick = (place: Place) => namesStem(place) && leadsSong(place, folder);
	const isApart = (place: Place) => namesStem(place) && standsApart(place, folder);
	return stemOf(isBehind, isClick) ?? stemOf(!isBehind, isClick) ?? stemOf(isBehind, isApart) ?? whole;
}

/** "Metronome" is a song only among numbered ones. */
function leadsShow(place: Place, { equallyLong, areNumberedSongs }: ClickFacts): boolean {
	const { stem } = place;
	const label = labelOfWords(titleOf(place));
	const isSong = areNumberedSongs && !equallyLong.has(stem);
	return label.isTechnical && isInstrument(label) && (!isSong || label.kind === "LTC");
}

/** What stands in one bracket belongs together, and so does what is with or without something: "Home mit Chor". */
function namesStem(place: Place): boolean {
	const { stem, rest, isParted } = place;
	if (joinsNext(titleOf(place).at(-1)?.key ?? "")) return false;
	const isInBracket = /[([][^)\]]*$/.test(stem.name.text.slice(0, rest[0]?.start));
	return isInstrument(labelOfWords(rest)) && !namesVersion(rest) && (isParted || !isInBracket);
}

/** "Home Click" does, where it is as long as "Home", but "Still Counting" is a song, and "07 Ansage" is for the audience. */
function leadsSong(
	{ stem, rest }: Place,
	{ equallyLong, holdsClicks, areNumberedSongs }: ClickFacts,
): boolean {
	const { isTechnical, kind } = labelOfWords(rest);
	if (!isTechnical || kind === "LTC") return isTechnical;
	return kind === "Click" ? holdsClicks || equallyLong.has(stem) : equallyLong.has(stem) && !areNumberedSongs;
}

function standsApart({ rest, isParted }: Place, { uses, hasFolders }: ImportNames): boolean {
	const { kind } = labelOfWords(rest);
	// "Party Mix" is a title.
	const isPlayback = kind === "whole" && textOf(rest) !== "mix";
	const isOfSection = SECTION_WORDS.has(rest[0]?.key ?? "");
	// "Tom/Home Drums" and "Tom/Sky Drums"
	const isUsual = (uses.get(keyOf(rest)) ?? 0) > (hasFolders ? 1 : 2);
	return isParted || isPlayback || isOfSection || isUsual;
}
