import { expect, test } from "vitest";
import { importSongs } from "../../../test/importedSongs.ts";
import { twoDigits } from "../../core/text.ts";
import { planImportMerge } from "./importedSongs.ts";
import { createSetlistSong } from "./setlistSong.ts";
import { coveredMixes, stemsInMix } from "./songMix.ts";

test("songs have their title as written, their music, and what click and names tell of them", () => {
	const songs = importSongs({
		"/Show/Timecode.wav": 3600,
		"/Show/10 - Weiße Nächte 3-4 (92 BPM)/Klick.wav": 201.5,
		"/Show/10 - Weiße Nächte 3-4 (92 BPM)/Schlagzeug.wav": 200,
		"/Show/10 - Weiße Nächte 3-4 (92 BPM)/Chor.wav": 201.5,
		"/Show/2 - Tom & Jerry/Tom & Jerry_Am_Kick.wav": 181,
		"/Show/2 - Tom & Jerry/Tom & Jerry_Am_Pads.wav": 181,
		"/Show/2 - Tom & Jerry/notes.txt": 0,
		"/Show/3 - Ansagen/Klick.wav": 10,
		"/Show/Regen_6-8_Kick.wav": 190,
		"/Show/Regen_6-8_Bass.wav": 190,
	});
	const music = songs.map(({ stems, ...song }) => ({
		...song,
		stems: stems.map(({ fileName, role }) => `${fileName}: ${role}`),
	}));
	expect(music).toMatchObject([
		{
			name: "Tom & Jerry",
			durationSeconds: 181,
			bpmHint: null,
			keyHint: "Am",
			groupConfidence: "green",
			stems: ["Tom & Jerry_Am_Kick.wav: Drums", "Tom & Jerry_Am_Pads.wav: Keys"],
		},
		{ name: "Regen", timeSignature: "6/8" },
		{
			name: "Weiße Nächte",
			timeSignature: "3/4",
			durationSeconds: 201.5,
			bpm: null,
			bpmHint: 92,
			groupConfidence: "yellow",
			groupHints: [{ code: "length_outlier" }],
			stems: ["Chor.wav: Backing Vocals", "Schlagzeug.wav: Drums"],
		},
	]);
});

test("nothing that leads the band plays, and no song sounds twice", () => {
	const describe = (files: string[]) => {
		const [song] = importSongs(
			Object.fromEntries(files.map((file) => [`/Users/anna/Desktop/Stems/${file}.wav`, 180])),
		);
		const stems = song?.stems.map(
			(stem) => `${stem.fileName} ${stem.role}${coveredMixes(song).includes(stem) ? " muted" : ""}`,
		);
		return { click: song?.ownClick?.path, stems };
	};
	expect(describe(["CLK 8th", "CLK", "Time Code", "Kick", "Bass", "Lead Vox", "Main", "Anna"])).toEqual({
		click: "/Users/anna/Desktop/Stems/CLK.wav",
		stems: [
			"Anna.wav MidHighs",
			"Bass.wav Bass",
			"Kick.wav Drums",
			"Lead Vox.wav Main Vocals",
			"Main.wav Master muted",
		],
	});
	expect(describe(["Guide + Click", "Kick"]).click).toContain("Guide + Click.wav");
	expect(describe(["Click", "Click 8th", "Click v2", "Kick"]).click).toContain("Click v2.wav");
	// The mix may be all that the band plays to.
	expect(describe(["Mix", "Lead Vox", "BGV"]).stems).toContain("Mix.wav Master");
	expect(describe(["Kick", "Main"]).stems).toContain("Main.wav Main Vocals");
	// A folder says as much as a name.
	expect(describe(["Mit Gesang/Home", "Ohne Gesang/Home"]).stems).toEqual([
		"Home.wav Master muted",
		"Home.wav Backing Track",
	]);
});

test.each([
	["copies", "Bass, Copy of Bass, Keys, Keys - copia, Drums", "Bass, Drums, Keys - copia"],
	["a copy in conflict", "Bass, Drums, Drums (conflicted copy 2024-03-02)", "Bass, Drums"],
	[
		"two days",
		"2024-03-02/Home_Drums, 2024-03-09/Home_Drums, 2024-03-02/Home_Bass",
		"2024-03-02/Home_Bass, 2024-03-09/Home_Drums",
	],
	["two years", "Bass, Drums 30.12.26, Drums 02.01.27", "Bass, Drums 02.01.27"],
	["takes of one day", "Bass, Gtr_20240302_1, Gtr_20240302_2", "Bass, Gtr_20240302_1, Gtr_20240302_2"],
	["what is not to be used", "Bass, Home_Bass_DO NOT USE, UNUSED Synth, Drums, Drums_bak", "Bass, Drums"],
	["a folder of that", "Bass, Drums, _OLD/Drums 2024-03-09, _OLD/Synth", "Bass, Drums"],
	[
		"backing voices",
		"Drums, Vocals, Vocals Backup, Chor, Chor Backup",
		"Chor Backup, Chor, Drums, Vocals Backup, Vocals",
	],
	["mixes", "Home Demo, Home Master, Home Mix, Vox", "Home Master, Vox"],
	["two sides", "Playback A, Playback B, Vox", "Playback A, Playback B, Vox"],
	[
		"finished versions",
		"Home (Accompaniment).mp3, Home (Demo).mp3, Home (Split Track).mp3",
		"Home (Accompaniment).mp3",
	],
	[
		"those with a choir",
		"Home mit Chor.mp3, Home ohne Chor.mp3, Sky mit Chor.mp3, Sky ohne Chor.mp3",
		"Home ohne Chor.mp3, Sky ohne Chor.mp3",
	],
])("of %s, nothing sounds twice: %s", (_, files, sounding) => {
	const pathOf = (file: string) => `/Show/${file.endsWith(".mp3") ? file : `${file}.wav`}`;
	const lengths = files.split(", ").map((file) => [pathOf(file), file.startsWith("Sky") ? 180 : 200]);
	const heard = importSongs(Object.fromEntries(lengths))
		.flatMap(stemsInMix)
		.map(({ path }) => path);
	expect(heard).toEqual(sounding.split(", ").map(pathOf));
});

const twoSongs = { "Home/Kick": 180, "Home/Bass": 180, "Sky/Kick": 200, "Sky/Bass": 200 };

test.each<[string, Record<string, number>, string[]]>([
	[
		"a song whose stems have odd names",
		{ ...twoSongs, "River/Anna": 190, "River/U87": 190.4 },
		["Home: 2", "River: 2", "Sky: 2"],
	],
	[
		"a folder of whole songs",
		{ ...twoSongs, "Zugaben/River": 190, "Zugaben/Stone": 210 },
		["Home: 2", "Sky: 2", "River: 1", "Stone: 1"],
	],
	[
		"songs that are called like sections and stems",
		{
			"Kids Gtr": 90,
			"Kids BGV": 90,
			"Intro Pad": 30,
			"Intro Kick": 30,
			"Outro Pad": 60,
			"Outro FX": 60,
			"Home Kick": 180,
			"Home Bass": 180,
		},
		["Home: 2", "Intro: 2", "Kids: 2", "Outro: 2"],
	],
	[
		"sections of a song",
		{ "Intro Pad": 180, "Intro Kick": 180, "Home Kick": 180, "Home Bass": 180, "Home LV": 180 },
		["Home: 5"],
	],
])("lengths tell %s", (_, files, expected) => {
	const lengths = Object.entries(files).map(([name, seconds]) => [`/Volumes/SSD/${name}.wav`, seconds]);
	const songs = importSongs(Object.fromEntries(lengths));
	expect(songs.map(({ name, stems }) => `${name}: ${stems.length}`)).toEqual(expected);
});

/** How finished songs lie in one folder; some have a click beside them, some come as two sides. */
const FINISHED_SONGS = [
	"{song}",
	"{nr} {song}",
	"{nr}{song}_PB",
	"Ann Ode - {song}",
	"{nr} - Ann Ode - {song}",
	"{song} - Nova Blvd",
	"{song} 120 BPM",
	"{song} (Instrumental)",
	"{song}, {song} Click",
	"Ann Ode - {song}, Ann Ode - {song} Click",
	"{song} Playback, {song} Klick",
	"{song}.L, {song}.R",
];

test.each(FINISHED_SONGS.flatMap((naming) => [`${naming}.wav`, `${naming}.mp3`]))(
	"twelve finished songs called %s stay twelve, and the show's click and timecode are none",
	(naming) => {
		const titles =
			"Broken Strings, Copper Sky, Harmony, Home, Kids, Let Me In, Major Tom, Night Drive, Strings, " +
			"Summer of 69, Wildfire, Über den Wolken";
		const technical = "Click 16tel, Click Track, Klick Drummer, LTC 25fps, SMPTE 25, Talk Back, Time Code";
		const extension = naming.slice(-4);
		const lengths: Record<string, number> = {};
		const add = (name: string, seconds: number) => {
			lengths[`/Volumes/SSD/${name}${extension}`] = seconds;
		};
		for (const [index, song] of titles.split(", ").entries()) {
			const name = naming
				.slice(0, -4)
				.replaceAll("{nr}", twoDigits(index + 1))
				.replaceAll("{song}", song);
			for (const file of name.split(", ")) add(file, 180 + 5 * index);
		}
		for (const [index, file] of technical.split(", ").entries()) add(file, 3000 + 60 * index);

		const songs = importSongs(lengths);
		expect(songs.map(({ name }) => name).sort()).toEqual(titles.split(", "));
		const hasClick = /Cli|Kli/.test(naming);
		expect(songs.filter(({ ownClick }) => ownClick)).toHaveLength(hasClick ? 12 : 0);
	},
);

test("an import fills an empty setlist and leaves the songs of any other as they are", () => {
	const [old, added] = [createSetlistSong({ bpm: 97 }), createSetlistSong()];
	const ready = { phase: "ready", analysisMode: "auto" } as const;
	const merge = (existingSongs: (typeof old)[], incomingSongs: (typeof old)[]) =>
		planImportMerge({ existingSongs, incomingSongs, ...ready });
	expect(merge([old], [])).toEqual({ action: "none" });
	expect(merge([old], [added])).toEqual({ action: "append", songs: [old, added], ...ready });
	expect(merge([], [added])).toEqual({
		action: "replace",
		songs: [added],
		phase: "imported",
		analysisMode: null,
	});
});
