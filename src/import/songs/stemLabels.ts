import { remembered } from "../remembered.ts";
import { labelOf, textOf } from "../roles/stemNames.ts";
import { classifyStemRole, isWholeSong } from "../roles/stemRoleClassifier.ts";
import { CHANNEL_WORDS, CONTAINER_WORDS, wordKind } from "../roles/stemVocabulary.ts";
import type { NameWord } from "./nameWords.ts";
import type { Stem } from "./stem.ts";

/** What a name says besides the title. */
export interface Label {
	isNamed: boolean;
	isTechnical: boolean;
	/** "Click Drums" */
	holdsMusic: boolean;
	/** The role; finished mixes and playbacks count as one. */
	kind: string;
	/** How many of its words are in no list. */
	oddWords: number;
}

export function isInstrument({ isNamed, oddWords }: Label): boolean {
	return isNamed && oddWords === 0;
}

/** "Kick", but neither "Playback" nor "Hip Hop Kids" */
export function namesInstrument(stem: Stem): boolean {
	const label = readLabel(labelOf(stem));
	return isInstrument(label) && !label.isTechnical && label.kind !== "whole";
}

export function labelOfWords(words: readonly NameWord[]): Label {
	return readLabel(textOf(words));
}

export const readLabel = remembered((label: string): Label => {
	const found = classifyStemRole(label);
	const isMusic = (word: string) => {
		const { confidence, stemCategory } = classifyStemRole(word);
		return confidence === "high" && stemCategory !== "technical";
	};
	const isOdd = (word: string) =>
		wordKind(word) === "title" && !CONTAINER_WORDS.has(word) && !CHANNEL_WORDS.has(word);
	return {
		isNamed: found.confidence === "high",
		isTechnical: found.stemCategory === "technical",
		holdsMusic: label.split(" ").some(isMusic),
		kind: isWholeSong(found) || label === "instrumental" ? "whole" : found.role,
		oddWords: label.split(" ").filter(isOdd).length,
	};
});

/** A song has its drums and its bass once, not as "Intro Drums" and "Intro Bass" and as "Outro Drums" and "Outro Bass". */
export function nameSeveralSongs(labels: readonly string[]): boolean {
	const songs = new Map<string, Set<string>>();
	for (const label of labels) {
		const [first = "", ...words] = label.split(" ");
		const instrument = words.map((_, at) => readLabel(words.slice(at).join(" "))).findLast(isInstrument);
		if (!instrument || wordKind(first) === "role") continue;
		songs.set(first, (songs.get(first) ?? new Set()).add(instrument.kind));
	}
	return [...songs.values()].some((song, index, all) =>
		all.slice(index + 1).some((other) => [...song].filter((kind) => other.has(kind)).length > 1),
	);
}
