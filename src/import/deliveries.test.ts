import { expect, test } from "vitest";
import { heardFiles, importSongs } from "../../test/importedSongs.ts";
import { findFaults, makeDelivery } from "../../test/madeDeliveries.ts";

/** The songs of files with lengths ("Home 200, Sky 180") and what the audience hears of each: "Home: Kick, Bass". */
function songsOf(files: string, format: string): string[] {
	const root = "/Shows/Tour/";
	const lengths = files.split(/,\s+/).map((file) => {
		const [, name = "", seconds] = /^(.+) (\d+)$/.exec(file) ?? [];
		return [`${root}${name}.${format}`, Number(seconds)];
	});
	return importSongs(Object.fromEntries(lengths)).map((song) => {
		const heard = heardFiles(song).map((path) => path.slice(root.length, -4));
		return `${song.name}: ${heard.join(", ")}`;
	});
}

test.each([
	[
		"one song in two keys",
		"Home (Key of A) 240, Home (Key of G) 240, Sky (Key of D) 200",
		["Home (Key of A): Home (Key of A)", "Home (Key of G): Home (Key of G)", "Sky: Sky (Key of D)"],
	],
	[
		"keys without a name, and other tempos",
		"Home (High Key) 240, Home (Low Key) 240, Sky 120 BPM 200, Sky 124 BPM 194",
		[
			"Home (High Key): Home (High Key)",
			"Home (Low Key): Home (Low Key)",
			"Sky (120 BPM): Sky 120 BPM",
			"Sky (124 BPM): Sky 124 BPM",
		],
	],
	[
		"the stems of one song in two keys",
		`Home-A-72bpm/Drums 240, Home-A-72bpm/Bass 240, Home-A-72bpm/Vox 240,
		Home-G-72bpm/Drums 240, Home-G-72bpm/Bass 240, Home-G-72bpm/Keys 240`,
		[
			"Home (A): Home-A-72bpm/Bass, Home-A-72bpm/Drums, Home-A-72bpm/Vox",
			"Home (G): Home-G-72bpm/Bass, Home-G-72bpm/Drums, Home-G-72bpm/Keys",
		],
	],
	[
		"folders for the keys of a song, and for the instruments of another",
		`Home/Key of G/Drums 240, Home/Key of G/Bass 240, Home/Key of A/Drums 240, Home/Key of A/Bass 240,
		Sky/Gtr (A)/Clean 200, Sky/Bass (E)/DI 200`,
		[
			"Home (Key of A): Home/Key of A/Bass, Home/Key of A/Drums",
			"Home (Key of G): Home/Key of G/Bass, Home/Key of G/Drums",
			"Sky: Sky/Bass (E)/DI, Sky/Gtr (A)/Clean",
		],
	],
	[
		"a song that is played again",
		"01 Home 200, 02 Sky 180, 05 Home 230",
		["Home: 01 Home", "Sky: 02 Sky", "Home: 05 Home"],
	],
	[
		"playbacks with their clicks",
		`Paper Planes Track 205, Paper Planes Click 205, Glass Tower Track FINAL 231, Glass Tower Click FINAL 235,
		Strings Track 190, Strings Click 190`,
		["Glass Tower: Glass Tower Track FINAL", "Paper Planes: Paper Planes Track", "Strings: Strings Track"],
	],
	[
		"a click beside songs that begin alike",
		"Home 200, Home Click 200, Home Again 233, Home (Live) 260, Sky 187",
		["Home (Live): Home (Live)", "Home Again: Home Again", "Home: Home", "Sky: Sky"],
	],
	[
		"a second file of the keys, and songs that go on",
		"Drums_Home 200, Keys_Home 200, Keys_Home_2 200, Drums_Sky 180, Keys_Sky 180, Drums_Sky_2 140, Keys_Sky_2 140",
		[
			"Home: Drums_Home, Keys_Home_2, Keys_Home",
			"Sky 2: Drums_Sky_2, Keys_Sky_2",
			"Sky: Drums_Sky, Keys_Sky",
		],
	],
	[
		"a choir for each song",
		"Home Choir 200, Sky Choir 180, Steel Drums Choir 190",
		["Home: Home Choir", "Sky: Sky Choir", "Steel Drums: Steel Drums Choir"],
	],
	[
		"titles behind the stems that begin like a count, or end in a number",
		"Bass Counting Stars 200, Vox Counting Stars 200, Bass Mambo No 5 180, Vox Mambo No 5 180",
		[
			"Counting Stars: Bass Counting Stars, Vox Counting Stars",
			"Mambo No 5: Bass Mambo No 5, Vox Mambo No 5",
		],
	],
	[
		"counted titles behind the stems",
		"Bass - Opening Act 1 200, Vox - Opening Act 1 200, Bass - Final Act 2 180, Vox - Final Act 2 180",
		[
			"Final Act 2: Bass - Final Act 2, Vox - Final Act 2",
			"Opening Act 1: Bass - Opening Act 1, Vox - Opening Act 1",
		],
	],
	[
		"playbacks with their clicks, and titles that go on",
		`Home Playback 200, Home Click 200, Home Again Playback 231, Home Again Click 231, Sky Drums 180, Sky Bass 180,
		Sky and Sea 240`,
		[
			"Home Again: Home Again Playback",
			"Home: Home Playback",
			"Sky and Sea: Sky and Sea",
			"Sky: Sky Bass, Sky Drums",
		],
	],
	[
		"stems that came later, under other names",
		"Home Drums 200, Home Bass 200, Vox Home 200, Click Home 200, Sky/Drums 180, Sky/Bass 180, Sky Mix 181, Mer 190",
		["Home: Home Bass, Home Drums, Vox Home", "Mer: Mer", "Sky: Sky/Bass, Sky/Drums"],
	],
	[
		"songs with nothing but their click and timecode, and the timecode of the show",
		`Bass Home 200, Vox Home 200, Click Copper Sky 180, LTC Copper Sky 180, Paper Planes Click Track 190,
		Still Counting Stars 210, LTC Show 3000`,
		["Home: Bass Home, Vox Home", "Still Counting Stars: Still Counting Stars"],
	],
	[
		"the sides of finished songs, and titles that speak of sides",
		"Home LEFT 200, Home RIGHT 200, Sky LEFT 180, Sky RIGHT 180, All Right 190, 07 - Right Now 210",
		[
			"Right Now: 07 - Right Now",
			"All Right: All Right",
			"Home: Home LEFT, Home RIGHT",
			"Sky: Sky LEFT, Sky RIGHT",
		],
	],
	[
		"stems with unusual names",
		`Paper Planes - Growl 205, Paper Planes - Reese 205, Paper Planes - Zap 205,
		Kids - Growl 231, Kids - Reese 231, Kids - Zap 231`,
		[
			"Kids: Kids - Growl, Kids - Reese, Kids - Zap",
			"Paper Planes: Paper Planes - Growl, Paper Planes - Reese, Paper Planes - Zap",
		],
	],
	[
		"unusual stems with their click",
		"Home/01 Click 200, Home/02 Growl 200, Home/03 Reese 200, Home/04 Zap 200",
		["Home: Home/02 Growl, Home/03 Reese, Home/04 Zap"],
	],
	[
		"unusual stems that several songs have",
		"Home/Growl 200, Home/Reese 200, Home/Zap 200, Sky/Growl 180, Sky/Reese 180, Sky/Zap 180",
		["Home: Home/Growl, Home/Reese, Home/Zap", "Sky: Sky/Growl, Sky/Reese, Sky/Zap"],
	],
	[
		"many unusual stems without a dash",
		`Tide Growl 205, Tide Reese 205, Tide Swirl 205, Tide Whale 205, Tide Zap 205,
		Rain Growl 231, Rain Reese 231, Rain Swirl 231, Rain Whale 231, Rain Zap 231`,
		[
			"Rain: Rain Growl, Rain Reese, Rain Swirl, Rain Whale, Rain Zap",
			"Tide: Tide Growl, Tide Reese, Tide Swirl, Tide Whale, Tide Zap",
		],
	],
	[
		"recordings that are called by their dates, and a tempo alone",
		"2026-11-03 200, 2026-11-10 187, 120 BPM 240, Home 180",
		["120 BPM: 120 BPM", "2026 11 03: 2026-11-03", "2026 11 10: 2026-11-10", "Home: Home"],
	],
	[
		"pieces that were cut to one length",
		"Jingle 1 5, Jingle 2 5, Jingle 3 5, Kids/Bee 120, Kids/Ladybird 120, Tango 150",
		[
			"Jingle 1: Jingle 1",
			"Jingle 2: Jingle 2",
			"Jingle 3: Jingle 3",
			"Bee: Kids/Bee",
			"Ladybird: Kids/Ladybird",
			"Tango: Tango",
		],
	],
	[
		"dances of one length in their second versions",
		"1 Samba 105, 2 Rumba_v2 105, 3 Jive_v2 105, 4 Tango 105",
		["Samba: 1 Samba", "Rumba: 2 Rumba_v2", "Jive: 3 Jive_v2", "Tango: 4 Tango"],
	],
	[
		"dances of one length, one of them called like an instrument",
		"Samba 105, Rumba 105, Jive 105, Paso Doble 105, Piano Man 105",
		["Jive: Jive", "Paso Doble: Paso Doble", "Piano Man: Piano Man", "Rumba: Rumba", "Samba: Samba"],
	],
	[
		"stems without their silence",
		`Paper Planes Kick 190, Paper Planes E-Bass 203, Paper Planes Lead Vox 155, Paper Planes Synth 203,
		Home - Kick 140, Home - E-Bass 161, Home - Lead Vox 120, Home - Bubbles 12`,
		[
			"Home: Home - Bubbles, Home - E-Bass, Home - Kick, Home - Lead Vox",
			"Paper Planes: Paper Planes E-Bass, Paper Planes Kick, Paper Planes Lead Vox, Paper Planes Synth",
		],
	],
	[
		"unusual ones among them, and a longer song that begins alike",
		`Home Drums 200, Home Bass 200, Home Vox 200, Home Loops 197, Home Whale 81, Home Again 233,
		Sky (Drums) 180, Sky (Bass) 180, Sky (Vox) 180, Sky (Whale) 150`,
		[
			"Home Again: Home Again",
			"Home: Home Bass, Home Drums, Home Loops, Home Vox, Home Whale",
			"Sky: Sky (Bass), Sky (Drums), Sky (Vox), Sky (Whale)",
		],
	],
	[
		"songs that only their numbers tell apart",
		"1 Bass 200, 1 Vox 200, 2 Bass 230, 2 Vox 230, 3 Bass 260, 3 Vox 260",
		["1: 1 Bass, 1 Vox", "2: 2 Bass, 2 Vox", "3: 3 Bass, 3 Vox"],
	],
	[
		"names that end with the year, and the timecode of each song",
		"Home/Drums_2027 200, Home/Hi Hat_2027 185, Home/Timecode_2027 200, Sky/Drums_2027 180, Sky/Hi Hat_2027 171, Sky/Timecode_2027 180",
		["Home: Home/Drums_2027, Home/Hi Hat_2027", "Sky: Sky/Drums_2027, Sky/Hi Hat_2027"],
	],
	[
		"two voices of one song",
		"01 Go - Drums 150, 01 Go - Bass 150, 04 One - Drums 170, 04 One - Lead Vox 170, 04 One - Main Vox 170",
		["Go: 01 Go - Bass, 01 Go - Drums", "One: 04 One - Drums, 04 One - Lead Vox, 04 One - Main Vox"],
	],
	[
		"songs called by a number or like a section, behind their stems",
		"Drums - 1999 200, Bass - 1999 200, Drums - Intro 230, Bass - Intro 230",
		["1999: Bass - 1999, Drums - 1999", "Intro: Bass - Intro, Drums - Intro"],
	],
	[
		"two songs of nearly one length, of which one is called like a choir",
		"Home - Drums 200, Home - Bass 200, Kids - Drums 193, Kids - Bass 193",
		["Home: Home - Bass, Home - Drums", "Kids: Kids - Bass, Kids - Drums"],
	],
	[
		"a pad in each key, for any song",
		"Pads/Pad D Major 600, Pads/Pad E Major 600",
		["Pad (D Major): Pads/Pad D Major", "Pad (E Major): Pads/Pad E Major"],
	],
	[
		"clicks and guides that are called tracks",
		"Home Drums 200, Home Bass 200, Click Track 200, Guide Track 200",
		["Home: Home Bass, Home Drums"],
	],
	[
		"a playback in the folder of each song",
		"01 Home/Playback 180, 02 Sky/Playback 200",
		["Home: 01 Home/Playback", "Sky: 02 Sky/Playback"],
	],
	[
		"a second bounce of a stem that is called by two words",
		`Home_Drums 180, Home_Bass 180, Home_Lead Vox 172, Sky_Drums 200, Sky_Bass 200, Sky_Lead Vox 172,
		Stems v2/Home_Lead Vox 172`,
		["Home: Home_Bass, Home_Drums, Stems v2/Home_Lead Vox", "Sky: Sky_Bass, Sky_Drums, Sky_Lead Vox"],
	],
	[
		"stems that are called after who plays them, and a short effect",
		"Home/Drums 200, Home/Bass 200, Home/Keys 200, Home/Vox Anna 212, Home/Whale 20",
		["Home: Home/Bass, Home/Drums, Home/Keys, Home/Vox Anna, Home/Whale"],
	],
	[
		"two known stems and unusual ones, of which one is the longest",
		`Home Drums 171, Home Bass 180, Home Donner 200, Home Loop 1 150, Sky 01-Kick 140, Sky 02-E-Bass 150,
		Sky 03-Growl 163`,
		[
			"Home: Home Bass, Home Donner, Home Drums, Home Loop 1",
			"Sky: Sky 01-Kick, Sky 02-E-Bass, Sky 03-Growl",
		],
	],
	[
		"songs that are called like one of their stems",
		"Piano/Piano 200, Piano/Drums 200, Piano/Bass 200, 11 Stimmen/Stimmen 180, 11 Stimmen/Drums 180, 11 Stimmen/Bass 180",
		[
			"11 Stimmen: 11 Stimmen/Bass, 11 Stimmen/Drums, 11 Stimmen/Stimmen",
			"Piano: Piano/Bass, Piano/Drums, Piano/Piano",
		],
	],
	[
		"songs that are called like sections, behind the name of their band",
		`Lanterns_Intro_Drums 60, Lanterns_Intro_Keys 60, Lanterns_Copper_Sky_Drums 200, Lanterns_Copper_Sky_Keys 200,
		Lanterns_Home_Drums 180, Lanterns_Home_Keys 180, Lanterns_Outro_Drums 80, Lanterns_Outro_Keys 80`,
		[
			"Copper Sky: Lanterns_Copper_Sky_Drums, Lanterns_Copper_Sky_Keys",
			"Home: Lanterns_Home_Drums, Lanterns_Home_Keys",
			"Intro: Lanterns_Intro_Drums, Lanterns_Intro_Keys",
			"Outro: Lanterns_Outro_Drums, Lanterns_Outro_Keys",
		],
	],
	[
		"a song that is called like a year, behind its stems",
		"Drums_1999 200, Bass_1999 200, Vox_1999 200, Drums_Home 180, Bass_Home 180, Vox_Home 180",
		["1999: Bass_1999, Drums_1999, Vox_1999", "Home: Bass_Home, Drums_Home, Vox_Home"],
	],
	[
		"a finished version that is shorter than the stems beside it",
		`Home (Drums) 200, Home (Bass) 200, Home (Whale) 200, Home (Live) 180, Sky - Drums 220, Sky - Bass 220,
		Sky - Whale 220, Sky (Wedding Edit) 190`,
		[
			"Home: Home (Bass), Home (Drums), Home (Whale)",
			"Home (Live): Home (Live)",
			"Sky: Sky - Bass, Sky - Drums, Sky - Whale",
			"Sky (Wedding Edit): Sky (Wedding Edit)",
		],
	],
	[
		"a single song whose stems all come in halves",
		"Home/Drums L 200, Home/Drums R 200, Home/Gtr L 200, Home/Gtr R 200, Home/Keys L 200, Home/Keys R 200",
		["Home: Home/Drums L, Home/Drums R, Home/Gtr L, Home/Gtr R, Home/Keys L, Home/Keys R"],
	],
	[
		"two synthesizers that both play the bass and the melody",
		"Home/Drums 200, Home/Juno Bass 200, Home/Juno Lead 200, Home/Moog Bass 200, Home/Moog Lead 200",
		["Home: Home/Drums, Home/Juno Bass, Home/Juno Lead, Home/Moog Bass, Home/Moog Lead"],
	],
	[
		"a stem that names the band before the song",
		"Home/Kick 200, Home/Bass 200, Home/Ann Ode - Home Vox 200",
		["Home: Home/Ann Ode - Home Vox, Home/Bass, Home/Kick"],
	],
	[
		"a guide that lies in another folder than its song",
		"New/Home - Guide 190, Show/Home 200, Show/Sky 180",
		["Home: Show/Home", "Sky: Show/Sky"],
	],
	["a stem of a section", "Copper Sky Bridge Drums 3 200", ["Copper Sky: Copper Sky Bridge Drums 3"]],
	[
		"titles that end in a number before a tempo",
		"Area 51 Drums 128 200, Area 51 Bass 128 200, Route 66 Drums 95 180, Route 66 Bass 95 180",
		["Area 51: Area 51 Bass 128, Area 51 Drums 128", "Route 66: Route 66 Bass 95, Route 66 Drums 95"],
	],
	[
		"songs of several occasions",
		"Trauung/Hallelujah 200, Kneipe/Hallelujah 230",
		["Hallelujah: Kneipe/Hallelujah", "Hallelujah: Trauung/Hallelujah"],
	],
	[
		"those of a duo, and a finished version",
		`Home Git 200, Home Cajon 188, Sky Git 180, Sky Cajon 171, Mer - Drums 210, Mer - Bass 210, Mer - Vox 210,
		Mer (Live) 233`,
		[
			"Home: Home Cajon, Home Git",
			"Mer: Mer - Bass, Mer - Drums, Mer - Vox",
			"Mer (Live): Mer (Live)",
			"Sky: Sky Cajon, Sky Git",
		],
	],
	[
		"a band whose language has few words in common with others",
		"Morze/Perkusja 200, Morze/Gitara 200, Morze/Chórki 200",
		["Morze: Morze/Chórki, Morze/Gitara, Morze/Perkusja"],
	],
	[
		"noises that begin alike",
		"Atmo Hafen 300, Atmo Wald 240, Atmo Zug 310",
		["Atmo Hafen: Atmo Hafen", "Atmo Wald: Atmo Wald", "Atmo Zug: Atmo Zug"],
	],
	[
		"music without a title of its own",
		"Teens/Music 150, Adults/Music 195",
		["Adults: Adults/Music", "Teens: Teens/Music"],
	],
	[
		"songs in two keys, which are equally long",
		`Ann Ode - Sky 263, Ann Ode - Sky (-2) 263, Home 219, Home (tiefer) 219, Mer (Karaoke) 231, Mer (Karaoke) -3 231,
		Night_And_Day_Playback 240, Night_And_Day_Playback (Live) 240, Piano Man 210, Piano Man (+1) 210`,
		[
			"Ann Ode - Sky (-2): Ann Ode - Sky (-2)",
			"Ann Ode - Sky: Ann Ode - Sky",
			"Home (tiefer): Home (tiefer)",
			"Home: Home",
			"Mer (Karaoke) -3: Mer (Karaoke) -3",
			"Mer (Karaoke): Mer (Karaoke)",
			"Night And Day Playback (Live): Night_And_Day_Playback (Live)",
			"Night And Day: Night_And_Day_Playback",
			"Piano Man (+1): Piano Man (+1)",
			"Piano Man: Piano Man",
		],
	],
	[
		"a single song with and without its singer",
		"Home mit Gesang 200, Home ohne Gesang 200",
		["Home mit Gesang: Home mit Gesang", "Home ohne Gesang: Home ohne Gesang"],
	],
	[
		"playbacks of songs that are called like stems, some in two keys",
		`Harmony (Karaoke) 144, Bass Down Low (Karaoke) 167, Kids (Karaoke) 148, Thunder Road Kids (Karaoke) 180,
		Thunder Road Kids (Karaoke) (tiefer) 180`,
		[
			"Bass Down Low: Bass Down Low (Karaoke)",
			"Harmony: Harmony (Karaoke)",
			"Kids: Kids (Karaoke)",
			"Thunder Road Kids (Karaoke) (tiefer): Thunder Road Kids (Karaoke) (tiefer)",
			"Thunder Road Kids: Thunder Road Kids (Karaoke)",
		],
	],
	[
		"songs with and without a part of them",
		`Home mit Gesang 200, Home ohne Gesang 200, Proud Mary mit Gitarre 180, Proud Mary ohne Gitarre 180,
		Sky Halbplayback 190, Sky Playback 190`,
		[
			"Home mit Gesang: Home mit Gesang",
			"Home ohne Gesang: Home ohne Gesang",
			"Proud Mary mit Gitarre: Proud Mary mit Gitarre",
			"Proud Mary ohne Gitarre: Proud Mary ohne Gitarre",
			"Sky Halbplayback: Sky Halbplayback",
			"Sky Playback: Sky Playback",
		],
	],
	[
		"songs by one band that happen to be equally long",
		"Home - Ann Ode 200, Sky - Ann Ode 200, Mer - Ann Ode 231",
		["Home: Home - Ann Ode", "Mer: Mer - Ann Ode", "Sky: Sky - Ann Ode"],
	],
	[
		"versions of several songs",
		"Home (Live) 200, Home (Remix) 260, Sky (Live) 210, Sky (Remix) 270",
		[
			"Home (Live): Home (Live)",
			"Home (Remix): Home (Remix)",
			"Sky (Live): Sky (Live)",
			"Sky (Remix): Sky (Remix)",
		],
	],
	[
		"clicks and guides of other languages",
		`Casa/Baixo 200, Casa/Clique 200, Casa/Contagem 200, Thuis/Bas 210, Thuis/Klik 210, Thuis/Aftellen 210,
		Thuis/Metronoom 210, Volare/Basso 220, Volare/Guida 220, Volare/Conteggio 220`,
		["Casa: Casa/Baixo", "Thuis: Thuis/Bas", "Volare: Volare/Basso"],
	],
	[
		"songs that hold a click",
		`Westerland mit Klick 213, Home (Playback und Klick) 200, Sky with click and cues 180, Mer + Clic 190,
		Casa - Click L Track R 170, Joy (Click left) 211, Volare con metrónomo 220, Kids mit Einzähler 195`,
		[
			"Casa: Casa - Click L Track R",
			"Home: Home (Playback und Klick)",
			"Joy: Joy (Click left)",
			"Kids: Kids mit Einzähler",
			"Mer: Mer + Clic",
			"Sky: Sky with click and cues",
			"Volare: Volare con metrónomo",
			"Westerland: Westerland mit Klick",
		],
	],
	[
		"songs and stems that all speak of a click or a cue, and nothing without it",
		`Home mit Klick (Instrumental) 200, Katastrophe mit Ansage - Drums 180, Katastrophe mit Ansage - Bass 180`,
		[
			"Home: Home mit Klick (Instrumental)",
			"Katastrophe: Katastrophe mit Ansage - Bass, Katastrophe mit Ansage - Drums",
		],
	],
	[
		"songs and stems that lie there without their click",
		"Home 200, Home mit Klick 200, Sky/Drums 180, Sky/Bass 180, Sky/Sky mit Klick 180, Mer mit Klick 190",
		["Home: Home", "Mer: Mer mit Klick", "Sky: Sky/Bass, Sky/Drums"],
	],
	["nothing but clicks", "Sky Klick 200, Home Klick 180, Mer Klick 190", []],
	[
		"clicks that alone in their folders repeat a title that ends like what a playback lacks",
		"Original Sin/Original Sin Click 200, Original Sin/Kick 200, Say No/Say No Click 180",
		["Original Sin: Original Sin/Kick"],
	],
	[
		"a drummer's click beside finished songs",
		"Home 200, Sky 180, Mer 190, Klick Schlagzeuger 200",
		["Home: Home", "Mer: Mer", "Sky: Sky"],
	],
	[
		"the tracks of a CD",
		"Track 01 201, Track 02 180, Track 03 241, Track 04 222",
		["Track 01: Track 01", "Track 02: Track 02", "Track 03: Track 03", "Track 04: Track 04"],
	],
	[
		"the tracks of a recorder",
		"Home/Track 01 201, Home/Track 02 201, Home/Track 03 201",
		["Home: Home/Track 01, Home/Track 02, Home/Track 03"],
	],
	[
		"stems that begin alike, and a title that ends with a number",
		`Angels/E-Bass 200, Angels/E-Git 200, Angels/Backings 200, Angels/Klick 204,
		Summer of 69 - E-Bass 180, Summer of 69 - Kick 180, Summer of 69 - Gesang 180`,
		[
			"Angels: Angels/Backings, Angels/E-Bass, Angels/E-Git",
			"Summer of 69: Summer of 69 - E-Bass, Summer of 69 - Gesang, Summer of 69 - Kick",
		],
	],
	[
		"songs that begin alike and are equally long",
		"The River 200, The Storm 200, The Piano 200, Home 180",
		["Home: Home", "The Piano: The Piano", "The River: The River", "The Storm: The Storm"],
	],
	[
		"playbacks with and without a click in other languages",
		"La Mer (avec clic) 200, La Mer (sans clic) 200, Volver con click 180, Volver sin click 180",
		["La Mer: La Mer (sans clic)", "Volver: Volver sin click"],
	],
	[
		"announcements for the audience",
		`Ansagen/Begrüßung 34, Ansagen/Pause 15, Hexentanz 122, Schlusslied 170, Regen 150, Home/Drums 200,
		Home/Bass 200`,
		[
			"Begrüßung: Ansagen/Begrüßung",
			"Pause: Ansagen/Pause",
			"Hexentanz: Hexentanz",
			"Home: Home/Bass, Home/Drums",
			"Regen: Regen",
			"Schlusslied: Schlusslied",
		],
	],
	[
		"announcements for the band",
		"Ansagen/Home 12, Ansagen/Sky 15, Home 200, Sky 180",
		["Home: Home", "Sky: Sky"],
	],
	[
		"what portals and remixers add to titles",
		`Perfect Day (Official Video) 225, Halo [Official Music Video HD] 261, Volare - Video Ufficiale 210,
		Kids (Lyrics) 195, Home (Extended Mix) 322`,
		[
			"Halo: Halo [Official Music Video HD]",
			"Home (Extended Mix): Home (Extended Mix)",
			"Kids: Kids (Lyrics)",
			"Perfect Day: Perfect Day (Official Video)",
			"Volare: Volare - Video Ufficiale",
		],
	],
	[
		"folders of playbacks with and without a click",
		"Con click/Volver 180, Con click/Home 200, Sin click/Volver 180, Sin click/Home 200",
		["Home: Sin click/Home", "Volver: Sin click/Volver"],
	],
	[
		"versions of one song",
		"Home 200, Home (Live) 231, Home (Remix) 260, Home (Acoustic) 187",
		[
			"Home (Acoustic): Home (Acoustic)",
			"Home (Live): Home (Live)",
			"Home (Remix): Home (Remix)",
			"Home: Home",
		],
	],
	[
		"versions of one song, none of them plain",
		"Home (Live) 231, Home (Remix) 260, Home (Acoustic) 187",
		["Home (Acoustic): Home (Acoustic)", "Home (Live): Home (Live)", "Home (Remix): Home (Remix)"],
	],
	[
		"medleys that are equally long",
		`Medley 1 - Drums 200, Medley 1 - Bass 200, Medley 2 - Drums 200, Medley 2 - Bass 200,
		Home - Drums 180, Home - Bass 180`,
		[
			"Home: Home - Bass, Home - Drums",
			"Medley 1: Medley 1 - Bass, Medley 1 - Drums",
			"Medley 2: Medley 2 - Bass, Medley 2 - Drums",
		],
	],
	[
		"finished songs called like numbers and stems, among the stems of others",
		`505 200, 22 231, Strings 187, Home - Drums 180, Home - Bass 180, Home - Keys 180,
		Sky - Drums 210, Sky - Bass 210, Sky - Keys 210`,
		[
			"22: 22",
			"505: 505",
			"Home: Home - Bass, Home - Drums, Home - Keys",
			"Sky: Sky - Bass, Sky - Drums, Sky - Keys",
			"Strings: Strings",
		],
	],
	[
		"a finished song in another key than its stems, and one that lies beside them",
		`Home-G-72bpm/Drums 200, Home-G-72bpm/Bass 200, Home (Key of A) Track 200, Sky-70bpm-Ab/Drums 180,
		Sky-70bpm-Ab/Bass 180, Sky Track 180`,
		[
			"Home Track: Home (Key of A) Track",
			"Home: Home-G-72bpm/Bass, Home-G-72bpm/Drums",
			"Sky: Sky Track, Sky-70bpm-Ab/Bass, Sky-70bpm-Ab/Drums",
		],
	],
	[
		"the scenes of a play",
		"01 Sc1 Opening 60, 02 Sc1 Home 70, 03 Sc2 Rain 80, 04 Sc2 Storm 90",
		[
			"Sc1 Opening: 01 Sc1 Opening",
			"Sc1 Home: 02 Sc1 Home",
			"Sc2 Rain: 03 Sc2 Rain",
			"Sc2 Storm: 04 Sc2 Storm",
		],
	],
	[
		"a folder for each player",
		"Tom/Home Drums 200, Tom/Sky Drums 180, Lisa/Home Bass 200, Lisa/Sky Bass 180",
		["Home: Lisa/Home Bass, Tom/Home Drums", "Sky: Lisa/Sky Bass, Tom/Sky Drums"],
	],
	[
		"finished songs that are called like sections and numbers, and nearly as long as each other",
		"01 Intro 168, 02 Medley 80s 162, 03 Interlude 166, 04 Outro 170",
		["Intro: 01 Intro", "Medley 80s: 02 Medley 80s", "Interlude: 03 Interlude", "Outro: 04 Outro"],
	],
	[
		"songs of which half are called like stems",
		"Guitar Man 190, Piano Man 207, Harmony 180, Home 231, Music 205, Sky 215",
		["Guitar Man", "Harmony", "Home", "Music", "Piano Man", "Sky"].map((title) => `${title}: ${title}`),
	],
	[
		"two parts of a song",
		"Home Part 1 - Drums 48, Home Part 1 - Bass 48, Home Part 2 - Drums 36, Home Part 2 - Bass 36",
		[
			"Home Part 1: Home Part 1 - Bass, Home Part 1 - Drums",
			"Home Part 2: Home Part 2 - Bass, Home Part 2 - Drums",
		],
	],
	[
		"trimmed stems with unusual names, and one that begins with a number",
		`Home/Drums 229, Home/Massive 245, Home/Serum 138, Sky/Drums 238, Sky/Massive 254, Sky/Serum 147,
		Mer/Drums 200, Mer/Bass 185, Mer/Keys 170, Mer/12 String 155`,
		[
			"Home: Home/Drums, Home/Massive, Home/Serum",
			"Mer: Mer/12 String, Mer/Bass, Mer/Drums, Mer/Keys",
			"Sky: Sky/Drums, Sky/Massive, Sky/Serum",
		],
	],
	[
		"stems that are numbered by instrument",
		`Home/01 Kick 200, Home/01 Snare 200, Home/02 Bass DI 200, Home/02 Bass Amp 200,
		Sky/01 Kick 180, Sky/01 Snare 180, Sky/02 Bass DI 180, Sky/02 Bass Amp 180`,
		[
			"Home: Home/01 Kick, Home/01 Snare, Home/02 Bass Amp, Home/02 Bass DI",
			"Sky: Sky/01 Kick, Sky/01 Snare, Sky/02 Bass Amp, Sky/02 Bass DI",
		],
	],
	[
		"songs that end alike and begin like stems",
		"Piano Man 200, Tambourine Man 180, Rocket Man 231, Home 187",
		["Home: Home", "Piano Man: Piano Man", "Rocket Man: Rocket Man", "Tambourine Man: Tambourine Man"],
	],
	[
		"titles that end like what a playback lacks",
		`Original Sin 200, Original Sin Click 200, Say No 180, Say No Click 180, Home 231,
		Tell Me No - Playback 190, Tell Me No - Click 190`,
		["Home: Home", "Original Sin: Original Sin", "Say No: Say No", "Tell Me No: Tell Me No - Playback"],
	],
	[
		"odd stems that begin with their song's initials, and some that end in letters of its title",
		`Copper Sky/CS_Growl 200, Copper Sky/CS_Zap 200, Copper Sky/CS_Kick 200, Dirty Diana/Bass DI 180,
		Dirty Diana/Vox Dry 180, Dirty Diana/Kick 180`,
		[
			"Copper Sky: Copper Sky/CS_Growl, Copper Sky/CS_Kick, Copper Sky/CS_Zap",
			"Dirty Diana: Dirty Diana/Bass DI, Dirty Diana/Kick, Dirty Diana/Vox Dry",
		],
	],
	[
		"titles that sound like stems",
		"Piano Man 200, Piano Man Click 200, Count on Me 180, Drum Song 190",
		["Count on Me: Count on Me", "Drum Song: Drum Song", "Piano Man: Piano Man"],
	],
	[
		"finished songs whose titles end like a click, a count or a guide",
		"Still Counting 214, The Click 201, Es macht Klick 222, Spirit Guide 190, Home 180",
		[
			"Es macht Klick: Es macht Klick",
			"Home: Home",
			"Spirit Guide: Spirit Guide",
			"Still Counting: Still Counting",
			"The Click: The Click",
		],
	],
	[
		"the same with clicks of their own, and a click that misspells its song",
		`Still Counting 214, Still Counting Click 214, The Click/The Click 201, Paper Planes 190, Paper Plains Click 190,
		Home 180, Home Click 180, Guide Me Home 233, Guide Me Home Click 233`,
		[
			"Guide Me Home: Guide Me Home",
			"Home: Home",
			"Paper Planes: Paper Planes",
			"Still Counting: Still Counting",
			"The Click: The Click/The Click",
		],
	],
	[
		"a numbered song that is called like a click",
		"01 Home 180, 02 Metronome 201, 03 Sky 190, 04 Click 190",
		["Home: 01 Home", "Metronome: 02 Metronome", "Sky: 03 Sky"],
	],
	[
		"folders whose titles end like versions and masters",
		`Henry V/Drums 200, Henry V/Bass 200, My Master/Drums 210, My Master/Bass 210, Home Master v2/Drums 220,
		Home Master v2/Bass 220`,
		[
			"Henry V: Henry V/Bass, Henry V/Drums",
			"Home: Home Master v2/Bass, Home Master v2/Drums",
			"My Master: My Master/Bass, My Master/Drums",
		],
	],
	[
		"playbacks whose titles end like a stem, a version or a tempo",
		`White Room Playback 200, Henry V Playback 210, Route 66 Playback 187, Home Playback 180,
		Up Tempo 120 BPM 220`,
		[
			"Henry V: Henry V Playback",
			"Home: Home Playback",
			"Route 66: Route 66 Playback",
			"Up Tempo: Up Tempo 120 BPM",
			"White Room: White Room Playback",
		],
	],
	[
		"playbacks that only their numbers tell apart",
		"Playback 1 200, Playback 2 180, Playback 3 231",
		["Playback 1: Playback 1", "Playback 2: Playback 2", "Playback 3: Playback 3"],
	],
	[
		"unusual stems before their songs",
		`Growl - Paper Planes 205, Reese - Paper Planes 205, Zap - Paper Planes 205,
		Growl - Home 231, Reese - Home 231, Zap - Home 231`,
		[
			"Home: Growl - Home, Reese - Home, Zap - Home",
			"Paper Planes: Growl - Paper Planes, Reese - Paper Planes, Zap - Paper Planes",
		],
	],
	[
		"numbers with a letter",
		"04 Home 200, 04a Umbau 60, 05 Sky 180, 05A Playoff 41, 06a 93, 14a Playoff 45",
		[
			"Home: 04 Home",
			"04a Umbau: 04a Umbau",
			"Sky: 05 Sky",
			"05A Playoff: 05A Playoff",
			"06a: 06a",
			"14a Playoff: 14a Playoff",
		],
	],
	[
		"titles that say nothing without their number",
		"Nr. 1 Home 200, Nr. 2 Sky 180, Nr. 3 (Reprise) 75, Nr. 4 Mer 231, Nr. 8 (Reprise) 93",
		[
			"Home: Nr. 1 Home",
			"Sky: Nr. 2 Sky",
			"Nr. 3 (Reprise): Nr. 3 (Reprise)",
			"Mer: Nr. 4 Mer",
			"Nr. 8 (Reprise): Nr. 8 (Reprise)",
		],
	],
	[
		"finished songs whose names say so",
		`Halo Instrumental 210, Herbst_MASTER_24bit 190, Home Playback 240, Kids (mit Chor) 231, Party Mix 300,
		Bailando (pista con coros) 220, Sky 200`,
		[
			"Bailando: Bailando (pista con coros)",
			"Halo: Halo Instrumental",
			"Herbst: Herbst_MASTER_24bit",
			"Home: Home Playback",
			"Kids: Kids (mit Chor)",
			"Party Mix: Party Mix",
			"Sky: Sky",
		],
	],
	[
		"stems of songs that are called like a click, or like what is left out",
		`Original Sin - Drums 200, Original Sin - Bass 200, Original Sin - Click 200, No Roots Drums 210,
		No Roots Bass 210, No Roots Click 210, The Click Drums 180, The Click Bass 180, The Click Click 180`,
		[
			"No Roots: No Roots Bass, No Roots Drums",
			"Original Sin: Original Sin - Bass, Original Sin - Drums",
			"The Click: The Click Bass, The Click Drums",
		],
	],
	[
		"a playback with voices that were cut shorter",
		"Fever Playback 200, Fever BGV 170, Home 180",
		["Fever: Fever BGV, Fever Playback", "Home: Home"],
	],
	[
		"the voices of a choir",
		`Halleluja Sopran 200, Halleluja Alt 200, Halleluja Tenor 200, Halleluja Bass 200, Halleluja Gesamt 200,
		Home/Band/Drums 180, Home/Band/Bass 180, Home/Chor/Alt 180`,
		[
			"Halleluja: Halleluja Alt, Halleluja Bass, Halleluja Sopran, Halleluja Tenor",
			"Home: Home/Band/Bass, Home/Band/Drums, Home/Chor/Alt",
		],
	],
	[
		"what a splitter made of a song",
		"Home-bass-E minor-120bpm-440hz 200, Home-drums-E minor-120bpm-440hz 200, Home-other-E minor-120bpm-440hz 200",
		[
			"Home: Home-bass-E minor-120bpm-440hz, Home-drums-E minor-120bpm-440hz, Home-other-E minor-120bpm-440hz",
		],
	],
	[
		"stems that were sent or downloaded again",
		`Home Drums 200, Home Drums v2 202, Home Bass 200, Home Bass (1) 200, Home Vox FINAL 200, Home Vox new 200,
		Sky v1/Drums 220, Sky v1/Bass old 220, Sky v1/Bass 220, Sky v2/Drums 220`,
		["Home: Home Bass (1), Home Drums v2, Home Vox FINAL", "Sky: Sky v1/Bass, Sky v2/Drums"],
	],
	[
		"playbacks that were downloaded again",
		"Home Playback 200, Home Playback (1) 200, Sky Master 180, Sky Master (1) 180, Sea Playback 190",
		["Home: Home Playback (1)", "Sea: Sea Playback", "Sky: Sky Master (1)"],
	],
	[
		"downloads whose first copies are gone, and counted songs",
		`Home Bass (1) 200, Home Drums 200, Sky Playback (1) 180, Sea Playback 190, Track (1) 170, Track (2) 175`,
		[
			"Home: Home Bass (1), Home Drums",
			"Sea: Sea Playback",
			"Sky: Sky Playback (1)",
			"Track (1): Track (1)",
			"Track (2): Track (2)",
		],
	],
	[
		"the same in folders that are called like versions",
		`Show FINAL/Home/Drums FINAL 200, Show FINAL/Home/Drums v2 200, Old/Sky/Drums 180, Old/Sky/Drums old 180`,
		["Sky: Old/Sky/Drums", "Home: Show FINAL/Home/Drums FINAL"],
	],
	[
		"parts that are only called like versions",
		`Home/Gtr 200, Home/Gtr (2) 200, Home/Keys 200, Home/Keys (1) 31, Home/New Piano 200, Home/Piano 200,
		Home/Vox 2 200, Home/Vox V1 200, Home/Vox V2 200, Sky (Gtr 1) 180, Sky (Gtr 2) 180, Sky (BGV V1 High) 180,
		Sky (BGV V2 High) 180`,
		[
			"Home: Home/Gtr (2), Home/Gtr, Home/Keys (1), Home/Keys, Home/New Piano, Home/Piano, Home/Vox 2, Home/Vox V1, Home/Vox V2",
			"Sky: Sky (BGV V1 High), Sky (BGV V2 High), Sky (Gtr 1), Sky (Gtr 2)",
		],
	],
	[
		"a theatre's playbacks",
		"Cue 01 Vorspiel 60, Cue 02 Glocken 30, Cue 03 Telefon 5, Cue 04 Umbau 30, Cue 5 60, Einlass 900",
		[
			"Cue 01 Vorspiel: Cue 01 Vorspiel",
			"Cue 02 Glocken: Cue 02 Glocken",
			"Cue 03 Telefon: Cue 03 Telefon",
			"Cue 04 Umbau: Cue 04 Umbau",
			"Cue 5: Cue 5",
			"Einlass: Einlass",
		],
	],
	[
		"those that are called by a letter",
		"Q1 Preshow 300, Q2 Applause 12, Q2A Rain 33, Q3.5 Bells 20, Q12 Applause 12",
		[
			"Q1 Preshow: Q1 Preshow",
			"Q2 Applause: Q2 Applause",
			"Q2A Rain: Q2A Rain",
			"Q3.5 Bells: Q3.5 Bells",
			"Q12 Applause: Q12 Applause",
		],
	],
	[
		"cues that came between others",
		"Q1A Preset 30, Q1B Rain 60, Q4.1 Bells 45, Q4.2 Sea - Choir 20, Q4.2 Sea - Band 20",
		[
			"Q1A Preset: Q1A Preset",
			"Q1B Rain: Q1B Rain",
			"Q4.1 Bells: Q4.1 Bells",
			"Q4.2 Sea: Q4.2 Sea - Band, Q4.2 Sea - Choir",
		],
	],
	["a single playback", "Home - Live - Backing Track 200", ["Home - Live: Home - Live - Backing Track"]],
	[
		"cues as long as their songs",
		"Home 200, Sky 220, Cue 1 Home 200, Cue 2 Sky 220",
		["Home: Home", "Sky: Sky"],
	],
	[
		"cues that are only spoken",
		"Home 200, Sky 220, Spoken/Cue 1 2, Spoken/Cue 2 3",
		["Home: Home", "Sky: Sky"],
	],
	["cues beside stems", "Home/Drums 200, Home/Bass 200, Cue 1 30, Cue 2 40", ["Home: Home/Bass, Home/Drums"]],
	[
		"guides and clicks that share the number of their song, not its length",
		"01 Home 200, 01 Guide 203, 02 Sky 180, 02 Klick 184, 03 Mer 170",
		["Home: 01 Home", "Sky: 02 Sky", "Mer: 03 Mer"],
	],
	[
		"playbacks with their clicks that are called mixes",
		"Home_Click_Mix1 200, Home_Track_Mix1 200, Sky_Click_Mix1 180, Sky_Track_Mix1 180",
		["Home: Home_Track_Mix1", "Sky: Sky_Track_Mix1"],
	],
	[
		"such a mix that is longer than its click",
		"Home Click Mix1 200, Home Track Mix1 204",
		["Home: Home Track Mix1"],
	],
	[
		"a playback and the one of its acoustic version",
		"Home_Backing Track 200, Home_Click Track 200, Home (Acoustic) Playback 230",
		["Home (Acoustic): Home (Acoustic) Playback", "Home: Home_Backing Track"],
	],
	[
		"stems that leave out the title of their song",
		"Home Drums 200, Home Pad 200, Home Vox 200, Gtr 200, Führungsstimme 200, Click 200",
		["Home: Gtr, Home Drums, Home Pad, Home Vox"],
	],
	[
		"titles that are plurals of what clicks, cues and mixes are called",
		"Cliques 200, Announcers 180, Drums Demos 190, Bass Demos 190, Drums BTS 170, Bass BTS 170",
		[
			"Announcers: Announcers",
			"BTS: Bass BTS, Drums BTS",
			"Demos: Bass Demos, Drums Demos",
			"Cliques: Cliques",
		],
	],
	[
		"the channels of a recorder",
		"Home/CH01 200, Home/CH02 200, Home/CH03 200",
		["Home: Home/CH01, Home/CH02, Home/CH03"],
	],
	[
		"songs from several people in folders that one person has named",
		`01 Home/Home_Drums_master 200, 01 Home/Home_Whale_master 200, 01 Home/Home_Bass_master 200,
		02 Sky/Ann Ode - Drums - Sky 180, 02 Sky/Ann Ode - Bass - Sky 180, 02 Sky/Ann Ode - Vox - Sky 180,
		03 Sea/03 Drums 220, 03 Sea/04 Bass 220`,
		[
			"Home: 01 Home/Home_Bass_master, 01 Home/Home_Drums_master, 01 Home/Home_Whale_master",
			"Sky: 02 Sky/Ann Ode - Bass - Sky, 02 Sky/Ann Ode - Drums - Sky, 02 Sky/Ann Ode - Vox - Sky",
			"Sea: 03 Sea/03 Drums, 03 Sea/04 Bass",
		],
	],
	[
		"acts with their songs, one as two sides",
		"Ann Ode/Home Drums 200, Ann Ode/Home Bass 200, Tom/Sky L 180, Tom/Sky R 180",
		["Home: Ann Ode/Home Bass, Ann Ode/Home Drums", "Sky: Tom/Sky L, Tom/Sky R"],
	],
	[
		"songs that are named in another order than the others",
		"Home - Drums 200, Home - Bass 200, Home - Keys 200, Drums - Sky 180, Bass - Sky 180, Keys - Sky 180",
		["Sky: Bass - Sky, Drums - Sky, Keys - Sky", "Home: Home - Bass, Home - Drums, Home - Keys"],
	],
	[
		"keys that are a single letter, and numbers of titles before them",
		"Home - C 200, Sky - F#m 180, Summer of 69 - D 220",
		["Home: Home - C", "Sky: Sky - F#m", "Summer of 69: Summer of 69 - D"],
	],
	[
		"pads in several keys",
		"Pads/Pad - C 600, Pads/Pad - D 600, Pads/Pad - G 600",
		["Pad (C): Pads/Pad - C", "Pad (D): Pads/Pad - D", "Pad (G): Pads/Pad - G"],
	],
	[
		"a whole mix from Live, and the record beside the stems",
		`Home Main 200, Home Drums 200, Home Bass 200, Home BGV 200,
		Sky/Ann Ode - Sky 180, Sky/Drums 180, Sky/Bass 180, Sky/Keys 180`,
		["Home: Home Bass, Home BGV, Home Drums", "Sky: Sky/Bass, Sky/Drums, Sky/Keys"],
	],
	[
		"a lead vocal that is called like Live's whole mix",
		"Home/Drums 200, Home/Bass 200, Home/Keys 200, Home/Vocals/Main 200, Home/Vocals/BV 200",
		["Home: Home/Bass, Home/Drums, Home/Keys, Home/Vocals/BV, Home/Vocals/Main"],
	],
	[
		"old versions beside new ones",
		`Ann Ode/Home 200, Ann Ode/Home FINAL 201, Tom/Sky FINAL 180,
		Sea/OLD STEMS/Drums 220, Sea/OLD STEMS/Bass 220, Sea/NEW STEMS/Drums 221, Sea/NEW STEMS/Bass 221`,
		["Home: Ann Ode/Home FINAL", "Sea: Sea/NEW STEMS/Bass, Sea/NEW STEMS/Drums", "Sky: Tom/Sky FINAL"],
	],
	[
		"playbacks from a karaoke shop",
		"Home (Karaoke Version) 200, Sky (Karaoke Version) 180",
		["Home: Home (Karaoke Version)", "Sky: Sky (Karaoke Version)"],
	],
	[
		"titles that begin like a count or a take, and end alike",
		"Count On Me 200, Lean on Me 180, Take On Me 220",
		["Count On Me: Count On Me", "Lean on Me: Lean on Me", "Take On Me: Take On Me"],
	],
	[
		"clicks and playbacks that only say what they lack",
		"Home CLICK ONLY 200, Home NO CLICK 200, Sky CLICK ONLY 180, Sky NO CLICK 180",
		["Home: Home NO CLICK", "Sky: Sky NO CLICK"],
	],
	[
		"what a splitter made of records, beside these",
		`Home 200, Home_vocals_split_by_me 200, Home_no_vocals_split_by_me 200,
		Sky 180, Sky_vocals_split_by_me 180, Sky_no_vocals_split_by_me 180`,
		[
			"Home: Home_no_vocals_split_by_me, Home_vocals_split_by_me",
			"Sky: Sky_no_vocals_split_by_me, Sky_vocals_split_by_me",
		],
	],
	[
		"folders for the kinds of stems",
		"Home/Drums/Kick 200, Home/Drums/Snare 200, Home/Music/Bass 200, Home/Music/Piano 200",
		["Home: Home/Drums/Kick, Home/Drums/Snare, Home/Music/Bass, Home/Music/Piano"],
	],
	[
		"a folder for each part, and files that end one after the other",
		"Drums/Home 200, Bass/Home 201, Drums/Sky 180, Bass/Sky 181",
		["Home: Bass/Home, Drums/Home", "Sky: Bass/Sky, Drums/Sky"],
	],
	[
		"playbacks, and vocals that are called after who sings them",
		"Playback/Home 200, Playback/Sky 180, Vocals/Home Anna 201, Vocals/Sky Anna 181",
		["Home: Playback/Home, Vocals/Home Anna", "Sky: Playback/Sky, Vocals/Sky Anna"],
	],
	[
		"a whole mix that is longer than its stems",
		"Stems/Home - Drums 200, Stems/Home - Bass 200, Stems/Home - Keys 200, Mixes/Home 203",
		["Home: Stems/Home - Bass, Stems/Home - Drums, Stems/Home - Keys"],
	],
	[
		"songs whose stems have one name and are counted",
		"Home/BV 1 200, Home/BV 2 200, Sky/Sky BV 1 180, Sky/Sky BV 2 180, Sea 220",
		["Home: Home/BV 1, Home/BV 2", "Sea: Sea", "Sky: Sky/Sky BV 1, Sky/Sky BV 2"],
	],
	[
		"an act that signs its files",
		`Ann Ode/Home - Ann Ode - Drums 200, Ann Ode/Home - Ann Ode - Bass 200, Ann Ode/Sky - Ann Ode - Drums 180,
		Ann Ode/Sky - Ann Ode - Bass 180`,
		[
			"Home: Ann Ode/Home - Ann Ode - Bass, Ann Ode/Home - Ann Ode - Drums",
			"Sky: Ann Ode/Sky - Ann Ode - Bass, Ann Ode/Sky - Ann Ode - Drums",
		],
	],
	[
		"a song in two keys that is called by a number",
		"22 (Karaoke) 200, 22 (Karaoke) (-2) 200, Home (Karaoke) 180",
		["22 (Karaoke) (-2): 22 (Karaoke) (-2)", "22 (Karaoke): 22 (Karaoke)", "Home: Home (Karaoke)"],
	],
	[
		"dances that were cut to one length",
		"Ballet Waltz 90, Ballet Drum Battle 90, Ballet Rumba Playback 90, Ballet Intro 90",
		[
			"Drum Battle: Ballet Drum Battle",
			"Intro: Ballet Intro",
			"Rumba: Ballet Rumba Playback",
			"Waltz: Ballet Waltz",
		],
	],
	[
		"a title that repeats another",
		"Holy Drums 200, Holy Bass 200, Holy Holy Drums 240, Holy Holy Bass 240",
		["Holy: Holy Bass, Holy Drums", "Holy Holy: Holy Holy Bass, Holy Holy Drums"],
	],
	[
		"show cues, one of them with stems",
		"Cue 5 180, Cue 7 Drums 200, Cue 7 Bass 200",
		["Cue 5: Cue 5", "Unknown Song: Cue 7 Bass, Cue 7 Drums"],
	],
	[
		"songs whose numbers and act stand before the stem",
		`01 The Lanterns Drums Home 200, 01 The Lanterns Bass Home 200, 01 The Lanterns Vox Home 200,
		02 The Lanterns Drums Sky 180, 02 The Lanterns Bass Sky 180, 02 The Lanterns Vox Sky 180, Sea/Drums 220,
		Sea/Bass 220`,
		[
			"Home: 01 The Lanterns Bass Home, 01 The Lanterns Drums Home, 01 The Lanterns Vox Home",
			"Sky: 02 The Lanterns Bass Sky, 02 The Lanterns Drums Sky, 02 The Lanterns Vox Sky",
			"Sea: Sea/Bass, Sea/Drums",
		],
	],
	[
		"the timecode of each song",
		"Home 200, Sky 180, Timecode 01-00-00-00 200, Timecode 02-00-00-00 180",
		["Home: Home", "Sky: Sky"],
	],
	[
		"the instruments of a folk band",
		"Home Zither 200, Home Quetschn 200, Home Hackbrett 200, Sky 180",
		["Home: Home Hackbrett, Home Quetschn, Home Zither", "Sky: Sky"],
	],
])("%s", (_, files, songs) => {
	expect(songsOf(files, "wav")).toEqual(songs);
	expect(songsOf(files, "mp3")).toEqual(songs);
});

test("an MP3 stays with the WAV stems of its folder", () => {
	const stems = ["Drums.wav", "Bass.wav", "Keys.wav", "Whistling.mp3"];
	expect(importSongs(Object.fromEntries(stems.map((stem) => [`/Shows/Home/${stem}`, 200])))).toHaveLength(1);
});

test("pieces that were all cut to one length are no stems", () => {
	const titles =
		"Abend Birne Chaussee Dach Eisvogel Fernweh Glut Hafen Irrlicht Jahrmarkt Kirschholz Laterne".split(" ");
	const files = titles.map((title, index) => [`/Dance/${title}.wav`, 90 + index / 100]);
	expect(importSongs(Object.fromEntries(files))).toHaveLength(titles.length);
});

test("every file of some hundred made-up deliveries plays once, in its own song", () => {
	const wrong = Array.from({ length: 600 }, (_, number) => {
		const delivery = makeDelivery(number);
		const [fault] = findFaults(delivery, importSongs(delivery.lengths));
		return fault ? [`${number}, called "${delivery.way}": ${fault}`] : [];
	}).flat();
	// Some names could mean either.
	expect(wrong.length, wrong.join("\n")).toBeLessThan(6);
});
