import { keyOf } from "../roles/stemNames.ts";
import type { NameWord } from "./nameWords.ts";
import { isTechnical, lengthOf, type Stem } from "./stem.ts";
import { namesInstrument } from "./stemLabels.ts";

/** What the names of an import tell together. */
export interface ImportNames {
	/** The band, the studio, "mastered": what nearly all of them say tells neither songs nor stems apart. */
	common: ReadonlySet<string>;
	/** In how many songs names begin or end with the same words. */
	uses: ReadonlyMap<string, number>;
	hasFolders: boolean;
	/** Whether most folders hold instruments. */
	isAmongStems: boolean;
}

const NEARLY_ALL = 0.8;

export function compareNames(folders: ReadonlyMap<string, readonly Stem[]>): ImportNames {
	const stems = [...folders.values()].flat();
	// What follows "Timecode" is no word. Beside the only playback, its click shows what both say.
	const music = stems.filter((stem) => !isTechnical(stem));
	const named = music.length > 1 ? music : stems;
	const files = countOwners(named, (stem) => [stem, stem.name.words.map((word) => [word])]);
	const isCommon = (word: string) => (files.get(word) ?? 0) > Math.max(1, NEARLY_ALL * named.length);
	return {
		// Short numbers count songs and stems.
		common: new Set([...files.keys()].filter((word) => isCommon(word) && /\D|\d{4}/.test(word))),
		uses: countOwners(stems, (stem) => {
			const words = stem.name.words.slice(stem.start);
			const parts = [...words.keys()].flatMap((at) => [words.slice(0, at), words.slice(at)]);
			// "Tuba/Home" and "Drums/Home" are one song, which has one length.
			return [Math.round(lengthOf(stem)) || stem.folder.path, parts];
		}),
		hasFolders: folders.size > 1,
		isAmongStems: stems.filter(namesInstrument).length * 2 > stems.length,
	};
}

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
