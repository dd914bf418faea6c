import { remembered } from "../remembered.ts";
import { kindsOfWords, labelOf, type StemName, textOf } from "../roles/stemNames.ts";
import { classifyStemRole, isWholeSong } from "../roles/stemRoleClassifier.ts";
import { type NameWord, readWords } from "./nameWords.ts";

/** What a name says besides the title. */
export interface Label {
	isNamed: boolean;
	isTechnical: boolean;
	/** The role; finished mixes and playbacks count as one. */
	kind: string;
	role: string;
	/** How many of its words are in no list. */
	oddWords: number;
}

/** "Kick", "Click" and "Playback", but not "Hip Hop Kids" */
export function namesRole({ isNamed, oddWords }: Label): boolean {
	return isNamed && oddWords === 0;
}

/** "Kick", but neither "Click" nor "Playback" */
export function namesInstrument(stem: StemName): boolean {
	const label = readLabel(labelOf(stem));
	return namesRole(label) && !label.isTechnical && label.kind !== "whole";
}

export function labelOfWords(words: readonly NameWord[]): Label {
	return readLabel(textOf(words));
}

/** "Karaoke" and "Playback" */
export function isPlaybackWord(word: NameWord | undefined): boolean {
	const label = labelOfWords(word ? [word] : []);
	return namesRole(label) && label.kind === "whole";
}

/**
 * "Home (Acoustic)", "Home (Acoustic) Playback" and "Home Piano Version" are songs of their own, but "Karaoke Version" is
 * none.
 */
export function mayNameVersion(words: readonly NameWord[]): boolean {
	const own = words.filter((word) => !isPlaybackWord(word));
	const isOther = own.at(-1)?.key === "version" && !isPlaybackWord(words.at(-2));
	return isOther || /^(?:acoustic|akustik|akustisch)$/.test(textOf(own));
}

const readLabel = remembered((label: string): Label => {
	const found = classifyStemRole(label);
	const isInstrumental = found.role === "MidHighs" && /\binstrumental\b/.test(label);
	return {
		isNamed: found.confidence === "high",
		isTechnical: found.stemCategory === "technical",
		kind: isWholeSong(found) || isInstrumental ? "whole" : found.role,
		role: found.role,
		oddWords: kindsOfWords(readWords(label).words).filter((kind) => kind === "title").length,
	};
});
