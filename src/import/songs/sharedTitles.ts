import { groupBy } from "../../core/groupBy.ts";
import { hasTitle, keyOf, nameKey, numberOf, titleKey } from "../roles/stemNames.ts";
import { CONTAINER_WORDS, SECTION_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import type { SongTitle } from "./songTitles.ts";
import {
	areEquallyLong,
	isTechnical,
	isWhole,
	kindOf,
	type Stem,
	sharedWords,
	takeNumberForTitle,
} from "./stem.ts";

/** Looks in every name for the title of its folder and for those that other names show. */
export function findKnownTitles(stems: readonly Stem[]): void {
	const folderTitle = stems[0]?.folder.title ?? null;
	const folderKey = keyOf(folderTitle?.words ?? []);
	const known = new Set([...titlesWithStems(stems), folderKey]);
	const opening = sharedWords(stems)[0];
	if (opening && folderTitle && isShortFor(opening, folderTitle)) known.add(opening);
	// One labelled stem is enough where a dash or underscore ends the title.
	const knownParts = new Set([...known, ...songsWithLabels(stems).keys()]);
	// In the folder "Strings", "Strings" is a stem like the others.
	const isStemName = wordKind(folderKey) === "role" && stems.filter((stem) => !isTechnical(stem)).length > 1;
	for (const stem of stems) {
		if (isStemName && nameKey(stem) === folderKey) continue;
		const { words } = stem.name;
		// In the folder "99 Luftballons" the number belongs to the title.
		if (words.some((_, last) => keyOf(words.slice(0, last + 1)) === folderKey)) stem.start = 0;
		const place = titleAtStart(stem, known, knownParts) ?? titleAtEnd(stem, knownParts);
		Object.assign(stem, place ?? folderTitleAtEnd(stem));
	}
}

export type TitlePlace = Pick<Stem, "from" | "to">;

export function titleAtStart(
	{ name: { words }, start }: Stem,
	known: ReadonlySet<string>,
	knownParts: ReadonlySet<string> = known,
): TitlePlace | null {
	const startOf = (end: number) => keyOf(words.slice(start, end));
	const ends = words.map((_, index) => words.length - index).filter((end) => end > start);
	const to =
		ends.find((end) => (words[end]?.opensPart ?? true) && knownParts.has(startOf(end))) ??
		ends.find((end) => known.has(startOf(end)));
	return to ? { from: start, to } : null;
}

function titleAtEnd({ name: { words }, start }: Stem, knownParts: ReadonlySet<string>): TitlePlace | null {
	const from = words.findIndex(
		(word, index) => index > start && word.opensPart && knownParts.has(keyOf(words.slice(index))),
	);
	return from < 0 ? null : { from, to: words.length };
}

/** "Kick Major Tom" in the folder "Major Tom". But "Synth Bass" in the folder "Bass" is a bass. */
function folderTitleAtEnd({ name: { words }, start, folder }: Stem): TitlePlace | null {
	const title = folder.title?.words ?? [];
	const from = words.length - title.length;
	const isThere = from > start && keyOf(words.slice(from)) === keyOf(title);
	return isThere && title.some(({ key }) => wordKind(key) === "title") ? { from, to: words.length } : null;
}

/** "ND" for "Night Drive", "WF" for "Wildfire", "LMI" for "Let Me In (Live)". */
export function isShortFor(key: string, { words }: SongTitle): boolean {
	const initials = words.map((word) => word.key[0]).join("");
	return (
		key === initials ||
		(/^\p{L}{2,3}$/u.test(key) && new RegExp(`^${[...key].join(".*")}`).test(keyOf(words)))
	);
}

/** The titles that come with stems of several kinds, as the titles of songs do. */
export function titlesWithStems(stems: readonly Stem[]): Set<string> {
	const songs = [...songsWithLabels(stems)].filter(([, files]) => new Set(files.map(kindOf)).size > 1);
	return new Set(songs.map(([title]) => title));
}

/**
 * The titles beside which files name a stem. Where most files that begin with one go on with other titles, it is the
 * band's name, and "The Ravens - Harmony" is a song.
 */
function songsWithLabels(stems: readonly Stem[]): Map<string, Stem[]> {
	const music = stems.filter((stem) => !isTechnical(stem)).map((stem) => ({ stem, name: nameKey(stem) }));
	const songs = [...groupBy(stems.filter(hasTitle), titleKey)].filter(([title, files]) => {
		if (files.every(isWhole)) return false;
		const comesLast = files.some((stem) => stem.from > stem.start);
		const named = music
			// "Rhapsody II" begins with no "Rhapsody I".
			.filter(({ stem, name }) =>
				comesLast ? name.endsWith(title) : name.startsWith(title) && titleAtStart(stem, new Set([title])),
			)
			.map(({ stem }) => stem);
		const others = named.filter((stem) => hasTitle(stem) && titleKey(stem) !== title).length;
		return others * 2 <= named.length || areEquallyLong(named);
	});
	return new Map(songs);
}

/** Lets titles grow song by song; numbers that several files share tell "1 Stay Kick" from "2 Stay High Kick". */
export function extendTitles(stems: readonly Stem[]): void {
	const numbered = stems.filter((stem) => stem.start === 1);
	const numbersCountSongs = new Set(numbered.map(numberOf)).size * 2 <= numbered.length;
	const songOf = (stem: Stem) => `${numbersCountSongs ? numberOf(stem) : ""} ${titleKey(stem)}`;
	for (const song of groupBy(stems.filter(hasTitle), songOf).values()) extendTitle(song);
}

/** A word that stands before the role in all stems of a song belongs to its title: "Let Me In", "Spirit Guide". */
function extendTitle(song: readonly Stem[]): void {
	for (;;) {
		const next = song.map(({ name, to }) => name.words[to]);
		const word = next[0];
		if (!word || next.some((other) => other?.key !== word.key || other.opensPart)) return;
		if (CONTAINER_WORDS.has(word.key) || word.key.startsWith("0")) return;
		// One kind of stem proves nothing ("Home Clean Gtr"), unless it is the song's playback ("Stay High Playback").
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.to + 1 })));
		if (kinds.size < 2 && (wordKind(word.key) === "role" || !kinds.has("whole"))) return;
		for (const stem of song) stem.to += 1;
	}
}

/** Among songs, "Kids - Kick" and "Kids - Bass" are stems of the song "Kids", and "Intro Pad" of an "Intro". */
export function findTitlesOfSideWords(stems: readonly Stem[]): void {
	for (const song of groupBy(stems, openingOf).values()) {
		if (song.every(isTechnical)) continue;
		const titleLength = sharedWords(song).length;
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.start + titleLength })));
		for (const stem of song) {
			// "22 - Kick" and "22 - Bass"
			if (kinds.size > 1 && titleLength === 0 && stem.start === 1) takeNumberForTitle(stem);
			else stem.to = stem.start + (kinds.size > 1 ? titleLength : sectionsAtStart(stem));
		}
	}
}

/** What counts the songs, or else the name's first part or word. */
function openingOf(stem: Stem): string {
	const { words } = stem.name;
	const end = words.findIndex((word, index) => index > 0 && word.opensPart);
	return numberOf(stem) || keyOf(words.slice(0, end < 0 ? 1 : end));
}

/** How many words of the name, from its start, name a section. */
function sectionsAtStart({ name, start }: Stem): number {
	const words = name.words.slice(start);
	const end = words.findIndex(({ key }) => !SECTION_WORDS.has(key));
	return end < 0 ? words.length : end;
}

/** Among "Kick Home" and "Bass Home", "Kick Broken Strings" is no stem called "Strings". */
export function findTitlesAtEnd(stems: readonly Stem[]): void {
	const lastWord = ({ name }: Stem) => name.words.at(-1)?.key ?? "";
	// "Lead Home 2" is the second lead.
	const named = stems.filter(
		(stem) => stem.name.words.length > stem.start + 1 && !/^\d$/.test(lastWord(stem)),
	);
	for (const song of groupBy(named, lastWord).values()) if (song.length > 1) growTitle(song, 1);
}

/** Takes words into a title from its end on, as long as its stems have them in common. */
function growTitle(song: readonly Stem[], length: number): void {
	for (const stem of song) {
		const to = stem.name.words.length;
		Object.assign(stem, { from: to - length, to });
	}
	// A number is a title's tempo: "Kick_Home_128".
	const isOpen = (word?: NameWord) => !word?.opensPart || /^\d+$/.test(word.key);
	const canGrow = ({ name, start, from }: Stem) => from > start && isOpen(name.words[from]);
	const longer = groupBy(song.filter(canGrow), ({ name, from }) => name.words[from - 1]?.key ?? "");
	for (const [word, stems] of longer) {
		const isTitleWord = wordKind(word) === "title";
		const kinds = new Set(stems.map((stem) => kindOf({ ...stem, from: stem.from - 1 }))).size;
		// "Gtr L" and "OH L" share a word, too.
		if (kinds > (isTitleWord ? 1 : 2) && (isTitleWord || stems.length === song.length))
			growTitle(stems, length + 1);
	}
}
