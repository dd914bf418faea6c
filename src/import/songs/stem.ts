import { labelOf, type StemName } from "../roles/stemNames.ts";
import { classifyStemRole, isWholeSong } from "../roles/stemRoleClassifier.ts";
import type { SongFolder } from "./songFolders.ts";
import type { SongTitle } from "./songTitles.ts";

/** A file on its way to its song. */
export interface Stem extends StemName {
	/** Where a title behind the stem ends: "Bass_Home_1", "Drums_Home.L". */
	end: number;
	folder: SongFolder;
	/** 0 where the length is not known. */
	seconds: number;
	/** Of compressed files, whose names and sizes are all that is known. */
	bytes: number;
	/** Stems of one song share this very record: another with the same words is another song. */
	song: SongTitle | null;
}

/** The stems of one song are equally long; whole songs are hardly ever that close. */
const SAME_LENGTH_SECONDS = 1;

/**
 * Compressed files tell no length, but those of one length are equally large: one by 0.1 % larger is as far from them
 * as a song by a second longer.
 */
export function lengthOf({ seconds, bytes }: Stem): number {
	return seconds || (bytes && 1000 * Math.log(bytes));
}

/** Of several; a single file is as long as no other. */
export function areEquallyLong(stems: readonly Stem[]): boolean {
	return stems.length > 1 && groupByLength(stems)[0]?.length === stems.length;
}

/** The stems in groups of one length. */
export function groupByLength(stems: readonly Stem[], tolerance = SAME_LENGTH_SECONDS): Stem[][] {
	const groups: Stem[][] = [];
	for (const stem of stems.filter((each) => lengthOf(each) > 0).sort((a, b) => lengthOf(a) - lengthOf(b))) {
		const group = groups.at(-1);
		if (group?.[0] && lengthOf(stem) - lengthOf(group[0]) < tolerance) group.push(stem);
		else groups.push([stem]);
	}
	return groups;
}

export function isTechnical(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).stemCategory === "technical";
}

/** Finished mixes and playbacks, and what names no stem. */
export function isWhole(stem: Stem): boolean {
	return isWholeSong(classifyStemRole(labelOf(stem)));
}
