import { findWords } from "../roles/stemNames.ts";
import type { NameWord } from "./nameWords.ts";
import type { Stem } from "./stem.ts";

/** Where the title of a song may stand in the name of a file, and what the file is called besides. */
export interface Place {
	stem: Stem;
	from: number;
	to: number;
	rest: readonly NameWord[];
	/** Whether a dash or bracket stands between the two. */
	isParted: boolean;
}

/** The first words of a name as its title, or the last ones where titles stand behind the stems. */
export function placeTitle(stem: Stem, titleWords: number, isBehind: boolean): Place {
	const { words } = stem.name;
	const at = isBehind ? stem.end - titleWords : stem.start + titleWords;
	const [from, to] = isBehind ? [at, stem.end] : [stem.start, at];
	return { ...place(stem, from, to), isParted: words[at]?.opensPart ?? false };
}

/** Where the folder's title stands in a name, if it does: "99 Luftballons Kick", "Ann Ode - Home Vox". */
export function placeFolderTitle(stem: Stem): Place {
	const { start, name, folder } = stem;
	const { from, to } = findWords(name.words, folder.title?.words ?? []) ?? { from: start, to: start };
	return { ...place(stem, from, to), isParted: true };
}

export function titleOf({ stem, from, to }: Place): NameWord[] {
	return stem.name.words.slice(from, to);
}

function place(stem: Stem, from: number, to: number) {
	const { words } = stem.name;
	return { stem, from, to, rest: [...words.slice(stem.start, from), ...words.slice(to)] };
}
