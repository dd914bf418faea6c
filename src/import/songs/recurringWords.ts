import { groupBy } from "../../core/groupBy.ts";
import { nameStem, textOf } from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import { WITHOUT_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import type { Stem } from "./stem.ts";

/** Words that recur through an import, and whether they stand in the first half of the names. */
type RecurringWords = Map<string, { comesFirst: boolean }>;

const NEARLY_ALL = 0.8;
/** Up to here titles may share their first words by chance: "Night Drive", "Night Fever". */
export const FEW_SONGS = 3;

/**
 * The band, the studio, "mastered", "Custom Backing Track": what nearly all names of an import say tells neither its
 * songs nor their stems apart. Gives null where there is no such word, or a name would have no other.
 */
export function withoutRecurringWords(
	stems: readonly Stem[],
	kept: ReadonlySet<string> = new Set(),
): Stem[] | null {
	// A single name repeats nothing.
	if (stems.length < 2) return null;
	const music = stems.filter(({ name }) => roleOf(name.words).stemCategory !== "technical");
	const recurring = findRecurringWords(music.map(({ name }) => name));
	for (const word of kept) recurring.delete(word);
	const namesRole = ({ name }: Stem) => roleOf(withoutWords(name.words, recurring)).confidence === "high";
	// "Home Playback" and "Sky Playback" have no other role.
	if (music.filter(namesRole).length * 2 <= music.length) {
		for (const word of recurring.keys()) if (wordKind(word) !== "title") recurring.delete(word);
	}
	const names = stems.map(({ name }) => withoutWords(name.words, recurring));
	if (recurring.size === 0 || names.some((words) => words.length === 0)) return null;
	return stems.map((stem, index) => ({ ...stem, ...nameStem(stem.name, names[index] ?? []), song: null }));
}

/** The same for the titles of folders. */
export function shortenFolderTitles(stems: readonly Stem[]): void {
	const titles = [...new Set(stems.flatMap(({ folder }) => folder.title ?? []))];
	const recurring = findRecurringWords(titles.length > FEW_SONGS ? titles : []);
	for (const title of titles) {
		const own = withoutWords(title.words, recurring);
		if (own.some(canRecur)) title.words = own;
	}
}

function roleOf(words: readonly NameWord[]) {
	return classifyStemRole(textOf(words));
}

function findRecurringWords(names: readonly { words: readonly NameWord[] }[]): RecurringWords {
	const places = names.flatMap(({ words }) =>
		[...groupBy(words.keys(), (index) => words[index]?.key ?? "")].map(([key, [index = 0]]) => ({
			key,
			comesFirst: index * 2 < words.length,
		})),
	);
	const uses = groupBy(places.filter(canRecur), ({ key }) => key);
	const isMost = (count: number, share: number) => count > share * names.length;
	return new Map(
		[...uses]
			.filter(([, found]) => isMost(found.length, NEARLY_ALL))
			.map(([key, found]) => [
				key,
				{ comesFirst: isMost(found.filter((place) => place.comesFirst).length, 0.5) },
			]),
	);
}

/** Short numbers count songs and stems: "Medley 2". And "ohne Klick" without its "ohne" is a click. */
function canRecur({ key }: { key: string }): boolean {
	return /\D|\d{4}/.test(key) && !WITHOUT_WORDS.includes(key);
}

/** Takes each word out once: "Drum Song" by the "Drum Kings" keeps its own. */
function withoutWords(words: readonly NameWord[], recurring: RecurringWords): NameWord[] {
	const keys = words.map(({ key }) => key);
	const found = [...recurring].map(([key, { comesFirst }]) =>
		comesFirst ? keys.indexOf(key) : keys.lastIndexOf(key),
	);
	return words.filter((_, index) => !found.includes(index));
}
