import { isAudioFile, normalizeText } from "../../core/text.ts";
import { wordKind } from "../roles/stemVocabulary.ts";

/** One word of a file or folder name. */
export interface NameWord {
	/** As words are compared: "Nächte" is "nachte". */
	key: string;
	start: number;
	end: number;
	/** A dash, a bracket, an underscore between words with blanks, a tempo or a key stands before it. */
	opensPart: boolean;
}

/** A name taken apart; the words' places refer to `text`. */
export interface NameWords {
	text: string;
	words: NameWord[];
	/** Written without any blank, so capitals may separate words. */
	isCompact: boolean;
}

const apart = (pattern: string) => `(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}#♯])`;
const TEMPO = "\\d{2,3}(?:[.,]\\d+)?";

const KEY = "(?:[A-G][#♯b♭]?m|[A-G][#♯]|[BDEG][b♭]|(?:1[0-2]|[1-9])[AB])";

/** What names carry besides words. Each becomes a line break, which no file name has and which parts words. */
const FACTS = [
	new RegExp(apart(`(?:${TEMPO}[\\s_-]*bpm|(?:bpm|tempo)[\\s_:=-]*${TEMPO}|@\\s*${TEMPO})`), "giu"),
	new RegExp(`[([]${TEMPO}[)\\]]`, "g"),
	new RegExp(apart("(?:19|20)\\d\\d([-.\\s]?)[01]\\d\\1[0-3]\\d(?:[-_\\s]\\d{4,6})?"), "gu"),
	new RegExp(apart("\\d{6}[-_\\s]\\d{4,6}"), "gu"),
	new RegExp(`(?<=(?:ltc|smpte|timecode)[\\s_-]*)${apart("[\\d-]{4,}")}`, "giu"),
	new RegExp(apart("[0-3]?\\d\\.[01]?\\d\\.(?:20)?\\d\\d"), "gu"),
	new RegExp(
		apart("(?:(?:(?:16|24|32)(?:[\\s-]?bit|b)|(?:44[.,]1|48|88[.,]2|96)[\\s-]?k(?:hz)?)[\\s_-]*)+"),
		"giu",
	),
	new RegExp(`(?<=.)${apart("[A-H](?:[#♯b♭]|is|es|s)?[\\s-]*(?:major|minor|maj|min|dur|moll)")}`, "giu"),
	new RegExp(apart("(?:key|tonart)[\\s:=]*(?:of\\s)?[A-H][#♯b♭]?"), "giu"),
	// "I Am" and "Am I" are English, and a part that begins "Am Fenster" is German.
	new RegExp(`(?<=.)(?<!\\bI\\s|[-–]\\s|_)${apart(KEY)}(?!\\sI\\b)`, "gu"),
	new RegExp(`(?<=[-–]\\s|_)${apart(KEY)}(?!\\s\\p{L})`, "gu"),
	// A single letter or a bare number is a key or a tempo only beside the other.
	new RegExp(`(?<=\\n[\\s_-]*)${apart("[B-G]")}`, "gu"),
	new RegExp(`(?<=[-–]\\s|[([])${apart("[A-G]")}(?=[)\\]\\s-]*\\n)`, "gu"),
	new RegExp(`${apart("(?:[6-9]\\d|1\\d\\d)")}(?=[\\s_-]*\\n)`, "gu"),
];

/** Takes the name of an audio file, an archive or a folder apart. */
export function readWords(name: string): NameWords {
	// Disks of Macs split umlauts.
	const whole = name.normalize("NFC");
	const stem = isAudioFile(whole) || /\.zip$/i.test(whole) ? whole.slice(0, whole.lastIndexOf(".")) : whole;
	const isCompact = !/\s/.test(stem.trim());
	let text = isCompact ? stem.replace(blankOf(stem), " ") : stem;
	for (const fact of FACTS) {
		text = text.replace(fact, (found: string, ...rest: unknown[]) => {
			const end = Number(rest.at(-2)) + found.length;
			return found === "Am" && isBeforeTitleWord(text, end) ? found : "\n";
		});
	}

	const words: NameWord[] = [];
	let end = 0;
	for (const match of text.matchAll(/^\d{1,2}\.\d(?=[\s_-])|[\p{L}\p{M}\p{N}]+(?:['’`´][\p{L}\p{M}]+)*/gu)) {
		let opensPart = /\n|(?:^|\s)[-–—]+\s|_|[([]/.test(text.slice(end, match.index)) && words.length > 0;
		end = match.index;
		for (const piece of match[0].split(/(?<=\p{Ll})(?=\p{Lu})|(?<=\p{L})(?=\p{N})|(?<=\p{N})(?=\p{L})/u)) {
			words.push({ key: normalizeText(piece), start: end, end: end + piece.length, opensPart });
			end += piece.length;
			opensPart = false;
		}
	}
	return { text, words: words.filter((word) => word.key !== ""), isCompact };
}

/** "Haus Am See" is German; "Night Drive Am Kick" is in A minor. */
function isBeforeTitleWord(text: string, position: number): boolean {
	const next = /^\s(\p{L}+)/u.exec(text.slice(position))?.[1];
	return next !== undefined && wordKind(normalizeText(next)) === "title";
}

/** The character that stands for blanks in a name without any. */
function blankOf(name: string): RegExp {
	// "TheRavens_BurnItDown_Kick" has capitals for that, and parts between its underscores.
	if (/^[\d_]*\p{Lu}\p{Ll}+\p{Lu}\p{L}*_/u.test(name)) return /(?!)/;
	if (name.includes("_")) return /_/g;
	return name.split("-").length > 2 ? /-/g : /\.(?!\d)/g;
}

/** Some words of a name as a person would write them: with their punctuation, without underscores. */
export function writeTitle({ text, isCompact }: NameWords, words: readonly NameWord[]): string {
	const first = words[0];
	const last = words.at(-1);
	if (!first || !last) return "";
	const opening = /[([{¿¡'"“‘„#]*$/.exec(text.slice(0, first.start))?.[0].length ?? 0;
	const end = /^.(?:[)\]}!?'"”’“…]|(?<=\p{L})\.+(?=\s|$))*/u.exec(text.slice(last.end - 1))?.[0].length ?? 1;
	const title = text
		.slice(first.start - opening, last.end - 1 + end)
		// What a Mac shows as "AC/DC" is "AC:DC" on its disk. "Part 2: Home" comes from another system.
		.replace(/(?<=\s):|:(?!\s)/g, "/")
		.replace(/[\s_]+/g, " ")
		.trim()
		.replace(/^[([]([^()[\]]*)[)\]]$/, "$1");
	return isCompact ? title.replace(/(?<=\p{Ll})(?<!\bMc)(?=\p{Lu}\p{Ll})/gu, " ") : title;
}
