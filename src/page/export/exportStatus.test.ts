import { expect, test } from "vitest";
import { DEFAULT_SETTINGS } from "../../core/appSettings.ts";
import { createStemMeasurement } from "../../core/project/songModel.ts";
import { noteGapSet } from "../../planning/setlist/setByHand.ts";
import {
	createProjectSettings,
	createSetlistSong,
	type SetlistSong,
} from "../../planning/setlist/setlistSong.ts";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { computeStatus } from "./exportStatus.ts";

const song = createSetlistSong({ name: "Neon Harbour", bpm: 128, durationSeconds: 222 });
const slot = createSetlistSong({ name: "Umbau & Ansage" });
const ready = {
	songs: [song],
	project: { settings: createProjectSettings() },
	analysisMode: "auto",
	routingConfig: null,
	missingStems: new Set(["/stems/Kick.wav", "/stems/Vox.m4a"]),
	appSettings: null,
} as const;
const oneOutput = { ...createDefaultTemplateRoutingConfig(), busTracks: [], technicalTracks: [] };
const textsFor = (...songs: SetlistSong[]) =>
	computeStatus({ ...ready, songs }).items.map(({ text }) => text);

test("the stems that the set will lack are named before the export", () => {
	const files = "Claps,Crash,Hat,Kick,Ride,Snare,Toms".split(",");
	const stems = [...files.map((name) => `${name}.wav`), "Full Mix.wav", "Vox.m4a"].map((fileName) => {
		const role = { F: "Full Mix", V: "Main Vocals" }[fileName[0] ?? ""] ?? "Drums";
		return { id: fileName, fileName, path: `/stems/${fileName}`, role };
	});
	const damaged = {
		id: "Pad",
		fileName: "Pad.wav",
		path: "/stems/Pad.wav",
		role: "Keys",
		durationSeconds: 0,
	};
	expect(textsFor({ ...song, stems: [...stems, damaged] }).slice(0, -1)).toEqual([
		"Song “Neon Harbour”: Source file is missing: Kick.wav (Also: Vox.m4a)",
		"Song “Neon Harbour”: “Vox.m4a” is missing from the set, because its format cannot be read. Export it again as WAV.",
		"Song “Neon Harbour”: Source file cannot be read: Pad.wav",
		"Song “Neon Harbour”: “Ride.wav” is missing from the set, because no track is left in “DRUMS”. Mix stems together. (Also: Toms.wav)",
	]);
});

test("what may be an older mix is named, be it in its song or a song of its own", () => {
	const stems = ["/Home/Drums.wav", "/New/Drums.wav"].map((path, index) => {
		return { id: path, fileName: "Drums.wav", path, role: "Drums", isAdded: index > 0 };
	});
	const withBoth = { ...song, stems };
	const withThird = {
		...song,
		stems: stems.slice(1).map((stem) => ({ ...stem, path: "/Newest/Drums.wav" })),
	};
	const repeated =
		"Song “Neon Harbour”: The song is in the setlist more than once. If one of them is an older mix, remove it. Stems that came later belong in the “Stems” tab of the other.";
	expect(textsFor(withBoth, withThird).slice(0, -1)).toEqual([
		repeated,
		"Song “Neon Harbour”: “Drums.wav” may be of an older mix, and sounds on top of the new one. If so, mute it in the “Volume” tab.",
	]);
	const songs = [withBoth, withThird];
	for (const { doubt } of computeStatus({ ...ready, songs }).items) doubt?.affected.forEach(doubt.confirm);
	expect(textsFor(withBoth, withThird).slice(0, -1)).toEqual([repeated]);
	// An encore
	expect(textsFor(withThird, withThird)).toHaveLength(1);
});

test.each([
	["a new mix under another name", "Home", "/New/Home neu", "Home neu", true],
	["a new mix of a song that was renamed", "Opener", "/New/Home", "Home", true],
	["one that lies in the song's folder", "Home", "/Stems/Home/Mix 2", "Mix 2", true],
	["an encore that plays the mix before the last", "Home", "/Stems/Home", "Encore", true],
	["a faster mix", "Home", "/Faster/Home", "Home neu", true, 140],
	["another song", "Home", "/Stems/Away", "Away", false],
	["one whose name holds that of the first", "Home", "/Stems/Home Again", "Home Again", false, 96],
	["another number of its name", "Home", "/Stems/06 Home", "Home", false, 96],
])("in the setlist is %s", (_, name, folder, otherName, isNamed, bpm = 128) => {
	const stemsIn = (place: string, muted?: boolean) =>
		["Drums", "Keys"].map((role) => {
			const path = `${place}/${role}.wav`;
			return { id: path, fileName: `${role}.wav`, path, role, muted, isAdded: place === "/Newest/Home" };
		});
	const stems = [...stemsIn("/Stems/Home", true), ...stemsIn("/Newest/Home")];
	const other = { ...song, name: otherName, bpm, stems: stemsIn(folder) };
	const notes = textsFor({ ...song, name, stems }, other).slice(0, -1);
	expect(notes).toEqual(isNamed ? [expect.stringContaining(`“${otherName}” may be the same song`)] : []);
});

test("each set of a show may have its own intro", () => {
	const songs = [96, 128].map((bpm, index) => {
		const path = `/Show/Set ${index + 1}/Intro/Keys.wav`;
		const stems = [{ id: path, fileName: "Keys.wav", path, role: "Keys" }];
		return { ...song, name: "Intro", bpm, stems };
	});
	expect(textsFor(...songs)).toHaveLength(1);
});

test("a folder that was dropped on the setlist twice is told from encores", () => {
	const songs = ["Home", "Away", "Ballad"].map((name) => {
		const path = `/${name}/Keys.wav`;
		return { ...song, name, stems: [{ id: path, fileName: "Keys.wav", path, role: "Keys" }] };
	});
	expect(textsFor(...songs, ...songs.slice(2)).slice(0, -1)).toEqual([]);
	expect(textsFor(...songs, ...songs).slice(0, -1)).toEqual([
		expect.stringMatching(/“Home”: The song is in the setlist more than once.*Away, Ballad/),
	]);
});

test("nobody misses the files of an older mix that is silent", () => {
	const stems = ["/Home/Vox.wav", "/stems/Kick.wav", "/New/Kick.wav"].map((path, index) => {
		const role = index === 0 ? "Main Vocals" : "Drums";
		return { id: path, fileName: path.slice(-8), path, role, isAdded: index > 1, muted: index === 1 };
	});
	expect(textsFor({ ...song, stems })).toHaveLength(1);
	expect(textsFor({ ...song, stems: stems.slice(0, 2) })).toHaveLength(2);
});

test("timecode in other frame rates may stay in a song, muted", () => {
	const stems = [25, 24, 30].map((rate, index) => {
		const fileName = `LTC ${rate}.wav`;
		return { id: fileName, fileName, path: `/stems/${fileName}`, role: "LTC", muted: index > 0 };
	});
	expect(textsFor({ ...song, stems })).toHaveLength(1);
});

test("a format that cannot be read is named before anybody enters tempo and length", () => {
	const stems = [{ id: "mix", fileName: "Mix.m4a", path: "/Mix.m4a", role: "Full Mix" }];
	expect(textsFor({ ...song, bpm: null, durationSeconds: 0, stems })).toEqual([
		"Song “Neon Harbour”: “Mix.m4a” is missing from the set, because its format cannot be read. Export it again as WAV.",
		"“Neon Harbour” — set BPM & Duration",
	]);
});

test("nothing is told of the click of a song in which no tempo is heard, but that it may have any", () => {
	const audioAnalysis = createStemMeasurement({ firstSoundSeconds: 2 });
	const stems = [{ id: "video", fileName: "Intro.wav", path: "/Intro.wav", role: "Full Mix", audioAnalysis }];
	expect(textsFor({ ...song, bpm: null, analysisSource: "audio", stems })).toEqual([
		"“Neon Harbour” — set BPM",
		expect.stringContaining("any BPM will do"),
	]);
});

test("songs whose stems have changed since the analysis are named", () => {
	const stems = [{ id: "keys", fileName: "Keys.wav", path: "/Keys.wav", role: "Keys" }];
	const heard = { ...song, stems, analysisStale: true, analysisSource: "audio" } as const;
	const setByHand = { ...song, name: "Opener", stems, analysisStale: true };
	expect(textsFor(heard, setByHand, { ...heard, name: "Ballad" }).slice(0, -1)).toEqual([
		"Stems have changed since the analysis: Neon Harbour, Ballad. “Analyze New Songs” brings levels, tempo, key and sections up to date, except what was set by hand.",
	]);
});

test("songs whose loudness nobody has measured are named where all are to be equally loud", () => {
	const stems = [{ id: "keys", fileName: "Keys.wav", path: "/Keys.wav", role: "Keys" }];
	const songs = [
		song,
		{ ...song, name: "Ballad", stems },
		// What cannot be read cannot be measured.
		{ ...song, name: "Damaged", stems: stems.map((stem) => ({ ...stem, durationSeconds: 0 })) },
		{ ...song, stems, analysisSource: "audio" } as const,
	];
	const notesWhere = (loudnessNormalize: boolean) => {
		const appSettings = { ...DEFAULT_SETTINGS, loudnessNormalize };
		return computeStatus({ ...ready, songs, appSettings }).items.map(({ text }) => text);
	};
	expect(notesWhere(true)).toEqual([
		"Not matched to the common loudness yet: Ballad. “Re-analyze” measures a song.",
		...notesWhere(false),
	]);
});

test("a song at another tempo than its new stems is named once, with their tempo where that is sure", () => {
	const stems = [{ id: "drums", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums" }];
	const notesFor = (isSteady: boolean, heardBpm = 124) => {
		const heard = { bpm: heardBpm, meter: "4/4", isSteady };
		const madeFor = { tempo: { seconds: 0, heardBpm: 120 } };
		return textsFor({ ...song, bpm: 120, bpmSource: "user", stems, heard, madeFor }).slice(0, -1);
	};
	expect(notesFor(true)).toEqual([expect.stringContaining("the analysis heard 124 BPM")]);
	expect(notesFor(false)).toEqual([
		"Stems have changed since the tempo was set by hand: Neon Harbour. Check that it still fits.",
	]);
	expect(notesFor(true, 120.04)).toEqual([]);
});

test.each([
	[-4, "“Medley” begins before “Opener” ends. Check that it still fits."],
	[0, "“Medley” follows “Opener” without a gap. Check that it still fits."],
])(
	"a gap of %i is doubted after another song than it was set for, until somebody confirms it",
	(gap, doubt) => {
		const [opener, ballad, medley, closer] = ["Opener", "Ballad", "Medley", "Closer"].map((name) => {
			return createSetlistSong({ name, bpm: 120, durationSeconds: 60 });
		});
		if (!opener || !ballad || !medley || !closer) return expect.fail();
		medley.placementGapBars = gap;
		noteGapSet(medley, [opener, ballad, medley]);
		const doubtsIn = (...songs: SetlistSong[]) => textsFor(...songs).slice(0, -1);
		expect(doubtsIn(opener, ballad, medley, closer)).toEqual([]);
		expect(doubtsIn(medley, opener, ballad, closer)).toEqual([]);
		expect(doubtsIn(opener, medley, ballad, closer)).toEqual([doubt]);
		const songs = [opener, medley, closer];
		const settings = createProjectSettings({ songGapBars: gap });
		expect(computeStatus({ ...ready, songs, project: { settings } }).items).toHaveLength(1);
		for (const { doubt } of computeStatus({ ...ready, songs }).items) doubt?.affected.forEach(doubt.confirm);
		expect(doubtsIn(...songs)).toEqual([]);
	},
);

test("a setlist that is too long for the timecode says so before the export", () => {
	const textsForShowOf = (songCount: number) => textsFor(...Array.from({ length: songCount }, () => song));
	expect(textsForShowOf(92)).toHaveLength(1);
	expect(textsForShowOf(93)[0]).toMatch(/^The set has no timecode/);
});

test.each([
	["nothing", { ...ready, songs: [] }, "red", ["Add songs to the setlist"]],
	["no choice", { ...ready, analysisMode: null }, "red", ["Choose Analyze or Manual"]],
	["no outputs", { ...ready, routingConfig: oneOutput }, "red", ["At least 2 output routings required"]],
	[
		"incomplete songs",
		{ ...ready, songs: [slot, song, { ...song, bpm: 0 }, { ...song, durationSeconds: 0 }] },
		"red",
		["“Umbau & Ansage” — set BPM & Duration", "“Neon Harbour” — set BPM", "“Neon Harbour” — set Duration"],
	],
	["a whole setlist", ready, "yellow", ["Review General Settings & output routings"]],
])("the light for %s", (_, fields, level, items) => {
	expect(computeStatus({ ...fields, songs: [...fields.songs] })).toMatchObject({
		level,
		items: items.map((text) => ({ text })),
	});
});
