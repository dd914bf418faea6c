import { remembered } from "../remembered.ts";
import { labelOf, type StemName, textOf } from "../roles/stemNames.ts";
import { classifyStemRole, isWholeSong } from "../roles/stemRoleClassifier.ts";
import { CHANNEL_WORDS, CONTAINER_WORDS, joinsNext, wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";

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

export function isInstrument({ isNamed, oddWords }: Label): boolean {
	return isNamed && oddWords === 0;
}

/** "Kick", but neither "Playback" nor "Hip Hop Kids" */
export function namesInstrument(stem: StemName): boolean {
	const label = readLabel(labelOf(stem));
	return isInstrument(label) && !label.isTechnical && label.kind !== "whole";
}

export function labelOfWords(words: readonly NameWord[]): Label {
	return readLabel(textOf(words));
}

/** "Karaoke" and "Playback" */
export function isPlaybackWord(word: NameWord | undefined): boolean {
	const label = labelOfWords(word ? [word] : []);
	return isInstrument(label) && label.kind === "whole";
}

/** "Home (Acoustic)" and "Home Piano Version" are songs of their own. */
export function namesVersion(words: readonly NameWord[]): boolean {
	return words.at(-1)?.key === "version" || /^(?:acoustic|akustik|akustisch)$/.test(textOf(words));
}

/** "(mit Chor)" */
function joinsRole(words: readonly string[], index: number): boolean {
	const [word = "", next = ""] = words.slice(index);
	return next !== "" && joinsNext(word) && wordKind(next) !== "title";
}

export const readLabel = remembered((label: string): Label => {
	const found = classifyStemRole(label);
	const isMusic = (word: string) => {
		const { confidence, stemCategory } = classifyStemRole(word);
		return confidence === "high" && stemCategory !== "technical";
	};
	const words = label.split(" ");
	const isOdd = (word: string, index: number) =>
		wordKind(word) === "title" &&
		!CONTAINER_WORDS.has(word) &&
		!CHANNEL_WORDS.has(word) &&
		!joinsRole(words, index);
	const isInstrumental = /\binstrumental\b/.test(label) && !isMusic(label.replace(/\binstrumental\b/g, ""));
	return {
		isNamed: found.confidence === "high",
		isTechnical: found.stemCategory === "technical",
		kind: isWholeSong(found) || isInstrumental ? "whole" : found.role,
		role: found.role,
		oddWords: words.filter(isOdd).length,
	};
});
