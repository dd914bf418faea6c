import { groupBy } from "../../core/groupBy.ts";
import { normalizeText } from "../../core/text.ts";
import { keyOf } from "../roles/stemNames.ts";
import { isArticle, isRoleName, wordKind } from "../roles/stemVocabulary.ts";
import {
	isBareTempo,
	lastLetterOf,
	lettersAreKeys,
	type NameWord,
	type NameWords,
	tempoIn,
	writeTitle,
} from "./nameWords.ts";

/** Up to here titles may share their first words by chance: "Night Drive", "Night Fever". */
const FEW_SONGS = 3;
const NEARLY_ALL = 0.8;

/** A title where it stands in the name of a file or folder. */
export interface SongTitle {
	name: NameWords;
	words: NameWord[];
	/** The number before it, which may count songs or belong to the title ("99 Luftballons"). */
	number: NameWord | null;
	/** Counts the songs that share a title in one folder. */
	version: number;
}

export interface WrittenTitle {
	text: string;
	/** What tells it from another song of that title: "Key of G". */
	fact: string;
	/** The one beside it, in BPM. */
	tempo: number | null;
}

/** "The Grand Final" and "SEMI FINAL" are titles. */
const VERSION = /(?<=[\p{Ll}\d].*)(?:[\s_-]+\(?(?:FINAL|(?:final[\s_-]*v?|[vV])\d+(?:\.\d+)?)\)?)+$/u;

const FACTS_OF_SONGS = ["key", "tempo"];
const FACTS_OF_VERSIONS = [...FACTS_OF_SONGS, "recording"];

/** Writes the titles of an import. Only side by side do they show what is counted and who the artist is. */
export function writeTitles(titles: ReadonlySet<SongTitle>): Map<SongTitle, WrittenTitle> {
	const isCommon = (count: number) => count > 1 && count * 3 > titles.size * 2;
	const numbersCount = isCommon([...titles].filter(({ number }) => number).length);
	const numbersAreTempos = isCommon([...titles].filter(endsWithTempo).length);
	const holdKeys = lettersAreKeys([...titles]);
	const parts = groupBy([...titles].flatMap(partsOf), keyOf);
	const isArtist = (part: NameWord[]) => isCommon(parts.get(keyOf(part))?.length ?? 0);
	const ownWords = withoutBand(titles);

	const write = (title: SongTitle): WrittenTitle => {
		const own = partsOf({ words: ownWords(title) }).filter((part) => !isArtist(part));
		// "Home (Live)" and "Home (Remix)" are no songs of "Home". Among many songs, "Ann Ode - Intro" is "Intro".
		const isTitle = !isInBrackets(title, own) && (own.some(hasTitleWord) || titles.size > 3);
		const all = isTitle ? own.flat() : title.words;
		const key = holdKeys ? lastLetterOf(all) : undefined;
		const words = all.filter((word) => word !== key);
		const bpm = numbersAreTempos && endsWithTempo(title) ? words.pop() : undefined;
		const { number } = title;
		// "Nr. 3 (Reprise)" has no other title.
		if (number && isInBrackets(title, [title.words])) words.unshift({ ...number, start: 0 });
		else if (number && (isCue(number) || (!numbersCount && !isTrackNumber(title)))) words.unshift(number);
		return {
			text: writeTitle(title.name, words),
			fact: "",
			tempo: title.name.tempo ?? tempoIn(bpm?.key ?? ""),
		};
	};
	const written = new Map([...titles].map((title) => [title, write(title)]));
	// "Home FINAL v2" is "Home", unless another version lies beside it.
	for (const [text, versions] of groupBy(written.values(), (title) => title.text.replace(VERSION, ""))) {
		if (new Set(versions.map((title) => title.text)).size === 1)
			for (const title of versions) title.text = text;
	}
	for (const alike of groupBy(written, ([, { text }]) => text.toLowerCase()).values()) tellApart(alike);
	return written;
}

/** "Home (Key of G)" and "Home (Key of A)" are named after what differs. */
function tellApart(alike: readonly [SongTitle, WrittenTitle][]): void {
	// Songs of several evenings may share a title, and one song may come in several folders.
	const areVersions = alike.some(([{ version }]) => version > 0);
	for (const kind of areVersions ? FACTS_OF_VERSIONS : FACTS_OF_SONGS) {
		const facts = alike.map(([{ name }]) => name.facts.find((fact) => fact.kind === kind)?.text ?? "");
		const differ =
			new Set(facts.map((fact) => normalizeText(fact).replaceAll(" ", ""))).size === alike.length &&
			alike.length > 1;
		if (!differ || !(areVersions || facts.every(Boolean))) continue;
		for (const [index, [, title]] of alike.entries()) title.fact = facts[index] ?? "";
		return;
	}
}

/** Leaves out what nearly all titles begin with: "Lanterns Home", "Lanterns Sky", but not "Scene 1", "Scene 2". */
function withoutBand(titles: ReadonlySet<SongTitle>): (title: SongTitle) => NameWord[] {
	const openingsOf = ({ words }: SongTitle) =>
		words.map((next, count) => ({ opening: words.slice(0, count), next }));
	const openings = groupBy([...titles].flatMap(openingsOf), ({ opening }) => keyOf(opening));
	const isBand = ({ opening }: { opening: NameWord[] }) => {
		const alike = openings.get(keyOf(opening)) ?? [];
		return (
			alike.length > Math.max(FEW_SONGS, NEARLY_ALL * titles.size) &&
			alike.some(({ next }) => !/^\d/.test(next.key)) &&
			opening.some(({ key }) => key.length > 1 && wordKind(key) === "title")
		);
	};
	return (title) => title.words.slice(openingsOf(title).findLast(isBand)?.opening.length ?? 0);
}

/** "Artist - Title" has two parts. */
function partsOf({ words }: Pick<SongTitle, "words">): NameWord[][] {
	let part = 0;
	return [...groupBy(words, (word) => (word.opensPart ? ++part : part)).values()];
}

export function isInBrackets(
	{ name }: Pick<SongTitle, "name">,
	parts: readonly (readonly NameWord[])[],
): boolean {
	return parts.every(([first]) => /[([]\s*[+-]?$/.test(name.text.slice(0, first?.start)));
}

function hasTitleWord(part: readonly NameWord[]): boolean {
	return part.some(({ key }) => wordKind(key) === "title");
}

export function endsWithTempo({ words }: Pick<SongTitle, "words">): boolean {
	return words.length > 1 && isBareTempo(words.at(-1)?.key ?? "");
}

/** "04a Umbau" is called by its number, by which it stands behind "04 Home". */
function isCue({ key }: NameWord): boolean {
	return /^\d+[a-z]$/.test(key);
}

/** Written as one: "01 Home", "1. Home", "1.5 Solo", "1-02 Home", "1 - Home". */
function isTrackNumber({ name, number, words }: SongTitle): boolean {
	if (!number) return false;
	return (
		/^0|[. ]/.test(number.key) || words[0]?.opensPart === true || /^[.)]/.test(name.text.slice(number.end))
	);
}

/** "ND" for "Night Drive", "WF" for "Wildfire" and "LMI" for "Let Me In (Live)". */
export function isShortFor(key: string, title: readonly NameWord[]): boolean {
	if (isRoleName(key) || isArticle({ key })) return false;
	return /^\p{L}{2,3}$/u.test(key) && new RegExp(`^${[...key].join(".*")}`).test(keyOf(title));
}
