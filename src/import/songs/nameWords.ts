import { isAudioFile, normalizeText } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import {
	type Alias,
	CHANNEL_SIDES,
	CONTAINER_WORDS,
	isRoleName,
	TECHNICAL_ROLE_ALIASES,
	WITH_WORDS,
	wordKind,
} from "../roles/stemVocabulary.ts";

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
	/** In BPM, where the name holds one. */
	tempo: number | null;
	facts: Fact[];
}

/** What a name carries besides words: "Key of G", "120 BPM", "2024-03-05", "mit Klick". */
export interface Fact {
	kind: "click" | "key" | "tempo" | "meter" | "recording";
	text: string;
}

const { raw } = String;

/** Not within a longer word. */
const apart = (pattern: string) => raw`(?<![\p{L}\p{N}])(?:${pattern})(?![\p{L}\p{N}#♯])`;
const anyOf = (...words: string[]) => apart(words.join("|"));

const GAPS = raw`[\s_:=-]*`;
const TEMPO = raw`\d{2,3}(?:[.,]\d+)?`;
/** What a number without "BPM" must be to count as a tempo. */
const BARE_TEMPO = raw`(?:[6-9]\d|1\d\d)`;
/** "Home 120 C" and "Home - 120 - C", but not "Summer of 69 - C" */
const OWN_TEMPO = raw`(?:(?<!\p{L}\s)${BARE_TEMPO}|${BARE_TEMPO}(?!\s-))`;
const KEY = "(?:[A-G][#♯b♭]?m|[A-G][#♯]|[BDEG][b♭])";
const CAMELOT = "(?:1[0-2]|[1-9])[AB]";
/** "Home 120 D", but neither "Home 120 A Capella" nor "Home 120 B-Side" */
const LONE_KEY = apart(raw`[B-G](?!-\p{L})|A(?=\s*$)|[A-G][b♭]|${CAMELOT}`);

/** What portals add to a title: "Official Video", "(Lyrics)". */
const PORTAL = raw`(?:offi[cz]i\p{L}+|oficial|ufficiale|lyrics?|h[dq]|4k)`;
const FILM = `(?:${PORTAL}|(?:musi[ck]${GAPS})?(?:video(?:clip)?|clip|audio))`;

/** The tables hold no accents, but names do. */
const namesOf = (aliases: readonly Alias[]) =>
	anyOf(...aliases.flatMap(({ words }) => words).map((word) => word.replace(/[aeiou]/g, "[$&à-ü]")));
const CLICK = namesOf(TECHNICAL_ROLE_ALIASES.filter(({ role }) => role === "Click"));
/** Clicks, cues and timecode. */
const LEAD = namesOf(TECHNICAL_ROLE_ALIASES);
const MUSIC = anyOf("tracks?", "musi[ck]", "playback", "backing", "mix", "band", "song");
const AND = "(?:und|and|en|e|et|y)";
/** "mit Klick und Ansagen" */
const AND_MORE = raw`(?:(?:[\s_-]${AND}[\s_-]|[\s_]*[+&][\s_]*)\p{L}+)*`;
const SIDE = anyOf(...CHANNEL_SIDES);
const SIGNS = raw`[\s_.,:=/()-]+`;
const onSide = (words: string) => `(?:${SIDE}${SIGNS}${words}|${words}${SIGNS}${SIDE})`;

/** What names carry besides words. Each becomes a line break, which no file name has and which parts words. */
const FACTS: readonly { kind: Fact["kind"]; pattern: RegExp }[] = [
	// "mit Klick", "with Cues"
	fact("click", raw`(?:${WITH_WORDS.join("|")})${SIGNS}${LEAD}${AND_MORE}`),
	// "+ Click", but "Kick + Click" are both played, "Guide + Click" both lead, and "And Count To Ten" is a title.
	fact(
		"click",
		raw`(?<!(?:kick|${LEAD})[\s_]*[+&]?[\s_]*)(?:${AND}[\s_-]|(?<=[+&][\s_]*))${CLICK}${AND_MORE}`,
	),
	// "Click + Track", "Klick und Musik"
	fact("click", raw`${CLICK}[\s_]*(?:[+&]|${AND})[\s_]*${MUSIC}`),
	// "Click L Track R", "L=Click R=Playback", "(Click left)"
	fact(
		"click",
		`${onSide(CLICK)}${SIGNS}${onSide(MUSIC)}|${onSide(MUSIC)}${SIGNS}${onSide(CLICK)}|(?<=[([])${onSide(CLICK)}`,
	),
	fact("tempo", raw`(?:${TEMPO}-)?${TEMPO}${GAPS}bpm`),
	fact("tempo", raw`(?:bpm|tempo)${GAPS}${TEMPO}|@\s*${TEMPO}|(?<=[([])${TEMPO}(?=[)\]])`),
	fact("meter", "(?:[2-9]|12)-[48]"),
	// "2024-03-05", "240305_1830", "5.3.24"
	fact("recording", raw`(?:(?:19|20)\d\d|2\d)([-.\s]?)[01]\d\1[0-3]\d(?:[-_\s]\d{4,6})?|\d{6}[-_\s]\d{4,6}`),
	fact("recording", raw`[0-3]?\d\.[01]?\d\.(?:20)?\d\d`),
	// "Timecode_01-00-00-00", but "Timecode_2027" names the year or the song, like the stems beside it.
	fact("recording", raw`(?<=(?:ltc|smpte|timecode)${GAPS})(?!(?:19|20)\d\d(?!-?\d))\d[\d-]{3,}`),
	fact(
		"recording",
		raw`(?:(?:(?:16|24|32)(?:b|[\s-]?bit)|[489]\d(?:[.,]\d)?[\s-]?k(?:hz)?|4\d\d[\s-]?hz)${GAPS})+`,
	),
	fact("recording", `${FILM}(?:${GAPS}${FILM})+|musi[ck]${GAPS}video`),
	fact("recording", raw`(?<=[([])(?:${PORTAL}|(?:\d{4}\s)?remaster(?:ed)?(?:\s\d{4})?)(?=[)\]])`),
	fact("key", raw`(?<=.)(?:in\s)?[A-H](?:[#♯b♭]|is|es|s)?${GAPS}(?:major|minor|maj|min|dur|moll)`),
	fact("key", raw`(?:key|tonart)[\s:=]*(?:of\s)?[A-H][#♯b♭]?m?`),
	fact("key", `(?<=.)(?:original|high(?:er)?|medium|low(?:er)?|male|female)${GAPS}key`),
	// "Here I Am" is English.
	fact("key", raw`(?<=.)(?<!(?:^|[\s_])I[\s_])(?:in\s)?${KEY}`, "gu"),
	// A single letter in a part of its own
	fact("key", raw`(?<=.(?:[-–][\s_]|[([]))[A-H](?=[)\]]|${GAPS}\n|[\s_][-–][\s_])`, "gu"),
	// Any other, a Camelot code or a bare number is a key or a tempo only beside the other.
	fact(
		"tempo",
		raw`${OWN_TEMPO}(?=${GAPS}(?:\n|${LONE_KEY}))|(?<=(?<!\p{N})${CAMELOT}${GAPS})${BARE_TEMPO}`,
		"gu",
	),
	fact("key", raw`(?<=\n${GAPS})${LONE_KEY}|${CAMELOT}(?=${GAPS}\n)`, "gu"),
];

function fact(kind: Fact["kind"], pattern: string, flags = "giu") {
	return { kind, pattern: new RegExp(apart(pattern), flags) };
}

/** "Playback + Chor" is the playback with its choir, while "Playback - Chor" is the choir. */
const ADDED = /(?<=(?:playback|karaoke|instrumental)[\s_]*)[+&](?=[\s_]*(\p{L}+))/giu;

/** "Home-C-Drums" is "Home (C) Drums", but "Home-E-Bass" has an electric bass. */
const HYPHENED_KEY = /(?<=[^\s\d-]-)[A-H](?<!E(?=-(?:Bass|Dr|G[iu]?t|Piano|Perc)))(?=-\S)/g;

/** As in "NightDrive", "LVDry" and "Gtr2" */
const BETWEEN_WORDS =
	/(?<=\p{Ll})(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll}{2})|(?<=\p{L})(?=\p{N})|(?<=\p{N})(?=\p{L})/u;

/** Takes the name of an audio file, an archive or a folder apart. */
export const readWords = remembered((name: string): NameWords => {
	// Disks of Macs split umlauts.
	const whole = name.normalize("NFC");
	const stem = isAudioFile(whole) || /\.zip$/i.test(whole) ? whole.slice(0, whole.lastIndexOf(".")) : whole;
	// "Night_Drive_Playback (-2)" and "Night_Drive_Playback -2" have got their blank later.
	const isCompact = !/\s/.test(stem.replace(/\s+(?:[([][^)\]]*[)\]]|[-+]\d+)$/, "").trim());
	const facts: Fact[] = [];
	let text = stem
		.replace(ADDED, (sign, word) => (isRoleName(normalizeText(word)) ? " with " : sign))
		.replace(HYPHENED_KEY, "($&)");
	if (isCompact) text = text.replace(blankOf(text), " ");
	let tempo: number | null = null;
	for (const { kind, pattern } of FACTS) {
		text = text.replace(pattern, (found: string, ...rest: unknown[]) => {
			const end = Number(rest.at(-2)) + found.length;
			if (found === "Am" && isBeforeTitleWord(text, end)) return found;
			if (kind === "tempo") {
				// "(808)" is a stem, and a song has one tempo: "Summer of 69 120 BPM".
				const bpm = tempoIn(found);
				if (bpm === null || (tempo !== null && tempo !== bpm)) return found;
				tempo = bpm;
			}
			facts.push({ kind, text: found.replaceAll("_", " ").trim() });
			return "\n";
		});
	}

	const words: NameWord[] = [];
	let end = 0;
	for (const match of text.matchAll(
		/^\d{1,2}(?:\.\d|-\d\d)(?=[\s_-])|[\p{L}\p{M}\p{N}]+(?:['’`´][\p{L}\p{M}]+)*/gu,
	)) {
		let opensPart = /\n|(?:^|\s)[-–—]+\s|_|[([]/.test(text.slice(end, match.index)) && words.length > 0;
		end = match.index;
		// "04a Home" comes between the fourth and the fifth, but "3D" is a word.
		const isCount = match.index === 0 && /^\d{1,2}[a-zABC]$/.test(match[0]);
		for (const piece of isCount ? [match[0]] : match[0].split(BETWEEN_WORDS)) {
			words.push({ key: normalizeText(piece), start: end, end: end + piece.length, opensPart });
			end += piece.length;
			opensPart = false;
		}
	}
	return { text, words: words.filter((word) => word.key !== ""), isCompact, tempo, facts };
});

export function holdsClick({ facts }: NameWords): boolean {
	return facts.some(({ kind }) => kind === "click");
}

/** "BV 1" has one, but neither "1" nor "L" is. */
export function hasWord(words: readonly NameWord[]): boolean {
	return words.some(({ key }) => /\p{L}{2}/u.test(key));
}

/** "Key of G" in "Home (Key of G)" */
export function keyIn({ facts }: NameWords): string | undefined {
	return facts.find(({ kind }) => kind === "key")?.text;
}

/** Whether the letters at the ends of names are keys: beside "Sky F#m", or as "C", "D", "G". "A", "B" and "C" count. */
export function lettersAreKeys(names: readonly { name: NameWords; words: readonly NameWord[] }[]): boolean {
	const others = names.filter(({ words }) => !lastLetterOf(words));
	const letters = new Set(names.map(({ words }) => lastLetterOf(words)?.key));
	const count = "abcdefgh".slice(0, letters.size).split("");
	return others.length > 0
		? others.every(({ name }) => keyIn(name))
		: letters.size > 2 && count.some((letter) => !letters.has(letter));
}

/** The "D" of "Home Drums D master" */
export function lastLetterOf(words: readonly NameWord[]): NameWord | undefined {
	const last = words.findLast(({ key }) => !CONTAINER_WORDS.has(key));
	return words[0] !== last && /^[a-h]$/.test(last?.key ?? "") ? last : undefined;
}

/** Null for what nobody would count. */
export function tempoIn(text: string): number | null {
	const bpm = /(?<!\d)(?:[4-9]\d|[12]\d\d)(?:[.,]\d+)?(?!\d)/.exec(text)?.[0];
	return bpm ? Number(bpm.replace(",", ".")) : null;
}

/** Whether a word of a name may be a tempo though no "BPM" says so. */
export function isBareTempo(key: string): boolean {
	return new RegExp(`^${BARE_TEMPO}$`).test(key);
}

/** "Haus Am See" is German; "Night Drive Am Kick" is in A minor. */
function isBeforeTitleWord(text: string, position: number): boolean {
	const next = /^[\s_](\p{L}+)/u.exec(text.slice(position))?.[1];
	return next !== undefined && wordKind(normalizeText(next)) === "title";
}

/** The character that stands for blanks in a name without any. */
function blankOf(name: string): RegExp {
	// "TheRavens_BurnItDown_Kick" has capitals for that, and parts between its underscores.
	if (/^[\d_]*\p{Lu}\p{Ll}+\p{Lu}\p{L}*_/u.test(name)) return /(?!)/;
	if (name.includes("_")) return /_/g;
	// "S.O.S"
	return name.split("-").length > 2 ? /-/g : /(?<!(?<!\p{L})\p{L})\.(?!\d)/gu;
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
		// What stood in them may have been a key or a tempo.
		.replace(/\(\s*\)|\[\s*\]/g, "")
		.replace(/[\s_]+/g, " ")
		.trim()
		// What closes a bracket may be no part of the title: "Home (Live Kick)".
		.replace(/\([^)]*$/, "$&)")
		.replace(/\[[^\]]*$/, "$&]")
		.replace(/^[([]([^()[\]]*)[)\]]$/, "$1");
	return isCompact ? title.replace(/(?<=\p{Ll})(?<!\bMc)(?=\p{Lu}\p{Ll})/gu, " ") : title;
}
