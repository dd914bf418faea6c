import { keyOf } from "../roles/stemNames.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import { isTechnical, lengthOf, type Stem } from "./stem.ts";
import { namesInstrument } from "./stemLabels.ts";

/** What the names of an import tell together. */
export interface ImportNames {
	/** The band, the tour, the studio: what nearly all files of the import say is the title of no song. */
	bands: ReadonlySet<string>;
	/** What nearly all files of the folder say tells no stems apart: "mastered", "v3", "Ann Ode". */
	common: ReadonlySet<string>;
	/** In how many songs names begin or end with the same words: "Drums" in two, beside "Home Drums" and "Sky Drums". */
	uses: ReadonlyMap<string, number>;
	/** Whether folders may tell songs apart: there are several, or a file says the title of its folder, too. */
	trustsFolders: boolean;
	/** Whether most files name an instrument. Then "River/Anna" and "River/U87" are stems, too. */
	isAmongStems: boolean;
}

const NEARLY_ALL = 0.8;

export function compareNames(folders: ReadonlyMap<string, readonly Stem[]>): Omit<ImportNames, "common"> {
	const stems = [...folders.values()].flat();
	// "Tuba/Home" and "Drums/Home" are one song, which has one length.
	const songOf = (stem: Stem) => Math.round(lengthOf(stem)) || stem.folder.path;
	const songs = countOwners(stems, (stem) => [songOf(stem), wordsOf(stem)]);
	// "Stems/Home - Drums" and "Mixes/Home" share a title, not a band.
	const isShared = (word: string) => folders.size === 1 || (songs.get(word) ?? 0) > 1;
	const shared = new Set([...findCommonWords(stems)].filter(isShared));
	// Nor does a file have nothing but the band's name: also if it is longer than the stems, "Mixes/Home" is a title.
	const isTitle = ({ name }: Stem) =>
		name.words.every(({ key }) => shared.has(key) && wordKind(key) === "title");
	const titles = folders.size > 1 ? stems.filter(isTitle).flatMap(({ name }) => name.words) : [];
	for (const { key } of titles) shared.delete(key);
	return {
		bands: shared,
		uses: countOwners(stems, (stem) => {
			const words = stem.name.words.slice(stem.start);
			const parts = [...words.keys()].flatMap((at) => [words.slice(0, at), words.slice(at)]);
			return [songOf(stem), parts];
		}),
		trustsFolders: folders.size > 1,
		isAmongStems: stems.filter(namesInstrument).length * 2 > stems.length,
	};
}

/** What nearly all names say. */
export function findCommonWords(stems: readonly Stem[]): Set<string> {
	// "Click" and "LTC_01000000" lack what all stems say, such as "master". But a single playback, "Home Track Mix1", has
	// only its "Home Click Mix1" to be compared with.
	const music = stems.filter((stem) => !isTechnical(stem));
	const named = music.length > 1 ? music : stems;
	const files = countOwners(named, (stem) => [stem, wordsOf(stem)]);
	const isCommon = (count: number) => count > Math.max(1, NEARLY_ALL * named.length);
	// Short numbers count songs and stems.
	return new Set(
		[...files].flatMap(([word, count]) => (isCommon(count) && /\D|\d{4}/.test(word) ? word : [])),
	);
}

const wordsOf = ({ name }: Stem) => name.words.map((word) => [word]);

/** How many files or songs have the same words. */
function countOwners(
	stems: readonly Stem[],
	read: (stem: Stem) => [unknown, NameWord[][]],
): Map<string, number> {
	const owners = new Map<string, Set<unknown>>();
	for (const [owner, parts] of stems.map(read))
		for (const words of parts) owners.set(keyOf(words), (owners.get(keyOf(words)) ?? new Set()).add(owner));
	return new Map([...owners].map(([words, { size }]) => [words, size]));
}
