import { normalizeText } from "../../core/text.ts";
import { type NameWord, type NameWords, readWords } from "../songs/nameWords.ts";
import {
	classifyStemRole,
	classifyStemRoleWithContext,
	isGuessed,
	isWholeSong,
	type StemRoleClassification,
	TITLE_ALONE,
} from "./stemRoleClassifier.ts";
import {
	CHANNEL_WORDS,
	isRoleName,
	joinsNext,
	WHOLE_SONG_WORDS,
	type WordKind,
	wordKind,
} from "./stemVocabulary.ts";

/** The name of a stem: the words from `from` to `to` are its song's title, the others say what it is. */
export interface StemName {
	name: NameWords;
	/** 1 where the name begins with a number that may count songs or stems, else 0. */
	start: number;
	from: number;
	to: number;
}

/** The artist whose name stands before the stems of whole projects. */
const ARTIST_MARKERS: ReadonlySet<string> = new Set(["tirmo", "qx"]);

export function readStemName(fileName: string): StemName {
	const name = readWords(fileName);
	const all = name.words.filter(({ key }) => !ARTIST_MARKERS.has(key));
	const [first, ...rest] = all;
	const words = first && CHANNEL_WORDS.has(first.key) && startsWithNumber(rest, name) ? rest : all;
	const start = startsWithNumber(words, name) ? 1 : 0;
	return { name: { ...name, words }, start, from: start, to: start };
}

/** Reads the name of a file whose song is known. */
export function readStemOfSong(fileName: string, songTitle: string): StemName {
	const stem = readStemName(fileName);
	const { words } = stem.name;
	const title = readWords(songTitle).words;
	const place = findWords(words, title);
	if (!place) return stem;
	// What stands before the title may be the band: "The Black Keys - Lonely Boy - Vox".
	if (namesStem(words.slice(place.to))) return { ...stem, ...place, start: place.from };
	// "Synth Bass" is a stem of the song "Bass", and "Time Code" one of "Time", but "Vox - Bass" is a voice.
	const isTitle =
		title.some(({ key }) => wordKind(key) === "title") ||
		(words[place.from]?.opensPart && namesStem(words.slice(0, place.from)));
	return isTitle ? { ...stem, ...place, start: Math.min(stem.start, place.from) } : stem;
}

/** Where some words stand among others, however they are joined there. */
export function findWords(words: readonly NameWord[], sought: readonly NameWord[]) {
	const places = words.flatMap((_, from) =>
		words.slice(from).map((_, last) => ({ from, to: from + last + 1 })),
	);
	return places.find(({ from, to }) => keyOf(words.slice(from, to)) === keyOf(sought));
}

function namesStem(words: readonly NameWord[]): boolean {
	return !isWholeSong(classifyStemRole(textOf(words)));
}

/** What a stem is. Its song's title says nothing of that: "Counting Stars - Pad" is a pad and counts nobody in. */
export function roleOfStem(stem: StemName, title: string, folderPath = ""): StemRoleClassification {
	const label = labelOf(stem);
	const role = classifyStemRoleWithContext({ fileName: label, folderPath });
	return isGuessed(role) && saysOnlyTitle(label, title) ? { ...role, confidenceReason: TITLE_ALONE } : role;
}

/** "Home", "Home 2024", "Home FINAL v2" and "Home (Radio Edit)" name no stem, nor does "Home" in "Home 95". */
function saysOnlyTitle(label: string, title: string): boolean {
	const saysNothing = (word: string) => WHOLE_SONG_WORDS.has(word) || /^(?:(?:19|20)\d\d|\d|v)?$/.test(word);
	const name = label.split(" ").filter((word) => !saysNothing(word));
	return name.length === 0 || normalizeText(title).replace(/ \d+$/, "") === name.join(" ");
}

/** As in "01Home", "12. Home", "1-01 Home" and "3.5 Solo", but neither "808 Kick", "2. Stimme" nor "80er Medley". */
export function startsWithNumber([first, second]: readonly NameWord[], { text }: NameWords): boolean {
	if (!first || !second || isRoleName(first.key) || isRoleName(`${first.key} ${second.key}`)) return false;
	const isWordOfItsOwn = first.key.startsWith("0") || !/^\p{Ll}/u.test(text.slice(first.end));
	return isWordOfItsOwn && /^(?:\d{1,3}|0\d+|\d+\.\d|\d+ \d\d|\d+[a-z])$/.test(first.key);
}

/** "Volver sin click" is the song "Volver", but "Original Sin" and "Say No" are titles. */
export function kindsOfWords(words: readonly NameWord[]): WordKind[] {
	return words.map(({ key }, index) => {
		const next = words[index + 1];
		return joinsNext(key) && next && !next.opensPart && wordKind(next.key) !== "title"
			? "side"
			: wordKind(key);
	});
}

/** Titles are compared without blanks: "NightDrive" is "Night Drive". */
export function keyOf(words: readonly NameWord[]): string {
	return words.map(({ key }) => key).join("");
}

/** With blanks, as the tables of roles hold them. */
export function textOf(words: readonly NameWord[]): string {
	return words.map(({ key }) => key).join(" ");
}

export function titleKey({ name, from, to }: StemName): string {
	return keyOf(name.words.slice(from, to));
}

export function hasTitle({ from, to }: Pick<StemName, "from" | "to">): boolean {
	return to > from;
}

/** The number that a name begins with. */
export function numberOf({ name, start }: StemName): string {
	return start === 1 ? (name.words[0]?.key ?? "") : "";
}

/** What the name says besides the title. */
export function labelOf({ name, start, from, to }: StemName): string {
	return textOf([...name.words.slice(start, from), ...name.words.slice(to)]);
}
