import { normalizeText } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import { type CanonicalRole, ROLE_TAXONOMY, wordList } from "./stemTaxonomy.ts";

export type TechnicalRole =
	"click" | "cue" | "ltc" | "timecode" | "guide" | "loop_guide" | "sections_cc" | "soundcheck";

/** One line of a table: the names of a role, compared as whole words. */
interface Alias<Role> {
	role: Role;
	words: readonly string[];
}

/** What leads the band instead of playing. Here and below, the first line that fits a name decides. */
export const TECHNICAL_ROLE_ALIASES: readonly Alias<TechnicalRole>[] = [
	alias(
		"click",
		`taktgeber, einzählklick, einzählclick, claqueta, metrónomo, clic, clics, klik, clique, claquetas, metronoom,
		klopfgeist`,
		"click",
	),
	alias("ltc", "ltc, smpte, mtc"),
	alias("timecode", "tc, 30 fps, 25 fps, 24 fps", "ltc"),
	alias("loop_guide", "loop guide"),
	alias("guide", "guide, guides, pilotspur, pilotgesang, pilotstimme, guía, guías, guida"),
	alias(
		"cue",
		`talk back, annonce, annonces, regieansagen, sprachansagen, inräkning, nedräkning, indtælling, nedtelling,
		aftel, conteos, md, count, counts, counting, count ins, einzählen, einzählung, vorzählen, anzähler, announcer,
		announcement, announcements, voicetext, texttospeech, ttsmp, conteo, décompte, contagem, conteggio,
		aftellen, souffleur, souffleuse, inspizient, einrufe, prompter, apuntador, suggeritore`,
		"cue",
	),
	alias("soundcheck", "soundcheck, linecheck"),
	alias("sections_cc", "sections, cc"),
];

/** Music, from the words that leave no doubt to those that mean something only alone: a "Lead Synth" is a synth. */
export const ROLE_ALIASES: readonly Alias<string>[] = [
	alias("Guide Vocals", "führungsstimme"),
	alias("Keys", "upright piano"),
	alias(
		"Drums",
		`drum kit, drum set, hi hats, hand clap, hand claps, trommel, perkussion, percussions, becken,
		standtom, hängetom, pauke, pauken, timpani, cajón, tamburin, schellenkranz, rassel, triangle,
		triangel, chimes, gong, cabasa, maracas, besen, rototoms, racktom, cyms, kck, drum loop, top loop,
		klatschen, klatscher, schnipser, rim, rimshot, sidestick, cross stick, snr, kik, drms, drm, batería,
		percusión, batterie, batteria, slagwerk, percussie, percussão, percussioni, schlagwerk,
		schlaginstrumente, kastagnetten, castanets, tam tam, gongs, timps, caisse, cassa, grancassa,
		cymbales, tambour, bombo, caja, platillos, castañuelas, tambor, rullante, piatti, tamburo, trummor, trommer,
		perkusja, bicí, rummut, барабаны, ударные, kit, slagverk, virvel, pukor, percus, grosse caisse`,
		"drums",
	),
	alias(
		"Bass",
		`kontrabass, kontrabässe, e bass, bassgitarre, bajo, basse, baixo, basso, bas, basgitaar, double basses,
		contrebasse, contrebasses, contrabajo, contrabajos, contrabbasso, contrabbassi, elbas, бас`,
		"bass",
	),
	alias(
		"Guitars",
		`guitar, guitars, gtr, gtrs, git, gits, gitarre, gitarren, eg, ag, egtr, agtr, egit, agit,
		western gitarre, konzert gitarre, pedal steel, banjo, ukulele, uke, guitarra, guitarras, guitare,
		guitares, chitarra, chitarre, gitaar, gitaren, violão, gitarr, gitar, elgitarr, gitara, kytara, kitara,
		гитара`,
	),
	alias(
		"Keys",
		`keys, key, keyboard, keyboards, piano, pno, klavier, klav, epiano, cembalo, flügel, tasten, pad, pads,
		string, strings, streicher, rhodes, wurli, wurlitzer, organ, orgel, hammond, clav, clavinet,
		mellotron, flächen, teclado, teclados, cuerdas, clavier, claviers, cordes, órgano, tastiera, tastiere,
		toetsen, archi, strijkers, cordas, klawisze, klávesy, koskettimet, klaver, klaviatur, orgue, stråk, stråkar,
		клавиши`,
	),
	alias(
		"Backing Vocals",
		`backing vocal, backing vocs, back vocal, back vocals, back vox, back voc, back vocs, backup vocal,
		backup vocals, backup vox, backup voc, bg vocal, bg vocals, bg vox, bg voc, b vox, b voc, bvs, bvl, bvr, bg,
		bgs, backgrounds, vocals backing, vox backing, voc backing, vox back, voc back, shouts, gangshouts,
		hintergrundstimmen, terzstimme, harmony, harmonies, vocal chops, group vocals, choirs, chor, chöre,
		chorstimmen, satzgesang, 2 stimme, 3 stimme, stimmen, harmoniestimme, zweitstimme, zweite stimme,
		dritte stimme, oberstimme, unterstimme, coro, coros, choeur, chœur, choeurs,
		chœurs, cori, koor, achtergrondzang, vocais, kinderchor, frauenchor, damenchor, männerchor, herrenchor,
		opernchor, gospelchor, choristen, choristes, coristas, coristi, kör, körer, kor,
		backvocals, backvox`,
		"background_vocals",
	),
	alias(
		"Main Vocals",
		`vox, vocal, vocals, voc, vocs, voice, ld vox, ld voc, gesang, stimme, sänger, sängerin, rap, acapella,
		acappella, voz, voix, voce, zang, sång, vokal, wokal, zpěv, laulu, вокал`,
		"lead_vocal",
	),
	alias(
		"FX",
		`fx, sfx, boomfx, explosion, riser, risers, sweep, sweeps, whoosh, impact, impacts, effekt, effekte, effects,
		effets, efectos, effekter, geräusche, noise, drone, atmo, crowd, audience, publikum`,
	),
	alias("Drums", "beat, beats, bd, sd, sn, hh, oh, ohl, ohr"),
	alias(
		"Backing Track",
		`backing track, backing, playback, playbacks, halbplayback, hpb, zuspieler, zuspielung, zuspiel, einspieler,
		pb, tv track, tv mix, band mix, minus one, karaoke, secuencia, secuencias, pista, pistas, backtrack,
		bakgrund, pbo, bt, bande son, instru`,
	),
	alias(
		"MidHighs",
		`synths, syn, synthesizer, moog, juno, prophet, sequencer, seq, mids, mid highs, music, musik, musique,
		instrumentals, bläser, holz, blech, trumpets, trompete, trompeten, trombones, posaune, posaunen, saxophon,
		saxofon, violins, violas, celli, geige, geigen, violine, violinen, bratsche, orchestra, orchester,
		akkordeon, flöte, querflöte, klarinette, harmonica, mundharmonika, glocken, bells, glockenspiel, xylophone,
		marimba, vibraphone, percs, metales, cuivres, metais, fiati, blazers, blås, synthies, sintes, synthé,
		synthés, synt, nappe, trompetas, vientos, violons, tuba, tuben, tenorhorn, flügelhorn`,
		"instrumental",
	),
	// An "Alto Sax" is none.
	alias("Backing Vocals", "sopran, soprane, soprano, sopranos, alto, altos, tenor, tenöre"),
	alias("Master", "main mix"),
	alias(
		"Main Vocals",
		`lead, main, spoken, solist, solistin, solisten, solistinnen, soloist, soloists, soliste, solistes, solista,
		solistas, solisti, sprecher, sprecherin, erzähler, erzählerin, narrator, narrateur, narrador, narratore`,
	),
	alias("Drums", "room, rooms, raum, floor, trigger"),
	alias("MidHighs", "loop, loops, loopar, boucle, boucles"),
	// What stem splitters leave of a mix
	alias("Misc", "master other, mix other, mixdown other"),
	alias(
		"Master",
		`mix, mezcla, mixage, slutmix, eindmix, main out, gesamt, gesamt mix, pre master, stereo out, summe,
		original, original track, reference, referenz, ref, rough, demo, endmix, rohmix, abmischung, vollplayback,
		2 track, two track, 2 tr`,
		"master",
	),
	alias("Video", "video"),
	alias("Misc", "misc, other, diverses"),
];

/** What a mix holds, or does not: "Home mit Gesang", "Home sans voix". */
export const WITH_WORDS = wordList(
	"mit, with, w, inkl, incl, inklusive, including, con, com, met, avec, med",
);
export const WITHOUT_WORDS = wordList(
	"ohne, without, no, minus, sem, sin, senza, zonder, sans, utan, uden, uten",
);

/** Whether a word belongs to the one behind it: "mit Gesang", "sans voix". */
export function joinsNext(word: string): boolean {
	return WITH_WORDS.includes(word) || WITHOUT_WORDS.includes(word);
}

/** The channels of a stereo file: "Home.L", "Click left, music right". */
export const CHANNEL_SIDES = wordList("l, r, left, right, links, rechts");

const ARTICLES = new Set(
	wordList(
		"the, my, your, our, der, die, das, ein, eine, mein, meine, dein, deine, el, la, las, le, les, il, lo",
	),
);

/** Titles begin with such a word, but none is one. */
export function isArticle({ key }: { key: string }): boolean {
	return ARTICLES.has(key);
}

export const SECTION_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`intro, verse, strophe, prechorus, chorus, refrain, hook, bridge, outro, stop, break, breakdown, drop,
		build, interlude, ending`,
	),
);

/** What producers add to a role. Titles use these words too, so they never name a role alone. */
const DETAILS = wordList(
	`in, out, inside, outside, top, bottom, btm, bot, c, m, s, a, b, lr, ms, st, mono, stereo, close, far, near,
	di, amp, mic, hi, high, mid, low, lo, main, extra, add, double, doubles, dbl, dub, doppel, gedoppelt, trpl,
	wet, dry, verb, reverb, delay, dly, comp, raw, clean, dist, distorted, crunch, acoustic, akustik, akkustik,
	electric, elektro, acustica, acustico, electrica, electrico, acoustique, electrique, akoestisch,
	akoestische, elektrisch, elektrische, e, ac, el, solo, section, rhythm, rhythmus, rhy, lick, riff, line,
	spur, loop, loops, stack, all, alle, male, female, backup, backing, take, tk, version, ver, v, final, alt,
	new, neu, edit, bus, bss, grp, group, sum, print, bounce, bip, cm, dup, soft, hard, big, dark, warm, dirty,
	wide, track, audio, stem, stems, take, region, insert, full, mix, og, ogs, th, nd, rd, tel, fps, tuned,
	part, custom, mastered, remastered, unmastered, drummer, schlagzeuger, trommler, batteur, batterista,
	baterista, gitarrist, bassist, keyboarder, iem, ear, ears, monitor`,
);

/** What the file of a finished song is called besides its title. */
export const WHOLE_SONG_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`full, komplett, complete, stereo, song, track, final, new, neu, old, bounce, print, mastered, remastered,
		album, radio, edit, version`,
	),
);

/** No stem is called so. But an "Acoustic" is a guitar, too. */
export const VERSION_WORDS: ReadonlySet<string> = new Set(
	wordList("live, remix, unplugged, reprise, cover, extended, radio, tiefer, hoher"),
);

/** Folders that only sort files, and what folders of songs are called besides their song. */
export const CONTAINER_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`stems, stem, multitracks, multitrack, multitracking, multis, multi, tracks, track, spuren, einzelspuren,
		wav, wavs, wave, aif, aiff, mp, mp3, flac, audio, files, dateien, bounces, bounce, bounced, prints, print,
		export, exports, exported, exportiert, renders, rendered, mixdown, mixdowns, consolidate, consolidated,
		processed, samples, imported, recorded, media, project, projekt, final, finals, master, masters, songs,
		playbacks, sessions, stereo, mono, wet, dry, v`,
	),
);

/** Before a number they only count: "CH01_Kick" for stems, "Song 01 - Home" for folders. */
export const CHANNEL_WORDS: ReadonlySet<string> = new Set(
	wordList("ch, chan, channel, kanal, track, trk, spur, rec, scan"),
);
export const COUNTED_WORDS: ReadonlySet<string> = new Set(
	wordList("song, titel, track, piste, pista, faixa, nr"),
);

/** Folders named after what lies in them; the song's name stands further up. */
export const FOLDER_ROLE_WORDS: ReadonlySet<string> = new Set(
	wordList(
		`click, clicks, clk, klick, klicks, metronom, metronome, cue, cues, guide, guides, ansagen, ltc, timecode,
		smpte, tech, technik, drums, drum, schlagzeug, schlagwerk, percussion, perc, bass, bgv, bgvs, bv, bvs,
		backing, background, backings, vocal, vocals, vox, voc, lead, main, gesang, chor, choir, instrumental,
		instrumentals, instruments, instrumente, synth, synths, keys, keyboards, guitar, guitars, gtr, gtrs, git,
		gitarren, strings, streicher, brass, horns, bläser, fx, sfx, playback, band, orchester, orchestra`,
	).map(normalizeText),
);

const ROLE_NAMES = new Set([
	...ROLE_TAXONOMY.flatMap(({ anywhere, first }) => [...anywhere, ...first]),
	...[...TECHNICAL_ROLE_ALIASES, ...ROLE_ALIASES].flatMap(({ words }) => words),
]);
const ROLE_WORDS = new Set([...ROLE_NAMES].filter((name) => !name.includes(" ")));
const SIDE_WORDS = new Set([
	...[...ROLE_NAMES].filter((name) => name.includes(" ")).flatMap((name) => name.split(" ")),
	...DETAILS,
	...CHANNEL_SIDES,
	...SECTION_WORDS,
]);

/** Whether it is one of a role's names, which may have several words: "2 track", "talk back". */
export function isRoleName(name: string): boolean {
	return ROLE_NAMES.has(name);
}

/** "role" names one, "side" may stand beside it, "title" is any other word. */
export type WordKind = "role" | "side" | "title";

export function wordKind(key: string): WordKind {
	const parts = splitCompound(key);
	if (parts.some((part) => ROLE_WORDS.has(part))) return "role";
	// Long numbers are years and titles ("1979"), unless they count files ("0001").
	return SIDE_WORDS.has(key) || /^(?:\d{1,3}|0\d+)$/.test(key) ? "side" : "title";
}

/** "vorklick" and "homeclick": no audience should hear them. */
const JOINED_CLICK = /^(.{2,})(clicks?|klicks?|ltc|smpte|timecode)$/;

/** "leadvox" as "lead" and "vox"; any other word as it is. */
export const splitCompound = remembered((key: string): readonly string[] => {
	const isKnown = (part: string) => part.length > 2 && (ROLE_WORDS.has(part) || SIDE_WORDS.has(part));
	if (ROLE_WORDS.has(key) || SIDE_WORDS.has(key)) return [key];
	const [, start, click] = JOINED_CLICK.exec(key) ?? [];
	if (start && click) return [start, click];
	for (let at = 3; at <= key.length - 3; at += 1) {
		const parts = [key.slice(0, at), key.slice(at)];
		if (parts.every(isKnown) && parts.some((part) => ROLE_WORDS.has(part))) return parts;
	}
	return [key];
});

/** One line: its own words, and those that the build knows for the same role. */
function alias<Role>(role: Role, words: string, canonical?: CanonicalRole): Alias<Role> {
	const known = ROLE_TAXONOMY.find((tier) => tier.role === canonical);
	return { role, words: [...wordList(words), ...(known?.anywhere ?? [])].flatMap(spellings) };
}

/** "Back Vox" is also written "BackVox", and "Einzähler" "Einzaehler". */
function spellings(words: string): string[] {
	const typed = words.replace(/[äöü]/g, (umlaut) => `${normalizeText(umlaut)}e`);
	const names = [words, typed].map(normalizeText);
	return [...new Set([...names, ...names.map((name) => name.replaceAll(" ", ""))])];
}
