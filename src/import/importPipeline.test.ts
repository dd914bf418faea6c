import { expect, test } from "vitest";
import type { HeaderMetadata } from "./fileRecords.ts";
import { runImportPipeline } from "./importPipeline.ts";

/** A song as a person would enter it: its title, where its files lie, and which role each file has. */
type Song = [title: string, folder: string, files: Record<string, string>];

const SONG_FOLDERS: Song[] = [
	[
		"Feuerwerk",
		"01 - Feuerwerk_128bpm_Em",
		{
			Drums: "0001 1-Kick, 0002 2-Snare",
			Bass: "0003 3-Synth Bass",
			Guitars: "0004 4-Leadgitarre",
			"Main Vocals": "0005 5-Hauptstimme",
			Click: "Klick",
			LTC: "Timecode 25fps",
		},
	],
	[
		"Weiße Nächte",
		"02 - Weiße Nächte (92 BPM)/WAV 24bit",
		{
			Drums: "Drums.L, Drums.R",
			Bass: "Bass_bip",
			Keys: "Streicher, Klavier",
			MidHighs: "Bläser",
			"Backing Vocals": "Chor 1, Chor 2",
			"Main Vocals": "LV",
			"Guide Vocals": "Ansage",
		},
	],
	[
		"Rescue Me",
		"03 - Rescue Me",
		{
			Drums: "Rescue Me_Kick, Rescue Me_OH L",
			MidHighs: "Rescue Me_Accordion",
			Keys: "Rescue Me_Staccato Strings",
			"Main Vocals": "Rescue Me_Vocals",
			Click: "Rescue Me_Click",
		},
	],
	[
		"Kids",
		"04 - Kids",
		{
			Drums: "DRUMS, PERC",
			Bass: "BASS",
			Guitars: "EG 1, EG 2, AG",
			Keys: "KEYS, PADS",
			"Backing Vocals": "BGVS",
			Click: "CLICK TRACK",
			"Guide Vocals": "GUIDE",
		},
	],
	[
		"Home",
		"05 - Home/Multitracks",
		{
			Drums: "Home 1-Kick",
			Bass: "Home 2-Bass",
			MidHighs: "Home 3-Juno, Home 4-Wobble",
			"Main Vocals": "Home 5-LV DBL",
		},
	],
	["Home Again", "06 - Home Again", { Drums: "Kick, Snare", Bass: "Bass", MidHighs: "Audio 1_03" }],
	["7 Years", "07 - 7 Years", { Drums: "Kick-240305_1530", "Main Vocals": "Vox-240305_1530" }],
	[
		"Guide Me Home",
		"08 - Guide Me Home [120]",
		{
			Drums: "Guide Me Home - Kick",
			"Main Vocals": "Guide Me Home - Vocals",
			"Guide Vocals": "Guide Me Home - Cue",
		},
	],
	[
		"Click Boom",
		"09 - Click Boom",
		{ Drums: "Click Boom Kick", Bass: "Click Boom 808", Click: "Click Boom Click" },
	],
	[
		"Tom & Jerry & Co.",
		"10 - Tom & Jerry & Co.",
		{
			Drums: "Drums/Kick In, Drums/Kick Out, Drums/Take 3",
			"Main Vocals": "Vocals/Lead, Vocals/Verse 2",
			"Backing Vocals": "Vocals/BGV Hi",
		},
	],
	[
		"Night Drive",
		"11 - Night Drive F#m",
		{
			Drums: "01_Kick, 02_Snare, 03_HH, 04_Room L",
			Bass: "05_Bass DI, 06_Dirty Bass",
			Guitars: "07_Gtr L 2, 08_Wide Gtr R",
			Keys: "09_Juno Pad 1, 10_Juno Pad 2",
			MidHighs: "11_Prophet 5, 12_Fat Something",
			"Main Vocals": "13_LV",
		},
	],
	["Copper Sky", "12 - Copper Sky", { Drums: "CS_Drums", Bass: "CS_Bass", "Main Vocals": "CS_Lead Vox" }],
	["Intro", "13 - Intro", { "Backing Track": "Zuspieler", LTC: "SMPTE" }],
	[
		"99 Luftballons",
		"14 - 99 Luftballons",
		{ Drums: "Schlagzeug", Guitars: "E-Git L, E-Git R", Keys: "Orgel" },
	],
	["Here I Am", "15 - Here I Am Am 98bpm", { Drums: "Kick#01, Snare#01", Bass: "Sub#01" }],
	["Bass Down Low", "16 - Bass Down Low", { Drums: "Beat", Bass: "808s", "Main Vocals": "Main Vox" }],
	["Medley 1", "17 - Medley 1", { Drums: "Drums", Bass: "Bass" }],
	["Medley 2", "18 - Medley 2", { Drums: "Drums", Bass: "Bass" }],
	["What's Up?", "19 - What's Up?", { Drums: "What's Up? Drums", Guitars: "What's Up? Acoustic Gtr" }],
	["Solo", "20 - Solo", { Drums: "Drumloop", Bass: "Kontrabass", MidHighs: "Sax" }],
	[
		"Mr. Sandmann",
		"21 - Mr. Sandmann (Stems)",
		{ Drums: "Snare Top, Snare Btm", "Backing Vocals": "Harmony 1" },
	],
	["Drum Song", "22 - Drum Song", { Drums: "Toms", MidHighs: "Marimba" }],
	["Bass Song", "23 - Bass Song", { Bass: "Bass Amp", "Main Vocals": "Gesang" }],
	["1979", "24 - 1979", { Drums: "1979 Drums", Bass: "1979 Bass", Guitars: "1979 Gtr Clean" }],
	["Ночь", "25 - Ночь", { Drums: "Kick", FX: "Riser" }],
];

const FLAT_FOLDER: Song[] = [
	["Night Drive", "", { Drums: "01_Night Drive_120bpm_Am_Kick In", Bass: "01_Night Drive_120bpm_Am_Bass" }],
	[
		"Let Me In",
		"",
		{
			Drums: "02_Let Me In_98bpm_C_Kick In",
			Guitars: "02_Let Me In_98bpm_C_Gtr L 2",
			MidHighs: "02_Let Me In_98bpm_C_Wobble",
		},
	],
	[
		"Spirit Guide",
		"",
		{ Drums: "03_Spirit Guide_Drums", Bass: "03_Spirit Guide_Bass", Click: "03_Spirit Guide_Click" },
	],
	["Home", "", { Drums: "04 Home Kick", "Main Vocals": "04 Home Vocals", "Backing Vocals": "04 Home BGV" }],
	[
		"Home Again",
		"",
		{ Drums: "05 Home Again Kick", Bass: "05 Home Again Sub", Keys: "05 Home Again Warm Pad" },
	],
	[
		"Copper Sky",
		"",
		{ Drums: "06_CopperSky-DRUMS", Bass: "06_CopperSky-BASS", "Main Vocals": "06_CopperSky-LeadVox" },
	],
	[
		"Major Tom",
		"",
		{ Drums: "07 Major Tom Kick", Guitars: "07 Major Tom Lead Gtr", Click: "07 Major Tom Klick" },
	],
	["Am Fenster", "", { Drums: "08 Drums - Am Fenster", Keys: "08 Strings - Am Fenster" }],
	["Stay High", "", { "Backing Track": "09 Stay High Playback", Click: "09 Stay High Click" }],
	["Über Nacht", "", { Drums: "10_Über_Nacht_Schlagzeug", "Main Vocals": "10_Über_Nacht_Gesang" }],
];

const headerOf = (path: string, durationSeconds: number): HeaderMetadata => ({
	path,
	format: "WAV",
	sampleRate: 48000,
	channels: 2,
	bitDepth: 24,
	durationSeconds,
	fileSizeBytes: 52_272_044,
	readable: true,
	embeddedTempo: null,
	source: "header_fast",
	bytesRead: 44,
});

const pathsOf = (root: string, songs: Song[]): string[] =>
	songs.flatMap(([, folder, roles]) =>
		Object.values(roles).flatMap((files) =>
			files.split(", ").map((file) => [root, folder, `${file}.wav`].filter(Boolean).join("/")),
		),
	);

/** The setlist that an import gives, in the form of the tables above. */
function setlist(root: string, ...input: Parameters<typeof runImportPipeline>) {
	return runImportPipeline(...input).songs.map(({ title, stems }) => {
		const roles: Record<string, string[]> = {};
		for (const { detectedRole, filePath } of stems) {
			const list = roles[detectedRole] ?? [];
			roles[detectedRole] = [...list, filePath.slice(root.length + 1, -".wav".length)].sort();
		}
		return { title, roles };
	});
}

const expected = (songs: Song[]) =>
	songs.map(([title, folder, roles]) => ({
		title,
		roles: Object.fromEntries(
			Object.entries(roles).map(([role, files]) => [
				role,
				files
					.split(", ")
					.map((file) => [folder, file].filter(Boolean).join("/"))
					.sort(),
			]),
		),
	}));

test.each([
	["one folder per song", SONG_FOLDERS],
	["one flat folder", FLAT_FOLDER],
])("%s becomes the setlist that a person would write", (_, songs) => {
	const folder = "/Users/anna/Desktop/Tour 2024";
	expect(setlist(folder, pathsOf(folder, songs).reverse())).toEqual(expected(songs));

	const extractRoot = "/Users/anna/Shows/Tour/GigLoom/tmp/zip-imports/zip_1714557600000_a1b2c3";
	const archives = [{ zipPath: "/Users/anna/Downloads/Tour 2024.zip", extractRoot }];
	expect(setlist(extractRoot, pathsOf(extractRoot, songs), new Map(), { archives })).toEqual(expected(songs));
});

/** How bands and studios name the stems of a show. */
const NAMINGS = [
	"{nr} - {song}/{stem}",
	"{song} 128bpm Am/{channel}_{stem}",
	"{song}-128bpm-Am/{stem}",
	"Ann Ode - {song}/Ann Ode - {song} - {stem}",
	"Tonwerk_{song}_Stems/Tonwerk_{song}_{stem}_48k24b",
	"{song}/Stems/{stem}_mastered",
	"{song}/Ann_Ode_{song}({stem}_Custom_Backing_Track)",
	"{song} Projekt/Bounces/{stem}_bip",
	"1-{nr} {song}/{stem}",
	"{stem}/{song}",
	"{song} - {stem}",
	"{nr}-{channel} {song} - {stem}",
	"{nr}_{song}_{stem}_v2",
	"Ann Ode - {song} ({stem})",
	"{song} - Am - {stem}",
	"{song}_128_Am_{stem}",
	"240305_{song}_{stem}_MST",
	"{song}_{stem}_StudioNord",
	"{song} - {stem} (mastered)",
	"{stem} - {song}",
	"{stem}_{song}",
	"{song}/{stem} {song}",
];

test.each(NAMINGS)("%s", (naming) => {
	const titles = ["Copper Sky", "Drum Song", "Haus Am See", "Major Tom", "Weiße Nächte"];
	const stems = {
		Drums: "Hihats, Perkussion",
		Bass: "E-Bass",
		Guitars: "Gtr L",
		"Main Vocals": "Gesang",
		"Backing Vocals": "Back Vox, 2. Stimme",
		Master: "Gesamtmix",
		Click: "CLK, Klicks",
		LTC: "Time Code",
		"Guide Vocals": "Einzaehler",
	};
	const nameFiles = (song: string) =>
		Object.entries(stems).map(([role, names], index) => {
			const parts: Record<string, string> = {
				song,
				nr: `0${titles.indexOf(song) + 1}`,
				channel: `0${index + 1}`,
			};
			const nameFile = (stem: string) =>
				naming.replace(/\{(\w+)\}/g, (_, part: string) => parts[part] ?? stem);
			return [role, names.split(", ").map(nameFile).join(", ")];
		});
	const songs = titles.map((title): Song => [title, "", Object.fromEntries(nameFiles(title))]);
	const found = setlist("/Volumes/SSD/Tour", pathsOf("/Volumes/SSD/Tour", songs));
	expect(found.sort((a, b) => (a.title < b.title ? -1 : 1))).toEqual(expected(songs));
});

test.each<[string, string, string[]]>([
	[
		"an unknown word in a song folder",
		"Night Drive/Kick, Night Drive/Gtr, Home/Kick, Home/Blurb",
		["Home", "Night Drive"],
	],
	[
		"finished songs",
		"Mixes/Major Tom, Mixes/Kids, Mixes/Guide Me Home, Mixes/Home, Mixes/Intro, Mixes/Sky, Mixes/Original Sin",
		["Guide Me Home", "Home", "Intro", "Kids", "Major Tom", "Original Sin", "Sky"],
	],
	["folders by role", "Show/Drums/Home, Show/Bass/Home, Show/Drums/Sky, Show/Bass/Sky", ["Home", "Sky"]],
	[
		"an artist",
		"X/Ann Ode - Home - Kick, X/Ann Ode - Home - LV, X/Ann Ode - Sky - Kick, X/Ann Ode - Sky - LV",
		["Home", "Sky"],
	],
	["songs by number", "X/04. Adlibs, X/04. Lead Vox 2, X/05. Drums, X/05. Bass", ["04", "05"]],
	["a tempo at the end", "X/Kick_Home_95, X/LV_Home_95, X/Kick_Sky_128, X/LV_Sky_128", ["Home", "Sky"]],
	["a tempo without a unit", "X/Home_95_Kick, X/Home_95_LV, X/Sky_128_Kick, X/Sky_128_LV", ["Home", "Sky"]],
	[
		"songs called like stems",
		"Noise/Kick, Noise/Bass, Kids/Kick, Kids/Bass, Sky/Kick",
		["Kids", "Noise", "Sky"],
	],
	[
		"what stands in brackets",
		"X/Home (Abba Cover) Kick, X/Home (Abba Cover) LV, X/Sky (Queen Cover) Kick, X/Sky (Queen Cover) LV",
		["Home (Abba Cover)", "Sky (Queen Cover)"],
	],
	[
		"numbers that are titles",
		"4Minutes/Kick, 7 Years/Kick, Home/Kick, Sky/Kick",
		["4Minutes", "7 Years", "Home", "Sky"],
	],
	[
		"odd stem names after a dash",
		"X/Home - Kick, X/Home - Big Ending, X/Sky - LV, X/Sky - Swirl",
		["Home", "Sky"],
	],
	["recorded channels", "Home/CH01_Kick, Home/CH02_Vox, Sky/CH01_Kick, Sky/CH02_Vox", ["Home", "Sky"]],
	[
		"sections among songs",
		"X/00 Intro Pad, X/00 Intro Kick, X/01 Home Kick, X/01 Home LV, X/02 Sky Kick, X/02 Sky LV",
		["Intro", "Home", "Sky"],
	],
	[
		"titles that sound like stems",
		"X/Kids - Kick, X/Kids - Bass, X/Stay - Kick, X/Stay - LV, X/Stay High - Kick, X/Stay High - LV",
		["Kids", "Stay", "Stay High"],
	],
	[
		"numbers that part songs",
		"X/1_Medley_1_Kick, X/1_Medley_1_LV, X/2_Medley_2_Kick, X/2_Medley_2_LV",
		["Medley 1", "Medley 2"],
	],
	["a number in folder and file", "05 99 Balloons/99 Balloons Kick, 06 Sky/Kick", ["99 Balloons", "Sky"]],
	["an intro for each set", "A/Intro/Kick, A/Intro/LV, B/Intro/Kick, B/Intro/LV", ["Intro", "Intro"]],
	["one song from two studios", "A/Home/LV, B/Home/Kick", ["Home"]],
	[
		"a German Am beside a key",
		"X/Haus Am See LV, X/Haus Am See Bass, X/Home Am LV, X/Home Am Bass",
		["Haus Am See", "Home"],
	],
	[
		"an artist in capitals and underscores",
		"X/AnnOde_BurnDown_Kick, X/AnnOde_BurnDown_LV, X/AnnOde_Sky_Kick, X/AnnOde_Sky_LV",
		["Burn Down", "Sky"],
	],
	["a misspelled stem", "Fire/Fire_Kick, Fire/Fire_LV, Fire/Fier_Bass", ["Fire"]],
	["shortened titles", "1. Wildfire/WF Kick, 1. Wildfire/WF LV, 1.5 Solo/Kick", ["Wildfire", "Solo"]],
	["umlauts that a Mac has split", "Übermut/Kick, Übermut/LV".normalize("NFD"), ["Übermut"]],
	["timecode by its hour", "X/Home LTC-0100, X/Home Kick, X/Home LV, X/Sky Kick, X/Sky LV", ["Home", "Sky"]],
	["other languages", "Home/Basse, Home/Voix, Mer/Basse, Mer/Voix, Sky/Basse", ["Home", "Mer", "Sky"]],
	["a stem before its song", "X/Kick (Home), X/LV (Home), X/Kick (Sky), X/LV (Sky)", ["Home", "Sky"]],
	[
		"folders of studio programs",
		"Home Project/Samples/Processed/Consolidate/Kick, Mer_STEMS_48k24b/Kick, Song 02 - Sky (B) 90bpm/Kick",
		["Home", "Mer", "Sky"],
	],
	["the next song on the same disk", "/Volumes/SSD/Kick, /Volumes/SSD/Bass", ["Unbekannter Song"]],
	[
		"finished songs that are called like stems",
		"X/Harmony, X/Harmony Click, X/Strings, X/Strings Click",
		["Harmony", "Strings"],
	],
	[
		"a title of several words behind the stem",
		"X/Kick Broken Strings, X/Bass Broken Strings, X/Kick Home, X/Bass Home, X/Kick Night Drive, X/Bass Night Drive, X/Night Drive",
		["Broken Strings", "Home", "Night Drive"],
	],
	[
		"a playback with its click",
		"Home/Playback, Home/Playback Klick, Sky/Playback, Sky/Playback Klick",
		["Home", "Sky"],
	],
	[
		"decades",
		"X/80er Medley Kick, X/80er Medley LV, X/90er Medley Kick, X/90er Medley LV, X/Home Kick, X/Home LV",
		["80er Medley", "90er Medley", "Home"],
	],
	["a song alone", "X/Über den Wolken", ["Über den Wolken"]],
	[
		"playbacks and stems of one song",
		"X/Home - Mix, X/Home - Playback, X/Home - Sample 2, X/Home - Bass",
		["Home"],
	],
	["a song beside one of its stems", "X/Night Drive, X/Night Drive Drums", ["Night Drive"]],
	[
		"a Spanish band",
		"Casa/Batería, Casa/Bajo, Casa/Guitarra, Casa/Voz, Casa/Coros, Casa/Teclado, Casa/Cuerdas, Casa/Metales, Casa/Claqueta",
		["Casa"],
	],
	[
		"folders below those of the songs",
		"Home/PRINTS/Kick, Mer/Bounces/Kick, Sky/Consolidated/Kick",
		["Home", "Mer", "Sky"],
	],
	[
		"numbers that stick to the title",
		"X/01Home_Kick, X/01Home_LV, X/10Sky_Kick, X/10Sky_LV",
		["Home", "Sky"],
	],
	[
		"finished songs beside folders",
		"X/Home/Kick, X/Home/LV, X/Kids, X/Sky/Kick, X/Sky/LV, X/Strings",
		["Home", "Kids", "Sky", "Strings"],
	],
	[
		"folders that are called like stems",
		"X/Home/Kick, X/Lead/Kick, X/Lead/Bass, X/Sky/Kick, X/Strings/Kick, X/Strings/Strings",
		["Home", "Lead", "Sky", "Strings"],
	],
	[
		"numbers among other titles",
		"X/7 - Kick, X/7 - LV, X/22 - Kick, X/22 - LV, X/Home - Kick, X/Home - LV, X/Sky - Kick, X/Sky - LV, X/Mer - Kick, X/Mer - LV",
		["7", "22", "Home", "Mer", "Sky"],
	],
	[
		"versions",
		"X/Home FINAL v2, X/Sky v1.2, X/Mer v1, X/Mer v2, X/The Grand Final",
		["Home", "Mer v1", "Mer v2", "Sky", "The Grand Final"],
	],
	[
		"a number before nothing but a bracket",
		"Nr. 3 - Sky/Kick, Nr. 3 (Reprise)/Kick, Nr. 8 - Mer/Kick, Nr. 8 (Reprise)/Kick, Nr. 9 [Reprise]/Kick",
		["Sky", "Nr. 3 (Reprise)", "Mer", "Nr. 8 (Reprise)", "Nr. 9 [Reprise]"],
	],
	["a slash that a Mac keeps as a colon", "AC:DC/Kick, AC:DC/LV, Sky: Live/Kick", ["AC/DC", "Sky: Live"]],
])("titles: %s", (_, files, titles) => {
	const { songs } = runImportPipeline(files.split(", ").map((file) => `${file}.wav`));
	expect(songs.map(({ title }) => title)).toEqual(titles);
});

test.each([
	[
		"titles that hold stems' names",
		{ "X/Air Guitar": 180, "X/Count on Me": 190, "X/Home": 200, "X/Piano Man": 210 },
		["Air Guitar", "Count on Me", "Home", "Piano Man"],
	],
	[
		"one song on several evenings",
		{ "Bonn/Home": 180, "Bonn/Kids": 200, "Bonn/Sky": 220, "Ulm/Home": 180, "Ulm/Kids": 200, "Ulm/Sky": 220 },
		["Home", "Kids", "Sky", "Home", "Kids", "Sky"],
	],
])("songs by their lengths: %s", (_, lengths, titles) => {
	const headers = Object.entries(lengths).map(([name, seconds]) => headerOf(`${name}.wav`, seconds));
	const paths = headers.map(({ path }) => path);
	const { songs } = runImportPipeline(paths, new Map(headers.map((header) => [header.path, header])));
	expect(songs.map(({ title }) => title)).toEqual(titles);
});

test.each([
	"/Users/anna/Library/Mobile Documents/com~apple~CloudDocs",
	"/Users/anna/Library/Mobile Documents/com~apple~CloudDocs/Desktop",
	"/Users/anna/Library/CloudStorage/GoogleDrive-anna@example.com/Meine Ablage",
	"/Users/anna/Dropbox (Band)",
	"C:/Users/anna/OneDrive - Band/Dokumente",
	"G:/My Drive",
])("%s names no song, but its folders do", (place) => {
	const { songs } = runImportPipeline([`${place}/Kick.wav`, `${place}/Home/Kick.wav`]);
	expect(songs.map(({ title }) => title).sort()).toEqual(["Home", "Unbekannter Song"]);
});

test("top-level files of archives take their names, and their places in the list", () => {
	const unpacked = "C:\\Show\\GigLoom\\tmp\\zip-imports";
	const archives = ["03 Night Drive (Stems)", "Home-Ann Ode-E-68bpm", "Stems"].map((name, index) => ({
		zipPath: `C:\\Downloads\\${name}.zip`,
		extractRoot: `${unpacked}\\zip_${9 - index}_ab`,
	}));
	const paths = archives.flatMap(({ extractRoot }) => [
		`${extractRoot}\\Bass.wav`,
		`${extractRoot}\\Kick.wav`,
	]);
	const { songs } = runImportPipeline(paths, new Map(), { archives });
	expect(songs).toMatchObject(
		["Night Drive", "Home-Ann Ode", "Unbekannter Song"].map((title) => ({
			title,
			stems: [{ originalFileName: "Bass.wav" }, { originalFileName: "Kick.wav" }],
		})),
	);
});

test("the result counts, describes and leaves out", () => {
	const paths = ["Show/Click.wav", "Show/Home 98bpm Am/Kick.wav", "Show/Home 98bpm Am/Klick.wav"];
	const others = [
		"Show/Home 98bpm Am/._Kick.wav",
		"__MACOSX/Show/._Kick.wav",
		"Show/notes.txt",
		"Show/Home.mid",
	];
	const header = headerOf(paths[1] ?? "", 181.5);
	const result = runImportPipeline([...paths, ...others], new Map([[header.path, header]]));
	expect(result).toMatchObject({ songCandidateCount: 1, technicalFileCount: 2, warnings: [], errors: [] });
	expect(result.songs.map(({ songName }) => songName)).toEqual(["home", "Technical"]);
	expect(result.arrangementBySong.get("home")).toMatchObject({ isPlaybackBundle: true, hasClick: true });
	expect(result.songs[0]?.stems).toMatchObject([
		{ durationSeconds: 181.5, sampleRate: 48000, readable: true, detectedBpm: 98, detectedKey: "Am" },
		{
			durationSeconds: 0,
			sampleRate: null,
			readable: false,
			analysisStatus: "estimated",
			itemKind: "technical_stem",
		},
	]);
});

test.each<[string, string, number | null, string | null]>([
	["NightDrive_128_Am_Drums", "Night Drive", 128, "Am"],
	["NightDrive-128-Am-Drums", "Night Drive", 128, "Am"],
	["Home-C-Drums", "Home", null, null],
	["Home/Home.Kick.83.5BPM", "Home", 83.5, null],
	["Home/Kick 1A", "Home", null, null],
	["Home/Home 8A 128 Kick", "Home", 128, "Am"],
	["Summer of 69 120 BPM", "Summer of 69", 120, null],
	["Home 95-128 BPM", "Home", 128, null],
])("%s is '%s' at %s BPM in %s", (path, title, bpm, key) => {
	const [song] = runImportPipeline([`${path}.wav`]).songs;
	expect(song).toMatchObject({ title, stems: [{ detectedBpm: bpm, detectedKey: key }] });
});

test.each([
	["Home - Kick, Home - Bass", "song_dash_role"],
	["Home Kick, Home Bass", "generic_filename"],
	["Kick Home, Bass Home, Kick Sky, Bass Sky", "role_prefix_song"],
	["Home/Kick, Home/Bass", "parent_folder"],
	["Kick, Bass", "unknown_fallback"],
])("what gave the titles of %s: %s", (files, pattern) => {
	const { stems } = runImportPipeline(files.split(", ").map((file) => `/Volumes/SSD/${file}.wav`));
	expect(new Set(stems.map(({ detectedPattern }) => detectedPattern))).toEqual(new Set([pattern]));
});

test("a number that all stems of a song share is its tempo", () => {
	const temposOf = (paths: string) =>
		runImportPipeline(paths.split(", ").map((path) => `${path}.wav`)).stems.map(
			({ detectedBpm }) => detectedBpm,
		);
	expect(temposOf("X/Home - 128 - Kick, X/Home - 128 - Vox, X/Sky Am 95 Kick, X/Sky Am 95 Vox")).toEqual([
		128, 128, 95, 95,
	]);
	expect(temposOf("Home/Kick 112, Home/Juno 106")).toEqual([null, null]);
	expect(temposOf("X/Home_80s_Kick, X/Home_80s_Vox")).toEqual([null, null]);
});

test.each([
	["Home Kick, Home Bass, Home Vox, Home", "Master"],
	["Stems/Kick, Stems/Bass, Stems/Vox, Stems/Home (Mastered)", "Master"],
	["Home Kick, Home Bass, Home Vox, Home Swirl", "MidHighs"],
	["Home Kick, Home Vox, Home", "MidHighs"],
	["Home 95/Kick, Home 95/Bass, Home 95/Vox, Home 95/Home", "Master"],
	["Kick, Bass, Vox, Drums/Home", "Drums"],
	["Home (Kick), Home (Bass), Home (Vox), Home (808)", "Bass"],
	["Home Playback, Home", "Master"],
	["Home Click, Home Guide, Home Vox, Sky Click, Sky Guide, Sky Vox", "Main Vocals"],
	["Home Sopran, Home Tenor, Home Alt", "Backing Vocals"],
	["Playback/Sky, Playback/Mer, Klick/Sky, Klick/Mer", "Click"],
	["Playbacks mit Klick/Sky, Playbacks mit Klick/Mer", "Backing Track"],
])("of %s, the last is %s", (files, role) => {
	const names = files.split(", ").map((name) => `Home/${name}.wav`);
	const stem = runImportPipeline(names).stems.find(({ filePath }) => filePath === names.at(-1));
	expect(stem?.detectedRole).toBe(role);
});

test("of files in several formats the best one plays, unless it is damaged", () => {
	const paths = [
		"X/Kids.mp3",
		"X/Kids.wav",
		"X/Sky.flac",
		"X/Sky.mp3",
		"X/Eis.m4a",
		"X/Eis.ogg",
		"MP3/Home.mp3",
		"WAV/Home.wav",
		"X/Mer.mp3",
		"X/Mer.wav",
	];
	const damaged = { ...headerOf("X/Mer.wav", 0), readable: false, analysisStatus: "failed" };
	const { songs } = runImportPipeline(paths, new Map([[damaged.path, damaged]]));
	const ignored = songs.flatMap(({ stems }) =>
		stems.filter(({ reviewStatus }) => reviewStatus === "ignored"),
	);
	expect(ignored.map(({ filePath }) => filePath).sort()).toEqual([
		"MP3/Home.mp3",
		"X/Eis.m4a",
		"X/Kids.mp3",
		"X/Sky.mp3",
	]);
});

test("a number before a voice counts files or voices", () => {
	const roleOf = (paths: string) =>
		runImportPipeline(paths.split(", ")).stems.find(({ filePath }) => filePath.includes("2. Stimme"))
			?.detectedRole;
	expect(roleOf("Home/1. Bass.wav, Home/2. Stimme.wav, Home/3. Klavier.wav")).toBe("Main Vocals");
	expect(roleOf("Home/Bass.wav, Home/Stimme.wav, Home/2. Stimme.wav")).toBe("Backing Vocals");
});

test("a title has no key", () => {
	const keyOf = (path: string) => runImportPipeline([path]).stems[0]?.detectedKey;
	const paths = ["Haus Am See/Kick", "Haus Am See Am/Kick", "X/Here I Am Kick", "X/Haus_Am_See_Kick"];
	expect(paths.map((path) => keyOf(`${path}.wav`))).toEqual([null, "Am", null, null]);
	const inTwoKeys = runImportPipeline(["X/Home (Am).wav", "X/Home (Bm).wav"]).stems;
	expect(inTwoKeys.map(({ detectedKey }) => detectedKey)).toEqual(["Am", "Bm"]);
	// As disks of Macs hold it.
	expect(keyOf("Über Es/Kick.wav".normalize("NFD"))).toBeNull();
});

test("the user is asked about songs that nothing but a length tells", () => {
	const confidenceOf = (names: string) => {
		const headers = names.split(", ").map((name) => headerOf(`Home/${name}.wav`, 200));
		const { songs } = runImportPipeline(
			headers.map(({ path }) => path),
			new Map(headers.map((header) => [header.path, header])),
		);
		return songs.map(({ title, confidence }) => `${title} ${confidence}`);
	};
	expect(confidenceOf("Track 01, Track 02, Click")).toEqual(["Home yellow"]);
	expect(confidenceOf("Track 01, Track 02, Kick")).toEqual(["Home green"]);
	expect(confidenceOf("Track 01, Click")).toEqual(["Home green"]);
});

test("known songs give their titles to the stems that name them", () => {
	const knownSongs = [{ title: "Sky" }, { title: "Copper Sky", aliases: ["Kupfer"] }];
	const paths = ["X/Copper Sky Drums.wav", "X/Kupfer Bass.wav"];
	const { songs } = runImportPipeline(paths, new Map(), { knownSongs });
	expect(songs).toMatchObject([{ songName: "Copper Sky", stems: [{ knownSongId: "known_2" }, {}] }]);
});
