import { normalizeText } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import { ROLE_TAXONOMY, wordList } from "./stemTaxonomy.ts";

export type TechnicalRole =
	"click" | "cue" | "ltc" | "timecode" | "guide" | "loop_guide" | "sections_cc" | "soundcheck";

/** One line of a table: the names of a role, compared as whole words. */
interface Alias<Role> {
	role: Role;
	words: readonly string[];
}

/** In the order in which they are tried. */
export const TECHNICAL_ROLE_ALIASES: readonly Alias<TechnicalRole>[] = [
	alias("click", "click, clicks, clicktrack, klick, klicktrack, metronome, metronom, metro, subclick"),
	alias("ltc", "ltc, smpte, mtc"),
	alias("timecode", "timecode, zeitcode, tc, 30 fps, 25 fps, 24 fps"),
	alias("loop_guide", "loop guide, loopguide"),
	alias("guide", "guide, guides"),
	alias(
		"cue",
		`cue, cues, talkback, count in, count off, countin, countoff, ansage, ansagen, einzähler, vorzähler,
		announcer, voicetext, texttospeech, ttsmp`,
	),
	alias("soundcheck", "soundcheck, linecheck"),
	alias("sections_cc", "sections, cc"),
];

/**
 * What the taxonomy does not know or puts under "instrumental", most specific first. A line further down
 * counts only for names without any of the words above it: a "Gtr Room" is a guitar.
 */
export const ROLE_ALIASES: readonly Alias<string>[] = [
	alias("Guide Vocals", "führungsstimme, fuehrungsstimme"),
	alias("FX", "fx, sfx, boomfx, explosion, riser, risers, sweep, sweeps, whoosh, impact, impacts, effekte"),
	alias(
		"Backing Vocals",
		`harmony, harmonies, chor, chöre, chorstimmen, choirs, bvs, bg, bgs, bgvox, bgvoc, b vox, b voc, vocal
		chops, zweitstimme, zweite stimme, backgrounds`,
	),
	alias(
		"Drums",
		`beat, beats, bd, sd, sn, hh, oh, ohl, ohr, rim, rimshot, sidestick, snr, kik, drms, becken, standtom,
		hängetom, pauke, pauken, timpani, cajón`,
	),
	alias("Bass", "kontrabass, ebass, moog bass, bassgitarre"),
	alias(
		"Guitars",
		"guitar, guitars, gtr, gtrs, git, gits, gitarre, gitarren, eg, ag, egtr, agtr, egit, agit, banjo, ukulele",
	),
	alias(
		"Keys",
		`keys, key, keyboard, keyboards, piano, pno, klavier, klav, flügel, tasten, pad, pads, string,
		strings, streicher, rhodes, wurli, wurlitzer, organ, orgel, hammond, clav, clavinet, mellotron`,
	),
	alias(
		"Backing Track",
		"backing track, backing, playback, playbacks, zuspieler, zuspielung, zuspiel, einspieler, pb, halbplayback, tv track",
	),
	alias(
		"MidHighs",
		`instrumental, inst, synth, synths, syn, synthesizer, moog, juno, prophet, arp, arps, sequencer, seq,
		mids, mid highs, midhighs, music, brass, horns, bläser, blaeser, holz, blech, trompete, posaune,
		saxophon, sax, geige, violine, akkordeon, flöte, glocken, bells, glockenspiel, marimba, vibraphone,
		percs`,
	),
	alias(
		"Main Vocals",
		"lead, main, vox, vocal, vocals, voc, vocs, voice, ldvox, ldvoc, gesang, stimme, rap, acapella, acappella",
	),
	alias("Drums", "room, rooms, raum, floor, trigger"),
	alias("Master", "mix, master, stereo out, summe"),
	alias("Video", "video"),
	alias("Misc", "misc, other, diverses"),
];

export const SECTION_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`intro, verse, strophe, prechorus, chorus, refrain, hook, bridge, outro, stop, break, breakdown, drop,
		build, interlude, ending`,
	),
);

/** What producers add to a role. Titles use these words too, so they never name a role alone. */
const DETAILS = wordList(
	`in, out, inside, outside, top, bottom, btm, bot, left, right, links, rechts, l, r, c, m, s, a, b, lr, ms,
	st, mono, stereo, close, far, near, di, amp, mic, hi, high, mid, low, lo, main, extra, add, double,
	doubles, dbl, dub, doppel, gedoppelt, trpl, wet, dry, verb, reverb, delay, dly, comp, raw, clean, dist,
	distorted, crunch, acoustic, akustik, akkustik, electric, elektro, e, ac, el, solo, rhythm, rhythmus, rhy,
	lick, riff, line, spur, loop, loops, stack, all, alle, male, female, backup, backing, take, tk, version,
	ver, v, final, alt, new, neu, edit, bus, bss, grp, group, sum, print, bounce, bip, cm, dup, soft, hard,
	big, dark, warm, dirty, wide, track, audio, stem, stems, take, region, insert, full, mix, og, ogs, th, nd,
	rd, fps, tuned, part`,
);

/** Folders that only sort files, and what folders of songs are called besides their song. */
export const CONTAINER_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`stems, stem, multitracks, multitrack, multitracking, multis, multi, tracks, track, spuren,
		einzelspuren, wav, wavs, wave, aif, aiff, mp, mp3, flac, audio, files, dateien, bounces, bounce,
		bounced, export, exports, exported, exportiert, renders, rendered, mixdown, mixdowns, consolidate,
		consolidated, processed, samples, imported, recorded, media, project, projekt, final, finals, master,
		masters, songs, playbacks, sessions, stereo, mono, wet, dry, v`,
	),
);

/** Before a number they only count: "CH01_Kick" for stems, "Song 01 - Home" for folders. */
export const CHANNEL_WORDS: ReadonlySet<string> = new Set(
	wordList("ch, chan, channel, kanal, track, trk, spur"),
);
export const COUNTED_WORDS: ReadonlySet<string> = new Set(wordList("song, titel, track, nr"));

/** Folders named after what lies in them; the song's name stands further up. */
export const FOLDER_ROLE_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`click, clicks, klick, cue, cues, guide, guides, ltc, timecode, smpte, tech, technik, drums, drum,
		schlagzeug, percussion, perc, bass, bgv, bgvs, bv, bvs, backing, background, backings, vocal, vocals,
		vox, voc, lead, main, gesang, chor, choir, instrumental, instrumentals, instruments, instrumente,
		synth, synths, keys, keyboards, guitar, guitars, gtr, gtrs, git, gitarren, strings, streicher, brass,
		horns, bläser, fx, sfx, playback`,
	).map(normalizeText),
);

const roleNames = [
	...ROLE_TAXONOMY.flatMap(({ anywhere, first }) => [...anywhere, ...first]),
	...[...TECHNICAL_ROLE_ALIASES, ...ROLE_ALIASES].flatMap(({ words }) => words),
];
const ROLE_WORDS = new Set(roleNames.filter((name) => !name.includes(" ")));
const SIDE_WORDS = new Set([
	...roleNames.filter((name) => name.includes(" ")).flatMap((name) => name.split(" ")),
	...DETAILS,
	...SECTION_WORDS,
]);

/** "role" names one, "side" may stand beside it, "title" is any other word. */
export type WordKind = "role" | "side" | "title";

export function wordKind(key: string): WordKind {
	const parts = splitCompound(key);
	if (parts.some((part) => ROLE_WORDS.has(part))) return "role";
	// Long numbers are years and titles ("1979"), unless they count files ("0001").
	return SIDE_WORDS.has(key) || /^(?:\d{1,3}|0\d+)$/.test(key) ? "side" : "title";
}

/** "leadvox" as "lead" and "vox"; any other word as it is. */
export const splitCompound = remembered((key: string): readonly string[] => {
	const isKnown = (part: string) => part.length > 2 && (ROLE_WORDS.has(part) || SIDE_WORDS.has(part));
	if (ROLE_WORDS.has(key) || SIDE_WORDS.has(key)) return [key];
	for (let at = 3; at <= key.length - 3; at += 1) {
		const parts = [key.slice(0, at), key.slice(at)];
		if (parts.every(isKnown) && parts.some((part) => ROLE_WORDS.has(part))) return parts;
	}
	return [key];
});

function alias<Role>(role: Role, words: string): Alias<Role> {
	return { role, words: wordList(words).map(normalizeText) };
}
