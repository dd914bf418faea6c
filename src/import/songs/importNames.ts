import { groupBy } from "../../core/groupBy.ts";
import { keyOf } from "../roles/stemNames.ts";
import { lengthOf, type Stem } from "./stem.ts";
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
	const stems = [...folders.values()].flat();
	return {
		common: findCommonWords(stems),
		uses: countUses(stems),
		hasFolders: folders.size > 1,
		isAmongStems: stems.filter(namesInstrument).length * 2 > stems.length,
	};
}

function findCommonWords(stems: readonly Stem[]): Set<string> {
	const words = stems.flatMap(({ name }) => [...new Set(name.words.map(({ key }) => key))]);
	const isCommon = (uses: readonly string[]) => uses.length > Math.max(1, NEARLY_ALL * stems.length);
	// Short numbers count songs and stems.
	const found = [...groupBy(words, (word) => word)].filter(
		([word, uses]) => isCommon(uses) && /\D|\d{4}/.test(word),
	);
	return new Set(found.map(([word]) => word));
}

function countUses(stems: readonly Stem[]): Map<string, number> {
	const titles = new Map<string, Set<string>>();
	for (const stem of stems) {
		const words = stem.name.words.slice(stem.start);
		// "Tuba/Home" and "Drums/Home" are one song, which has one length.
		const song = Math.round(lengthOf(stem)) || stem.folder.path;
		for (const at of words.keys()) {
			const parts = [keyOf(words.slice(0, at)), keyOf(words.slice(at))];
			for (const [label = "", title] of [parts, parts.toReversed()])
				titles.set(label, (titles.get(label) ?? new Set()).add(`${song}/${title}`));
		}
	}
	return new Map([...titles].map(([label, found]) => [label, found.size]));
}
