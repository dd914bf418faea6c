import type { SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { heardFiles } from "./importedSongs.ts";

/** The files of some songs, as their band, studio or shop might call them. */
export interface MadeDelivery {
	/** How its files are called, as "T - S". */
	way: string;
	/** In seconds, by path. */
	lengths: Record<string, number>;
	songs: MadeSong[];
}

interface MadeSong {
	title: string;
	/** What must be heard, each file once. */
	music: string[];
	/** Clicks and guides, which no audience must hear. */
	leads: string[];
	/** In another key or arrangement it is there too. Of both, one may be muted. */
	hasVersions: boolean;
}

const SETLISTS = listsOf(
	"Neon Hearts, Salt Water, Call Me Maybe Not, Under The Lamp, Runaway, Slow Motion, Bright Side",
	"Thunder Road Kids, Black Gasoline, 7 Days Down, Iron Lungs, Devil In The Drums, Rust",
	"Way Home, Goodness, King Of Kings, Build My Life, O Come, Lion And Lamb, Rest",
	"Overture, Opening Number, The Letter, Storm Scene, Finale Act 1, Bows",
	"Ein neuer Tag, Lied vom Meer, Tanz der Schatten, Der letzte Vorhang, Gute Nacht, Für Elise",
	"Ohne Dich, Mit Dir, Männer, Bis ans Ende, Nur ein Wort, Über den Wolken, Junge",
	"Cha Cha, Rumba, Paso Doble, Quickstep, Wiener Walzer, Jive",
	"1999, 22, Summer Of 69, 7 Years, Mambo No 5, Route 66, Area 51",
	"Piano Man, Drummer Boy, All About That Bass, String Along, Key To My Heart, Voices",
	"Beat It, Lead Me Home, Main Street, Kids, Harmony, Backing Down, Bass Down Low",
	"Home, Home Again, Coming Home, Stay, Stay With Me, Fire, Fire And Rain",
	"Old Town Road, Brand New Day, New York, The Final Countdown, Something Old",
	"Go, Us, Stay, One, Hey, Up, Fire",
	"Intro, Medley 80s, Ballad, Party Block, Interlude, Outro",
	"Luna, Rock Show, Live Forever, Lights, Roots, Right Now, Left Alone",
	"Don't Stop Me Now, I'm Still Standing, What's Up, Rock 'n' Roll Train, Hey Jude",
);
const BANDS = ["The Lanterns", "Die Brandung", "Abba", "Queen", "Helene", "Ed Sheeran"];
const FOLDERS = ["Show", "Stems", "Lieder", "Rock", "Tour 2027", "Downloads", "Gala", "Band"];

const [DRUMS = [], BASS = [], MUSIC = [], VOICES = [], LEADS = [], ODD = []] = listsOf(
	"Kick, Kick In, Snare, Snare Top, Hi Hat, HH, Toms, Floor Tom, OH, Perc, Shaker, Claps, Tambourine, Drum Loop, Schlagzeug",
	"Bass, Bass DI, Sub Bass, E-Bass, Synth Bass, 808",
	`Gitarre 1, Gitarre 2, Acoustic, Ac Gtr, E-Git, Lead Gtr, Gtr, Keys, Piano, Klavier, Organ, Rhodes, Pad, Synth Pad,
	Synth 1, Synth 2, Lead Synth, Strings, Streicher, Brass, Sax, Trompete, Arp, FX, Flute, Cello, Riser`,
	"Lead Vox, Vox, Vocals, Gesang, Main Vox, BGV, BGV 1, BGV 2, Chor, Backing Vocals, Harmony, Adlibs, Backings",
	"Click, Klick, Guide, Cues, Timecode, Click Track",
	`Loop 1, Loop 2, Loops, Whale, Atmo, Crowd, Pluck, Texture, Glitch, Hook, Donner, Bubbles, Shimmer, Reese, Live Room,
	Radio Noise, Thunder`,
);
const SIDES = listsOf("OH L, OH R", "Gtr L, Gtr R", "BV L, BV R", "Keys L, Keys R", "Room L, Room R");

/** What may lie beside the stems of a song: the song itself, finished. */
const BESIDE_STEMS = ["T (Live)", "T (Unplugged)", "T [Remix]", "T (Extended Mix)"];

/** Title, stem, band, and the numbers of song and stem. */
type NameOfStem = (t: string, s: string, band: string, song: number, stem: number) => string;

const two = (number: number) => String(number).padStart(2, "0");
const joined = (name: string) => name.replaceAll(" ", "_");
const closed = (name: string) => name.replace(/ ./g, (start) => start.slice(1).toUpperCase());
const bpm = (song: number) => 72 + ((song * 31) % 84);
const keyOf = (song: number) => "CDEFGA"[song % 6];

const WAYS: Record<string, NameOfStem> = {
	"T/S": (t, s) => `${t}/${s}`,
	"NN T/S": (t, s, _, song) => `${two(song)} ${t}/${s}`,
	"N. T/T - S": (t, s, _, song) => `${song}. ${t}/${t} - ${s}`,
	"T/NN S": (t, s, _, __, stem) => `${t}/${two(stem)} ${s}`,
	"T/S_NN": (t, s, _, __, stem) => `${t}/${s}_${two(stem)}`,
	"T/S_YEAR": (t, s) => `${t}/${s}_2027`,
	"T/S_FINAL": (t, s) => `${t}/${s}_FINAL`,
	"T/S_bip": (t, s) => `${t}/${joined(s)}_bip`,
	"T/Stems/T_S": (t, s) => `${t}/Stems/${t}_${s}`,
	"T Stems/S": (t, s) => `${t} Stems/${s}`,
	"T BPM/S": (t, s, _, song) => `${t} ${bpm(song)} BPM/${s}`,
	"T-KEY-BPM/S": (t, s, _, song) => `${t}-${keyOf(song)}-${bpm(song)}bpm/${s}`,
	"BAND - T/S": (t, s, band) => `${band} - ${t}/${s}`,
	"T S": (t, s) => `${t} ${s}`,
	"t s": (t, s) => `${t} ${s}`.toLowerCase(),
	"T - S": (t, s) => `${t} - ${s}`,
	T_S: (t, s) => `${joined(t)}_${joined(s)}`,
	"T_S in capitals": (t, s) => `${joined(t)}_${joined(s)}`.toUpperCase(),
	ClosedT_S: (t, s) => `${closed(t)}_${closed(s)}`,
	"T-S": (t, s) => `${joined(t)}-${joined(s)}`,
	"T (S)": (t, s) => `${t} (${s})`,
	"T [S]": (t, s) => `${t} [${s}]`,
	"S - T": (t, s) => `${s} - ${t}`,
	"S (T)": (t, s) => `${s} (${t})`,
	S_T: (t, s) => `${joined(s)}_${joined(t)}`,
	S_T_N: (t, s, _, __, stem) => `${joined(s)}_${joined(t)}_${stem}`,
	"NN T - S": (t, s, _, song) => `${two(song)} ${t} - ${s}`,
	NN_T_S: (t, s, _, song) => `${two(song)}_${joined(t)}_${joined(s)}`,
	T_BPM_S: (t, s, _, song) => `${joined(t)}_${bpm(song)}bpm_${joined(s)}`,
	"T BPM S": (t, s, _, song) => `${t} ${bpm(song)} ${s}`,
	"T_NN-S": (t, s, _, __, stem) => `${joined(t)}_${two(stem)}-${s}`,
	"BAND - T - S": (t, s, band) => `${band} - ${t} - ${s}`,
	BAND_T_S: (t, s, band) => `${joined(band)}_${joined(t)}_${joined(s)}`,
	"T S v2": (t, s) => `${t} ${s} v2`,
	T_S_48k24b: (t, s) => `${joined(t)}_${joined(s)}_48k24b`,
	"T - S - DATE": (t, s) => `${t} - ${s} - 2027-01-02`,
};

/** What stands before, between and behind title and stem, in the folder, the file or both, as nobody has planned it. */
function composeWay(random: Pick<ReturnType<typeof seeded>, "next" | "pick">): NameOfStem {
	const { next, pick } = random;
	const maybe = (share: number, part: NameOfStem) => (next() < share ? [part] : []);
	const isInFolder = next() < 0.6;
	const compose = (hasTitle: boolean, hasStem: boolean): NameOfStem => {
		const gap = pick([" - ", "_", " ", "-"]);
		const mark = pick(["mix", "v3", "FINAL", "master", "print", "24bit"]);
		const title = [
			...maybe(0.4, (_, __, ___, song) => two(song)),
			...maybe(hasStem ? 0.4 : 0, (_, __, band) => band),
			...[(t: string) => t, ...maybe(0.2, (_, __, ___, song) => `${bpm(song)}bpm`)],
		];
		const stem = [
			...maybe(0.2, (_, __, ___, ____, at) => two(at)),
			...maybe(hasTitle ? 0 : 0.4, (_, __, band) => band),
			...[(_: string, s: string) => s, ...maybe(0.2, () => mark), ...maybe(0.1, () => "2027-01-02")],
		];
		const parts = [...(hasTitle ? title : []), ...(hasStem ? stem : [])];
		return (...about) => {
			const name = parts.map((part) => part(...about)).join(gap);
			return gap === "_" ? joined(name) : name;
		};
	};
	if (!isInFolder) return compose(true, true);
	// Each song may come from somebody else.
	const folder = compose(true, false);
	const files = Array.from({ length: next() < 0.5 ? 1 : 9 }, () => compose(next() < 0.5, true));
	return (t, s, band, song, at) =>
		`${folder(t, s, band, song, at)}/${files[song % files.length]?.(t, s, band, song, at)}`;
}

/** How a file may be called that somebody sends later. */
const LATE = ["T S", "T - S", "S T", "s_t"].map(
	(way) => WAYS[way] ?? ((t: string, s: string) => `${s} ${t}`.toLowerCase()),
);

const FINISHED: Record<string, NameOfStem> = {
	T: (t) => t,
	"NN T": (t, _, __, song) => `${two(song)} ${t}`,
	"BAND - T": (t, _, band) => `${band} - ${t}`,
	"T - BAND": (t, _, band) => `${t} - ${band}`,
	T_playback: (t) => `${joined(t)}_playback`,
	"T (Karaoke)": (t) => `${t} (Karaoke)`,
	"T Instrumental": (t) => `${t} Instrumental`,
	"T BPM": (t, _, __, song) => `${t} ${bpm(song)} BPM`,
};
const OTHER_VERSIONS = [
	...[" (-2)", " (+1)", " -3", " (tiefer)", " higher key", " (Live)", " (Acoustic)", " [G-Dur]"],
	...[" Kurzversion", " (Radio Edit)", " Remix"],
];

/** The same for the same number. */
export function makeDelivery(number: number): MadeDelivery {
	const { next, pick, some } = seeded(number);
	const titles = some(pick(SETLISTS), pick([1, 2, 3, 5, 7]));
	const root = `/Deliveries/${pick(FOLDERS)}`;
	const isComposed = number % 2 === 1;
	const isFinished = !isComposed && next() < 0.2;
	const way = isComposed ? "put together" : pick(Object.keys(isFinished ? FINISHED : WAYS));
	const nameOf = isComposed
		? composeWay({ next, pick })
		: ((isFinished ? FINISHED : WAYS)[way] ?? (() => ""));
	const [band, bands] = [pick(BANDS), next() < 0.5 ? BANDS : []];
	// The headers of compressed files tell no length.
	const format = next() < 0.3 ? "mp3" : "wav";
	const lengths: Record<string, number> = {};
	const add = (name: string, seconds: number) => {
		const path = `${root}/${name}.${format}`;
		lengths[path] = Math.round(seconds * 1000) / 1000;
		return path;
	};

	if (isFinished) {
		const songs = titles.flatMap((title, index) => {
			const name = nameOf(title, "", bands.length > 0 ? pick(bands) : band, index + 1, 0);
			const names = next() < 0.2 ? [name, name + pick(OTHER_VERSIONS)] : [name];
			// Another key has the same length.
			const seconds = 140 + 150 * next();
			const hasVersions = names.length > 1;
			return names.map((each) => ({ title: each, music: [add(each, seconds)], leads: [], hasVersions }));
		});
		return { way, lengths, songs };
	}

	const kit = [
		...["Drums", ...some(DRUMS, pick([0, 0, 2, 5])), ...some(BASS, pick([0, 1, 1]))],
		...[...some(MUSIC, pick([1, 2, 3, 5])), ...some(VOICES, pick([0, 1, 2])), ...some(ODD, pick([0, 0, 1]))],
		...(next() < 0.3 ? pick(SIDES) : []),
	];
	const leads = some(LEADS, pick([0, 0, 1, 2]));
	// Many programs cut off the silence at the end of a stem.
	const isCut = next() < 0.4;
	const isVaried = next() < 0.4;
	const isFlat = !nameOf("", "", "", 0, 0).includes("/");
	const songs = titles.flatMap((title, index): MadeSong[] => {
		const seconds = 140 + 150 * next();
		const isPlayed = (stem: string) => !isVaried || /Drums| [LR]$/.test(stem) || next() < 0.8;
		const own = next() < 0.2 ? some(ODD, 1) : [];
		const addStem = (stem: string, at: number) => {
			const name = nameOf(title, stem, band, index + 1, at + 1);
			// A late "Thunder Home" could as well be a song.
			const isLate = at > 1 && next() < 0.02 && !ODD.includes(stem);
			const path = isLate ? name.replace(/[^/]*$/, pick(LATE)(title, stem, band, 0, 0)) : name;
			return add(path, seconds * (isCut ? 0.75 + 0.25 * next() : 1));
		};
		const music = [...new Set([...kit.filter(isPlayed), ...own])];
		const song = {
			title,
			music: music.map(addStem),
			leads: leads.map((lead, at) => addStem(lead, music.length + at)),
			hasVersions: false,
		};
		if (!isFlat || next() < 0.9) return [song];
		const version = pick(BESIDE_STEMS).replace("T", title);
		return [
			song,
			{ title: version, music: [add(version, 140 + 150 * next())], leads: [], hasVersions: false },
		];
	});
	return { way, lengths, songs };
}

/** What somebody who knows the songs would complain about. */
export function findFaults({ songs }: MadeDelivery, imported: readonly SetlistSong[]): string[] {
	const heard = imported.map((song) => ({ name: song.name, paths: heardFiles(song) }));
	const titleOf = new Map(songs.flatMap(({ title, music }) => music.map((path) => [path, title])));
	const mixed = heard.flatMap(({ name, paths }) => {
		const titles = new Set(paths.flatMap((path) => titleOf.get(path) ?? []));
		return titles.size > 1 ? [`"${name}" sounds with ${[...titles].join(" and ")}`] : [];
	});
	const played = new Set(heard.flatMap(({ paths }) => paths));
	const others = songs.flatMap(({ title, music, leads, hasVersions }) => {
		const parts = heard.filter(({ paths }) => paths.some((path) => music.includes(path)));
		const silent = hasVersions ? [] : music.filter((path) => !played.has(path));
		return [
			...(parts.length > 1 ? [`"${title}" is torn into ${parts.map(({ name }) => name).join(", ")}`] : []),
			...silent.map((path) => `${path} is silent`),
			...leads.filter((path) => played.has(path)).map((path) => `${path} is heard`),
		];
	});
	return [...mixed, ...others];
}

function listsOf(...lists: string[]): string[][] {
	return lists.map((list) => list.split(/,\s+/));
}

function seeded(seed: number) {
	let state = seed;
	const next = () => {
		state = (state + 0x6d2b79f5) | 0;
		let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
		mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
		return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
	};
	const pick = <Item>(list: readonly Item[]) => list[Math.floor(next() * list.length)] as Item;
	const some = <Item>(list: readonly Item[], count: number) =>
		list
			.map((item) => ({ item, order: next() }))
			.sort((a, b) => a.order - b.order)
			.slice(0, count)
			.map(({ item }) => item);
	return { next, pick, some };
}
