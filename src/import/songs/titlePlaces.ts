import { findWords, keyOf } from "../roles/stemNames.ts";
import type { NameWord } from "./nameWords.ts";
import { isShortFor } from "./songTitles.ts";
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

export function placeTitle(stem: Stem, from: number, to: number): Place {
	const { words } = stem.name;
	return {
		stem,
		from,
		to,
		rest: [...words.slice(stem.start, from), ...words.slice(to)],
		isParted: words[from > stem.start ? from : to]?.opensPart ?? false,
	};
}

/** Where the folder's title stands in a name, if it does: "99 Luftballons Kick", "Ann Ode - Home Vox". */
export function placeFolderTitle(stem: Stem): Place {
	const { start, name, folder } = stem;
	const { from, to } = findWords(name.words, folder.title?.words ?? []) ?? { from: start, to: start };
	return { ...placeTitle(stem, from, to), isParted: true };
}

export function titleOf({ stem, from, to }: Place): NameWord[] {
	return stem.name.words.slice(from, to);
}

/** "NIGHTDRIVE Kick", "ND Kick" and "Ann Ode - Night Drive Kick" in the folder "Night Drive". */
export function isNamedAfterFolder(place: Place): boolean {
	const folder = place.stem.folder.title?.words ?? [];
	const title = keyOf(titleOf(place));
	return folder.length > 0 && (title.endsWith(keyOf(folder)) || isShortFor(title, folder));
}
