import { labelOf, type StemName } from "../roles/stemNames.ts";
import { classifyStemRole, isWholeSong } from "../roles/stemRoleClassifier.ts";
import type { SongFolder } from "./songFolders.ts";
import type { SongTitle } from "./songTitles.ts";

/** A file on its way to its song. */
export interface Stem extends StemName {
	folder: SongFolder;
	/** 0 where the length is not known. */
	seconds: number;
	/** Of compressed files, whose names and sizes are all that is known. */
	bytes: number;
	/** Whether its folder says that a click is in the music. */
	isAmongClicks: boolean;
	song: SongTitle | null;
}

/** The stems of one song are bounced together; whole songs are hardly ever that close. */
const SAME_LENGTH_SECONDS = 1;
const BOUNCED_TOGETHER_SECONDS = 0.02;

/** Compressed files tell no length, but those of one length are equally large. */
const BYTES_PER_SECOND = 16_000;

function lengthOf({ seconds, bytes }: Stem): number {
	return seconds || bytes / BYTES_PER_SECOND;
}

/** Of several; a single file is as long as no other. */
export function areEquallyLong(stems: readonly Stem[]): boolean {
	return haveLengthsWithin(stems, SAME_LENGTH_SECONDS);
}

/** For two files: among many songs, some are nearly as long as others by chance. */
export function areBouncedTogether(stems: readonly Stem[]): boolean {
	return haveLengthsWithin(stems, BOUNCED_TOGETHER_SECONDS);
}

function haveLengthsWithin(stems: readonly Stem[], seconds: number): boolean {
	const lengths = stems.map(lengthOf);
	const shortest = Math.min(...lengths);
	return stems.length > 1 && shortest > 0 && Math.max(...lengths) - shortest < seconds;
}

/** The stems in groups of one length. */
export function groupByLength(stems: readonly Stem[]): Stem[][] {
	const groups: Stem[][] = [];
	for (const stem of stems.filter((each) => lengthOf(each) > 0).sort((a, b) => lengthOf(a) - lengthOf(b))) {
		const group = groups.at(-1);
		if (group && areEquallyLong([...group.slice(0, 1), stem])) group.push(stem);
		else groups.push([stem]);
	}
	return groups;
}

export function haveOwnLengths(stems: readonly Stem[]): boolean {
	return stems.length > 0 && groupByLength(stems).length === stems.length;
}

export function isTechnical(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).stemCategory === "technical";
}

export function isClick(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).technicalRole === "click";
}

export function isTechnicalWord(word: string): boolean {
	return classifyStemRole(word).stemCategory === "technical";
}

export function isWhole(stem: Stem): boolean {
	return kindOf(stem) === "whole";
}

/** The role in the label; finished mixes and playbacks count as one kind. */
export function kindOf(stem: Stem): string {
	const found = classifyStemRole(labelOf(stem));
	return isWholeSong(found) ? "whole" : found.role;
}

export function takeWholeName(stem: Stem): void {
	Object.assign(stem, { from: stem.start, to: stem.name.words.length });
}

/** The words that all names begin with; each keeps one of its own. */
export function sharedWords(stems: readonly Stem[]): string[] {
	const [first = [], ...others] = stems.map(({ name, start }) =>
		name.words.slice(start).map(({ key }) => key),
	);
	const end = first.findIndex(
		(word, index) =>
			index === first.length - 1 ||
			others.some((words) => words[index] !== word || index === words.length - 1),
	);
	return first.slice(0, Math.max(0, end));
}

export function takeNumberForTitle(stem: Stem): void {
	Object.assign(stem, { start: 0, from: 0, to: 1 });
}
