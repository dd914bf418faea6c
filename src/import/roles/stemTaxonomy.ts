export type CanonicalRole = (typeof ROLE_TAXONOMY)[number]["role"];

/** Where a name holds words of several roles, the earlier tier wins: a "Bass Drum" is a drum. */
export const ROLE_TAXONOMY = [
	tier("click")`click, clicks, clicktrack, clk, klick, klicks, klicktrack, metronome, metronom, metro,
		subclick`,
	tier("ltc")`ltc, timecode, time code, zeitcode, smpte, mtc`,
	tier("cue")`cue, cues, guide, guides, talkback, count in, count off, countin, countoff, ansage, ansagen,
		einzähler, einzaehler, vorzähler, vorzaehler`,
	tier("drums")`drums, drum, kick, snare, snares, hihat, hi hat, hat, hats, tom, toms, overhead, overheads,
		ride, crash, cymbal, cymbals, china, splash, beatbox, perc, percussion, shaker, shakers, tambourine,
		tamb, conga, congas, bongo, bongos, cajon, djembe, timbale, timbales, cowbell, clap, claps, clave,
		claves, snap, snaps, stomp, stomps, guiro, woodblock, schlagzeug, trommeln`,
	tier("bass")`bass, 808, sub, subbass, synthbass, upright, contrabass, double bass`,
	tier("background_vocals")`bgv, bgvs, bv, background, backings, backing vocals, backing vox, backing voc,
		adlib, adlibs, adlips, ad lib, ad libs, oohs, ohs, aahs, ahhs, choir, gang, chant, kids, vox chop,
		vox chops, vocal chop, vox loop, harm, harmonic, hintergrundgesang, begleitung`,
	tier("lead_vocal", "lead, main, vox, vocal, vocals, spoken")`lead vocal, lead vox, lead voc, main vocal,
		main vox, main voc, spoken word, lv, leadgesang, hauptgesang, hauptstimme`,
	tier("instrumental", "backing")`instrumental, inst, playback, backing track, beat, synth, keys, piano,
		rhodes, wurli, wurlitzer, clav, clavinet, organ, mellotron, pad, pads, arp, arps, guitar, gtr, eg,
		ag, banjo, mandolin, ukulele, dobro, lap steel, sitar, strings, string, violin, viola, cello, harp,
		fiddle, brass, horn, horns, trumpet, trombone, tuba, sax, saxophone, flute, clarinet, oboe,
		accordion, vocoder, fx, sfx, riser, risers, sweep, sweeps, whoosh, impact, impacts, stab, stabs,
		atmos, ambient, texture`,
	tier("master")`master, fullmix, full mix, stereo mix, mixdown`,
] as const;

/** Lower case, without the audio extension, with single blanks for underscores and hyphens. */
export function normalizeRoleText(value: string | null | undefined): string {
	return (value ?? "")
		.trim()
		.toLowerCase()
		.replace(/\.(?:wav|aiff?|mp3|m4a|flac|ogg|aac|wma)$/, "")
		.replace(/[_\s-]+/g, " ")
		.trim();
}

/** The routing role that a file name, a stem slot or a song name speaks of. */
export function detectStemRoleCanonical(text: string | null | undefined): CanonicalRole | null {
	const words = ` ${normalizeRoleText(text)} `;
	const tier = ROLE_TAXONOMY.find(
		({ anywhere, first }) =>
			anywhere.some((word) => words.includes(` ${word} `)) ||
			first.some((word) => words.startsWith(` ${word} `)),
	);
	if (tier) return tier.role;
	// A name with a year and no role ("Song_Title_2024") is a finished mix.
	return / (?:19|20)\d\d /.test(words) ? "master" : null;
}

/** Words that count wherever they stand in a name, and words that count only as its first. */
function tier<Role extends string>(role: Role, first = "") {
	return ([words = ""]: TemplateStringsArray) => ({
		role,
		anywhere: wordList(words),
		first: wordList(first),
	});
}

/** "kick, snare, hi hat" as a list. */
export function wordList(words: string): string[] {
	return words.split(/,\s*/).filter(Boolean);
}
