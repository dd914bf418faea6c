import { isAudioFile, normalizeText } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import {
	CHANNEL_SIDES,
	isRoleName,
	ROLE_ALIASES,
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

const apart = (pattern: string) => `(?<![\\p{L}\\p{N}])${pattern}(?![\\p{L}\\p{N}#♯])`;
const TEMPO = "\\d{2,3}(?:[.,]\\d+)?";
/** What a number without "BPM" must be to count as a tempo. */
const BARE_TEMPO = "(?:[6-9]\\d|1\\d\\d)";
const KEY = "(?:[A-G][#♯b♭]?m|[A-G][#♯]|[BDEG][b♭])";
/** "Angels in Eb" */
const IN = "(?:in\\s)?";
const CAMELOT = "(?:1[0-2]|[1-9])[AB]";

const OFFICIAL = "(?:official|offiziell(?:es)?|oficial|officiel|ufficiale)";
const VIDEO = "(?:(?:music|musik|lyrics?)[\\s_-]*)?(?:video(?:clip)?|clip|audio)";
/** What portals add to a title: "Official Video", "Lyric Video", "(Lyrics)", "(Remastered 2009)". */
const FILM =
	`(?:${OFFICIAL}[\\s_-]+${VIDEO}|${VIDEO}[\\s_-]+${OFFICIAL}|(?:music|musik|lyrics?)[\\s_-]*video|` +
	`(?<=[([])(?:${OFFICIAL}|lyrics?|hd|hq|4k|(?:\\d{4}\\s)?remaster(?:ed)?(?:\\s\\d{4})?)(?=[)\\]]))`;

const anyOf = (...words: string[]) => apart(`(?:${words.join("|")})`);
/** The tables hold no accents, but names do. */
const wordsFor = (...roles: string[]) =>
	[...TECHNICAL_ROLE_ALIASES, ...ROLE_ALIASES]
		.flatMap(({ role, words }) => (roles.includes(role) ? words : []))
		.map((word) => word.replace(/[aeiou]/g, "[$&à-ü]"));
const GAP = "[\\s_.,:/()-]+";
const WORD = apart("[\\p{L}\\p{M}]+");
const AND = `(?:${GAP}${anyOf("und", "and", "en", "e", "et", "y")}${GAP}|\\s*[+&]\\s*)`;
const WITH = anyOf(...WITH_WORDS);
const SPUR = anyOf("track", "spur");
const SIDE = GAP + anyOf(...CHANNEL_SIDES);
const MUSIC = anyOf("track", "tracks", "music", "musik", ...wordsFor("Backing Track", "Master"));
const CLICK = apart(`\\p{L}*(?:${wordsFor("click").join("|")})`);
const LEAD = anyOf(...wordsFor("click", "cue", "guide", "ltc", "timecode"));
/** Where a name speaks of a click in the music: "mit Ansagen und Klick", "+ Click", "Click L Track R". */
const CLICK_INSIDE = [
	`(?:${WITH}${GAP}(?:${WORD}${AND})*(?:${CLICK}|${LEAD})|${AND}${CLICK})(?:${AND}${WORD})*(?:${GAP}${SPUR})?`,
	`${CLICK}(?:${AND}${MUSIC}|${SIDE}${GAP}${MUSIC}${SIDE})`,
	`(?:[([]|${MUSIC}${SIDE}${GAP})${CLICK}${SIDE}`,
].join("|");
/** "Kick + Click" are both played, and "Guide + Click" both lead. */
const NO_MUSIC = anyOf("kick", ...TECHNICAL_ROLE_ALIASES.flatMap(({ words }) => words));

/** What names carry besides words. Each becomes a line break, which no file name has and which parts words. */
const FACTS: readonly { kind: Fact["kind"]; pattern: RegExp }[] = [
	{ kind: "click", pattern: new RegExp(`(?<!${NO_MUSIC}[\\s_]*)(?:${CLICK_INSIDE})`, "giu") },
	{
		kind: "tempo",
		pattern: new RegExp(
			apart(
				`(?:(?:${TEMPO}-)?${TEMPO}[\\s_-]*bpm|(?:bpm|tempo)[\\s_:=-]*${TEMPO}(?![\\s_-]*bpm)|@\\s*${TEMPO})`,
			),
			"giu",
		),
	},
	{ kind: "tempo", pattern: new RegExp(`[([]${TEMPO}[)\\]]`, "g") },
	{ kind: "meter", pattern: new RegExp(apart("(?:[2-9]|12)-[48]"), "gu") },
	{
		kind: "recording",
		pattern: new RegExp(apart("(?:19|20)\\d\\d([-.\\s]?)[01]\\d\\1[0-3]\\d(?:[-_\\s]\\d{4,6})?"), "gu"),
	},
	{ kind: "recording", pattern: new RegExp(apart("\\d{6}[-_\\s]\\d{4,6}"), "gu") },
	{ kind: "recording", pattern: new RegExp(apart("2\\d[01]\\d[0-3]\\d"), "gu") },
	{
		kind: "recording",
		pattern: new RegExp(`(?<=(?:ltc|smpte|timecode)[\\s_-]*)${apart("[\\d-]{4,}")}`, "giu"),
	},
	{ kind: "recording", pattern: new RegExp(apart("[0-3]?\\d\\.[01]?\\d\\.(?:20)?\\d\\d"), "gu") },
	{
		kind: "recording",
		pattern: new RegExp(
			apart(
				"(?:(?:(?:16|24|32)(?:[\\s-]?bit|b)|(?:44[.,]1|48|88[.,]2|96)[\\s-]?k(?:hz)?|4\\d\\d[\\s-]?hz)[\\s_-]*)+",
			),
			"giu",
		),
	},
	{ kind: "recording", pattern: new RegExp(`${apart(FILM)}(?:[\\s_-]*(?:hd|hq|4k))?`, "giu") },
	{
		kind: "key",
		pattern: new RegExp(
			`(?<=.)${apart(`${IN}[A-H](?:[#♯b♭]|is|es|s)?[\\s-]*(?:major|minor|maj|min|dur|moll)`)}`,
			"giu",
		),
	},
	{ kind: "key", pattern: new RegExp(apart("(?:key|tonart)[\\s:=]*(?:of\\s)?[A-H][#♯b♭]?m?"), "giu") },
	{
		kind: "key",
		pattern: new RegExp(
			`(?<=.)${apart("(?:original|high(?:er)?|medium|low(?:er)?|male|female)[\\s_-]key")}`,
			"giu",
		),
	},
	// "I Am" and "Am I" are English, and a part that begins "Am Fenster" is German.
	{ kind: "key", pattern: new RegExp(`(?<=.)(?<!\\bI\\s|[-–]\\s|_)${apart(IN + KEY)}(?!\\sI\\b)`, "gu") },
	{ kind: "key", pattern: new RegExp(`(?<=[-–]\\s|_)${apart(KEY)}(?!\\s\\p{L})`, "gu") },
	{ kind: "key", pattern: /(?<=.[([])[A-G](?=[)\]])/g },
	// A single letter, a Camelot code or a bare number is a key or a tempo only beside the other.
	{
		kind: "key",
		pattern: new RegExp(`(?<=\\n[\\s_-]*)${apart(`(?:[B-G]|A(?=\\s*$)|[A-G][b♭]|${CAMELOT})`)}`, "gu"),
	},
	{ kind: "key", pattern: new RegExp(`${apart(CAMELOT)}(?=[\\s_-]*\\n)`, "gu") },
	{
		kind: "key",
		pattern: new RegExp(`(?<=[-–]\\s|[([])${apart("[A-G]")}(?=[)\\]\\s-]*\\n|\\s[-–]\\s)`, "gu"),
	},
	{
		kind: "tempo",
		pattern: new RegExp(apart(`${BARE_TEMPO}[\\s_-]+(?:[B-G](?=[\\s_]|-(?!\\p{L}))|${CAMELOT})`), "gu"),
	},
	{ kind: "tempo", pattern: new RegExp(apart(`${CAMELOT}[\\s_-]+${BARE_TEMPO}`), "gu") },
	{ kind: "tempo", pattern: new RegExp(`${apart(BARE_TEMPO)}(?=[\\s_-]*\\n)`, "gu") },
];

/** "Playback + Chor" is the playback with its choir, while "Playback - Chor" is the choir. */
const ADDED = /(?<=(?:playback|karaoke|instrumental)[\s_]*)[+&](?=[\s_]*(\p{L}+))/giu;

/** "Home-C-Drums", but "Home 02-E-Bass" */
const HYPHENED_KEY = /(?<=[^\s\d-]-)[A-H](?=-\S)/g;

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
	const named = stem.replace(ADDED, (sign, word) => (isRoleName(normalizeText(word)) ? " with " : sign));
	let text = named.replace(HYPHENED_KEY, (found) => {
		facts.push({ kind: "key", text: found });
		return "\n";
	});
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
			facts.push({ kind, text: found.replace(/[()[\]_]/g, " ").trim() });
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
