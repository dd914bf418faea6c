import { normalizeText } from "../../core/text.ts";
import { remembered } from "../remembered.ts";
import { type CanonicalRole, ROLE_TAXONOMY, wordList } from "./stemTaxonomy.ts";

/** One line of a table: the names of a role, compared as whole words. */
export interface Alias {
	/** The stem slot under which the page shows and routes the stem. */
	role: string;
	/** What it is for the band, where it plays no music. */
	technicalRole: string | null;
	words: readonly string[];
}

/** What leads the band instead of playing. Here and below, the first line that fits a name decides. */
export const TECHNICAL_ROLE_ALIASES: readonly Alias[] = [
	alias("Click", "click", "click")`taktgeber, claqueta, claquetas, metrónomo, clic, clics, klik, clique,
		metronoom, klopfgeist, klikki, клик`,
	alias("LTC", null, "ltc")`ltc, smpte, mtc`,
	alias("LTC", "ltc", "timecode")`tc, 30 fps, 25 fps, 24 fps`,
	alias("Guide Vocals", null, "loop_guide")`loop guide`,
	alias("Guide Vocals", null, "guide")`guide, guides, pilotspur, pilotgesang, pilotstimme, guía, guías,
		guida, gde, voix témoin`,
	alias("Guide Vocals", "cue", "cue")`talk back, annonce, annonces, regieansagen, sprachansagen, inräkning,
		nedräkning, indtælling, nedtelling, aftel, md, count, counts, count ins, counting, einzählen,
		einzählung, vorzählen, anzähler, announcer, announcement, announcements, voicetext, texttospeech,
		ttsmp, conteo, conteos, décompte, contagem, conteggio, aftellen, souffleur, souffleuse, inspizient,
		einrufe, prompter, apuntador, suggeritore`,
	alias("MidHighs", null, "soundcheck")`soundcheck, linecheck`,
];

/** Music, from the words that leave no doubt to those that mean something only alone: a "Lead Synth" is a synth. */
export const ROLE_ALIASES: readonly Alias[] = [
	alias("Guide Vocals")`führungsstimme`,
	alias("Master")`voice memo, sprachmemo`,
	alias("Keys")`upright piano`,
	alias("Drums", "drums")`drum set, hand claps, trommel, perkussion, becken, standtom, hängetom, pauke,
		pauken, timpani, tamburin, schellenkranz, rassel, triangle, triangel, chimes, gong, cabasa, maracas,
		besen, rototoms, racktom, cyms, kck, top loop, klatschen, klatscher, schnipser, rim, rimshot,
		sidestick, cross stick, snr, kik, drm, batería, percusión, batterie, batteria, slagwerk, percussie,
		percussão, percussioni, schlagwerk, schlaginstrumente, kastagnetten, castanets, tam tam, timps,
		caisse, cassa, grancassa, cymbales, tambour, bombo, caja, platillos, castañuelas, tambor, rullante,
		piatti, tamburo, trummor, trommer, perkusja, bicí, rummut, барабаны, ударные, kit, slagverk, virvel,
		pukor, percus, grosse caisse`,
	alias("Bass", "bass")`kontrabass, kontrabässe, e bass, bajo, basse, baixo, basso, bas, contrebasse,
		contrabajo, contrabbasso, contrabbassi, elbas, бас`,
	alias("Guitars")`guitar, gtr, git, gitarre, gitarren, eg, ag, egtr, agtr, egit, agit, western gitarre,
		konzert gitarre, pedal steel, banjo, ukulele, uke, guitarra, guitare, chitarra, chitarre, gitaar,
		gitaren, violão, gitarr, gitar, elgitarr, gitara, kytara, kitara, гитара`,
	alias("Keys")`key, keyboard, piano, pno, klavier, klav, epiano, cembalo, flügel, tasten, pad, string,
		streicher, rhodes, wurli, wurlitzer, organ, orgel, hammond, clav, clavinet, mellotron, flächen,
		teclado, cuerdas, clavier, cordes, órgano, tastiera, tastiere, toetsen, archi, strijkers, cordas,
		klawisze, klávesy, koskettimet, klaver, klaviatur, orgue, stråk, stråkar, клавиши`,
	alias("Backing Vocals", "background_vocals")`backing vocal, back vocal, back vox, back voc, backup vocal,
		backup vox, backup voc, bg vocal, bg vox, bg voc, b vox, b voc, bvs, bvl, bvr, bg, backgrounds,
		vocals backing, vox backing, voc backing, vox back, voc back, shouts, hintergrundstimmen, terzstimme,
		harmony, harmonies, group vocals, chor, chöre, satzgesang, 2 stimme, 3 stimme, stimmen,
		harmoniestimme, zweitstimme, zweite stimme, dritte stimme, oberstimme, unterstimme, coro, choeur,
		chœur, cori, koor, achtergrondzang, vocais, kinderchor, frauenchor, damenchor, männerchor, herrenchor,
		opernchor, gospelchor, choristen, choristes, coristas, coristi, kör, körer`,
	alias("Main Vocals", "lead_vocal")`vox, vocal, voc, voice, ld vox, ld voc, gesang, stimme, sänger,
		sängerin, rap, acapella, acappella, voz, voix, voce, zang, sång, vokal, wokal, zpěv, laulu, вокал`,
	alias("FX")`fx, sfx, boomfx, explosion, riser, sweep, whoosh, impact, effekt, effekte, effects, effets,
		efectos, effekter, geräusche, noise, drone, atmo, crowd, audience, publikum`,
	alias("Drums")`beat, bd, sd, sn, hh, oh, ohl, ohr`,
	alias("Backing Track")`backing track, backing, playback, playbacks, halbplayback, hpb, zuspieler,
		zuspielung, zuspiel, einspieler, pb, tv track, tv mix, band mix, minus one, karaoke, secuencia,
		secuencias, pista, pistas, backtrack, bakgrund, pbo, bt, bande son, instru, podkład`,
	alias("MidHighs", "instrumental")`syn, synthesizer, moog, juno, prophet, sequencer, seq, mids, mid highs,
		music, musik, musique, bläser, holz, blech, trompete, trompeten, posaune, posaunen, saxophon, saxofon,
		celli, geige, geigen, violine, violinen, bratsche, orchestra, orchester, akkordeon, flöte, querflöte,
		klarinette, harmonica, mundharmonika, glocken, bells, glockenspiel, xylophone, marimba, vibraphone,
		zither, hackbrett, quetschn,
		metales, cuivres, metais, fiati, blazers, blås, synthies, sintes, synthé, synt, nappe, trompetas,
		vientos, violons, tuben, flügelhorn`,
	// An "Alto Sax" is none.
	alias("Backing Vocals")`sopran, soprane, soprano, alto, tenor, tenöre`,
	alias("Master")`main mix, all parts`,
	alias("Main Vocals")`lead, main, spoken, solist, solistin, solisten, solistinnen, soloist, soliste,
		solista, solisti, sprecher, sprecherin, erzähler, erzählerin, narrator, narrateur, narrador,
		narratore`,
	alias("Drums")`room, raum, floor, trigger`,
	alias("MidHighs")`loop, loopar, boucle`,
	// What stem splitters leave of a mix
	alias("Misc")`master other, mix other, mixdown other`,
	alias("Master", "master")`mix, mezcla, mixage, slutmix, eindmix, main out, gesamt, pre master, stereo out,
		gesamtaufnahme, mstr, summe, original, reference, referenz, ref, rough, demo, endmix, rohmix, abmischung,
		vollplayback, 2 track, two track, 2 tr`,
	alias("Video")`video`,
	alias("Misc")`misc, other, diverses`,
	// "Horn Sections" and "Strings CC 1" are music.
	alias("MidHighs", null, "sections_cc")`sections, cc`,
];

/** What a mix holds, or does not: "Home mit Gesang", "Home sans voix", "Home wo Vox" for "w/o". */
export const WITH_WORDS = wordList(
	"mit, with, w, inkl, incl, inklusive, including, con, com, met, avec, med",
);
export const WITHOUT_WORDS = wordList(
	"ohne, without, wo, no, minus, sem, sin, senza, zonder, sans, utan, uden, uten",
);

/** Whether a word belongs to the one behind it: "mit Gesang", "sans voix". */
export function joinsNext(word: string): boolean {
	return WITH_WORDS.includes(word) || WITHOUT_WORDS.includes(word);
}

/** The channels of a stereo file: "Home.L", "Click left, music right". */
export const CHANNEL_SIDES = wordList("l, r, left, right, links, rechts");

const ARTICLES = wordSet(
	"the, my, your, our, der, die, das, ein, eine, mein, meine, dein, deine, el, la, las, le, les, il, lo",
);

/** Titles begin with such a word, but none is one. */
export function isArticle({ key }: { key: string }): boolean {
	return ARTICLES.has(key);
}

export const SECTION_WORDS = wordSet(
	`intro, verse, strophe, prechorus, chorus, refrain, hook, bridge, outro, stop, break, breakdown, drop,
	build, interlude, ending`,
);

/** What producers add to a role. Titles use these words too, so they never name a role alone. */
const DETAILS = wordList(
	`inside, outside, bottom, btm, bot, c, m, s, a, lr, ms, st, close, far, near, di, amp, mic, high, low, lo,
	extra, add, doubles, dbl, dub, doppel, gedoppelt, trpl, verb, reverb, delay, dly, comp, raw, clean, dist,
	distorted, crunch, acoustic, akustik, akkustik, electric, elektro, acustica, acustico, electrica,
	electrico, acoustique, electrique, akoestisch, akoestische, elektrisch, elektrische, ac, el, solo,
	section, rhythm, rhythmus, rhy, lick, riff, line, stack, all, alle, male, female, take, tk, version, ver,
	alt, new, neu, edit, bus, bss, grp, sum, bip, cm, dup, soft, hard, big, dark, warm, dirty, wide, region,
	insert, og, ogs, th, nd, rd, tel, tuned, part, only, nur, just, custom, mastered, remastered, unmastered,
	drummer, schlagzeuger, trommler, batteur, batterista, baterista, gitarrist, bassist, keyboarder, iem, ear,
	ears, monitor, old`,
);

/** What the file of a finished song is called besides its title. */
export const WHOLE_SONG_WORDS = wordSet(
	`full, komplett, complete, stereo, song, track, final, new, neu, old, bounce, print, mastered, remastered,
	album, radio, edit, version`,
);

/** No stem is called so. But an "Acoustic" is a guitar, too. */
export const VERSION_WORDS = wordSet(
	"live, remix, unplugged, reprise, cover, extended, radio, tiefer, hoher",
);

/** Folders that only sort files, and what folders of songs are called besides their song. */
export const CONTAINER_WORDS = wordSet(
	`stems, stem, multitracks, multitrack, multitracking, multis, multi, tracks, track, spuren, einzelspuren,
	wav, wavs, wave, aif, aiff, mp, mp3, flac, audio, files, dateien, bounces, bounce, bounced, prints, print,
	export, exports, exported, exportiert, renders, rendered, mixdown, mixdowns, consolidate, consolidated,
	processed, samples, imported, recorded, media, project, projekt, final, finals, master, masters, songs,
	playbacks, sessions, stereo, mono, wet, dry, v`,
);

/** Before a number they only count: "CH01_Kick" for stems, "Song 01 - Home" for folders. */
export const CHANNEL_WORDS = wordSet("ch, chan, channel, kanal, track, trk, spur, rec, scan, nr");
export const COUNTED_WORDS = wordSet("song, titel, track, piste, pista, faixa, nr");

/** Folders named after what lies in them; the song's name stands further up. */
export const FOLDER_ROLE_WORDS = wordSet(
	`click, clicks, clk, klick, klicks, metronom, metronome, cue, cues, guide, guides, ansagen, ltc, timecode,
	smpte, tech, technik, drums, drum, schlagzeug, schlagwerk, percussion, perc, bass, bgv, bgvs, bv, bvs,
	backing, background, backings, vocal, vocals, vox, voc, lead, main, gesang, chor, choir, instrumental,
	instrumentals, instruments, instrumente, inst, music, musik, rhythm, loops, other, others, extras, misc,
	synth, synths, keys, keyboards, guitar, guitars, gtr, gtrs, git, gitarren, strings, streicher, brass, horns,
	bläser, fx, sfx, playback, band, orchester, orchestra, old, unused, donotuse`,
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
	...CONTAINER_WORDS,
	...CHANNEL_WORDS,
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
function alias(role: string, canonical: CanonicalRole | null = null, technicalRole: string | null = null) {
	const known = ROLE_TAXONOMY.find((tier) => tier.role === canonical)?.anywhere ?? [];
	// "Cliques", "Originals" and "BTS" are titles.
	const hasPlurals = !technicalRole && role !== "Master" && role !== "Backing Track";
	return ([words = ""]: TemplateStringsArray): Alias => ({
		role,
		technicalRole,
		words: [...wordList(words), ...known].flatMap((name) => spellings(name, hasPlurals)),
	});
}

function wordSet(words: string): ReadonlySet<string> {
	return new Set(wordList(words).map(normalizeText));
}

/** "Back Vox" is also written "BackVox", "Einzähler" "Einzaehler", and "Pad" "Pads". */
function spellings(words: string, hasPlural: boolean): string[] {
	const typed = words.replace(/[äöü]/g, (umlaut) => `${normalizeText(umlaut)}e`);
	const names = [words, typed].map(normalizeText);
	// "Voices" is a title.
	const all = names.flatMap((name) => (hasPlural && name !== "voice" ? [name, `${name}s`] : name));
	return [...new Set([...all, ...all.map((name) => name.replaceAll(" ", ""))])];
}
