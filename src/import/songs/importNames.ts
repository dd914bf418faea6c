import { groupBy } from "../../core/groupBy.ts";
import { keyOf } from "../roles/stemNames.ts";
import { isTechnical, lengthOf, type Stem } from "./stem.ts";
import { namesInstrument } from "./stemLabels.ts";

/** What the names of an import tell together. */
export interface ImportNames {
	/** The band, the studio, "mastered": what nearly all of them say tells neither songs nor stems apart. */
	common: ReadonlySet<string>;
	/** Behind or before how many titles the same words stand. Where a name has no title, its folder has one. */
	uses: ReadonlyMap<string, number>;
	hasFolders: boolean;
	/** Whether most folders hold instruments. */
	isAmongStems: boolean;
}

const NEARLY_ALL = 0.8;

export function compareNames(folders: ReadonlyMap<string, readonly Stem[]>): ImportNames {
	const inFolders = [...folders.values()];
	const stems = inFolders.flat();
	return {
		common: findCommonWords(stems),
		uses: countUses(stems),
		hasFolders: folders.size > 1,
		isAmongStems: stems.filter(namesInstrument).length * 2 > stems.length,
	};
}

function findCommonWords(stems: readonly Stem[]): Set<string> {
	const music = stems.filter((stem) => !isTechnical(stem));
	// Beside the only playback, its click shows what both say.
	const named = music.length === 1 ? stems : music;
	const words = named.flatMap(({ name }) => [...new Set(name.words.map(({ key }) => key))]);
	const uses = groupBy(words, (word) => word);
	const isCommon = (word: string) => (uses.get(word)?.length ?? 0) > Math.max(1, NEARLY_ALL * named.length);
	// Short numbers count songs and stems.
	return new Set([...uses.keys()].filter((word) => isCommon(word) && /\D|\d{4}/.test(word)));
}

function countUses(stems: readonly Stem[]): Map<string, number> {
	const titles = new Map<string, Set<string>>();
	const note = (label: string, title: string) =>
		titles.set(label, (titles.get(label) ?? new Set()).add(title));
	for (const stem of stems) {
		const words = stem.name.words.slice(stem.start);
		// "Tuba/Home" and "Drums/Home" are one song, which has one length.
		const song = Math.round(lengthOf(stem)) || stem.folder.path;
		for (const at of words.keys()) {
			const [first, last] = [keyOf(words.slice(0, at)), keyOf(words.slice(at))];
			note(last, `${song}/${first}`);
			note(first, `${song}/${last}`);
		}
	}
	return new Map([...titles].map(([label, found]) => [label, found.size]));
}
