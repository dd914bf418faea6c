import { groupBy } from "../../core/groupBy.ts";
import { labelOf, nameKey, nameStem, titleKey } from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import { titlesWithStems } from "./sharedTitles.ts";
import { type Stem, sharedWords } from "./stem.ts";

/** Words that recur through an import, and whether they stand in the first half of the names. */
type RecurringWords = Map<string, { comesFirst: boolean }>;

const NEARLY_ALL = 0.8;
/** Up to here titles may share their first words by chance: "Night Drive", "Night Fever". */
const FEW_SONGS = 3;

/**
 * The band, the studio, "mastered", "Custom Backing Track": what nearly all names of an import say tells
 * neither its songs nor their stems apart. In the names of a single song it is the title.
 */
export function withoutRecurringWords(stems: Stem[]): Stem[] {
	const folderTitles = [...new Set(stems.flatMap(({ folder }) => folder.title ?? []))];
	if (folderTitles.length > FEW_SONGS) {
		const recurring = findRecurringWords(folderTitles);
		for (const title of folderTitles) {
			const own = withoutWords(title.words, recurring);
			if (own.some(countsNothing)) title.words = own;
		}
	}

	const recurring = findRecurringWords(stems.map(({ name }) => name));
	const isOnlyTitle = (stem: Stem) => withoutWords(stem.name.words, recurring).length === 0;
	if (recurring.size === 0 || stems.some(isOnlyTitle)) return stems;
	const readOwnWords = () =>
		stems.map((stem) => ({ ...stem, ...nameStem(stem.name, withoutWords(stem.name.words, recurring)) }));
	// "Home Playback" and "Sky Playback" have no other role.
	if (readOwnWords().filter(namesRole).length * 2 <= stems.length) {
		for (const word of recurring.keys()) if (wordKind(word) !== "title") recurring.delete(word);
	}
	const songs = countSongs(readOwnWords());
	if (songs <= FEW_SONGS) {
		const opening = titleOpening(stems, songs);
		// A single song may have its title behind the stems: "Kick - Home".
		if (songs < 2 && opening.length === 0) return stems;
		for (const word of opening) recurring.delete(word);
	}
	return readOwnWords();
}

/**
 * The words with which all titles begin. An artist is told from them by having a part of the name for itself,
 * or by standing in no folder's name.
 */
function titleOpening(stems: readonly Stem[], songs: number): string[] {
	const opening = sharedWords(stems);
	const [first] = stems;
	if (!first || songs < 2) return opening;
	const { name, start, folder } = first;
	if (name.words[start + opening.length]?.opensPart) return [];
	if (stems.every((stem) => stem.folder.path === folder.path)) return opening;
	const inFolder = new Set(folder.title?.words.map(({ key }) => key));
	return opening.filter((word) => inFolder.has(word));
}

/** Several songs have several titles, or the same stems in several folders. */
function countSongs(stems: readonly Stem[]): number {
	const uses = [...groupBy(stems, nameKey).values()].map(
		(alike) => new Set(alike.map(({ folder }) => folder.path)).size,
	);
	const titles = titlesWithStems(stems);
	// A song with nearly all the files has its title in nearly all names, and leaves few to the others.
	const titled = stems.filter((stem) => titles.has(titleKey(stem))).length;
	return Math.max(titled > (1 - NEARLY_ALL) * stems.length ? titles.size : 0, ...uses);
}

function namesRole(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).confidence === "high";
}

function findRecurringWords(names: readonly { words: readonly NameWord[] }[]): RecurringWords {
	const places = names.flatMap(({ words }) =>
		[...groupBy(words.keys(), (index) => words[index]?.key ?? "")].map(([key, [index = 0]]) => ({
			key,
			comesFirst: index * 2 < words.length,
		})),
	);
	const uses = groupBy(places.filter(countsNothing), ({ key }) => key);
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

/** Short numbers count songs and stems: "Medley 2". */
function countsNothing({ key }: { key: string }): boolean {
	return /\D|\d{4}/.test(key);
}

/** Takes each word out once: "Drum Song" by the "Drum Kings" keeps its own. */
function withoutWords(words: readonly NameWord[], recurring: RecurringWords): NameWord[] {
	const keys = words.map(({ key }) => key);
	const found = [...recurring].map(([key, { comesFirst }]) =>
		comesFirst ? keys.indexOf(key) : keys.lastIndexOf(key),
	);
	return words.filter((_, index) => !found.includes(index));
}
