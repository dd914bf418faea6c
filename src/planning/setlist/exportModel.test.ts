import { expect, test } from "vitest";
import { importSongs } from "../../../test/importedSongs.ts";
import { getMeter } from "../../analysis/songs/songMeter.ts";
import { applySongAnalysis } from "./analysedSong.ts";
import { buildProjectModel, loudnessSourcesBySongId, type SetlistProject } from "./exportModel.ts";
import { createProjectSettings, createSetlistSong, type SetlistSong } from "./setlistSong.ts";
import { stemsToAnalyse } from "./songsToAnalyse.ts";

function modelOf(songs: SetlistSong[], values: Partial<SetlistProject> = {}) {
	const settings = createProjectSettings();
	return buildProjectModel({ id: "tour", name: "Tour", settings, routingConfig: null, songs, ...values });
}

function onlySong(song: Partial<SetlistSong>) {
	return modelOf([createSetlistSong(song)]).setlist.songs[0];
}

test("a folder of stems becomes a show in the order of the setlist", () => {
	const songs = importSongs({
		"/Show/1 - Weiße Nächte/Kick.wav": 200,
		"/Show/1 - Weiße Nächte/Bläser.wav": 200,
		"/Show/2 - Tom & Jerry_120bpm_Am/Drums.wav": 181,
		"/Show/2 - Tom & Jerry_120bpm_Am/Klick.wav": 181,
	});
	const kick = {
		tempoBpm: 93.6,
		timeSignatureNumerator: 3,
		timeSignatureDenominator: 4,
		timeSignatureConfidence: 0.8,
		integratedLufs: -14,
		peakDbfs: -6,
	};
	for (const song of songs) {
		applySongAnalysis(song, stemsToAnalyse(song), { "/Show/1 - Weiße Nächte/Kick.wav": kick });
	}
	const encore = createSetlistSong({ name: "Zugabe", durationSeconds: 0.1, bpm: 60, isEmptySlot: true });
	const project = modelOf([encore, ...songs.reverse()]);

	expect(project.setlist.songs).toMatchObject([
		{ name: "Zugabe", lengthBeats: 1, stemAssignments: [] },
		{ name: "Tom & Jerry", bpm: 120, bpmSource: "hint", key: "Am", lengthBeats: 362 },
		{
			name: "Weiße Nächte",
			bpm: 93.6,
			timeSignature: "3/4",
			timeSignatureSource: "audio",
			lengthBeats: 312,
			stemAssignments: [
				{ originalFileName: "Bläser.wav", songName: "Weiße Nächte", volumeDbSource: "auto" },
				{ originalFileName: "Kick.wav", assignedStemSlot: "Drums", volumeDb: -2, volumeDbSource: "auto" },
			],
		},
	]);
	expect(loudnessSourcesBySongId([encore, ...songs], false)).toEqual({ [songs[1]?.id ?? ""]: -14 });
});

test("what the user chose for a song and its sections reaches the build", () => {
	const sections = [0, 30.04].map((startSeconds) => ({
		name: "Part",
		startSeconds,
		endSeconds: startSeconds + 30,
		confidence: 1,
	}));
	const song = onlySong({
		sections,
		key: "C Min",
		keySource: "user",
		timeSignatureSource: "user",
		click: { countIn: "2" },
		placementGapBars: 0,
		sectionLoops: { "0": 4, "7": 2 },
		sectionCueLeads: { "1": "four_bars" },
		midiScenes: { cortex: { "1": 3 } },
	});
	expect(song).toMatchObject({
		keySource: "user",
		timeSignature: "4/4",
		timeSignatureSource: "user",
		click: { enabled: true, noteValue: "1/4", sound: "Sidestick", countIn: "2" },
		introCue: true,
		placementGapBars: 0,
		sectionLoops: { "0.0": 4 },
		sectionCueLeads: { "30.0": "four_bars" },
		sectionPause: {},
		midiScenes: { cortex: { "30.0": 3 } },
	});
	expect(onlySong({ introCue: false })).toMatchObject({ introCue: false, placementGapBars: null });
});

test("the set counts the meter that the page shows of a song that nobody has heard", () => {
	const [waltz] = importSongs({ "/Show/Walzer für Anna/Kick.wav": 60, "/Show/Walzer für Anna/Bass.wav": 60 });
	const songs = [waltz ?? {}, { name: "Letzter Walzer" }].map((song) => {
		return createSetlistSong({ ...song, bpm: 120, durationSeconds: 60 });
	});
	const meters = modelOf(songs).setlist.songs.map((song) => getMeter(song, [], 120).meter);
	expect(songs.map(({ timeSignature }) => timeSignature)).toEqual(["3/4", "4/4"]);
	expect(meters).toEqual(["3/4", "4/4"]);
});

test("a song that joins the one before is not counted in, unless the user wants it", () => {
	const songs = [{}, {}, { placementGapBars: 4 }, { placementGapBars: -2 }, { click: { countIn: "1" } }];
	const settings = createProjectSettings({ songGapBars: 0 });
	const { setlist } = modelOf(songs.map(createSetlistSong), { settings });
	expect(setlist.songs.map(({ click }) => click?.countIn)).toEqual(["1", "0", "1", "0", "1"]);
});

test("nobody is led into the bars in which the files count in, unless the user wants it", () => {
	const bought = { filesCountIn: true };
	expect(onlySong(bought)).toMatchObject({ introCue: false, click: { countIn: "0" } });
	const wanted = { ...bought, introCue: true, click: { countIn: "1" } };
	expect(onlySong(wanted)).toMatchObject({ introCue: true, click: { countIn: "1" } });
});

test("without the automatic mix, only faders that the user moved leave 0 dB", () => {
	const levels = [{ volumeDbSource: "auto" }, { volumeDbSource: "manual" }] as const;
	const stems = levels.map((level, index) => {
		return { id: `${index}`, fileName: "Bass.wav", path: "/Bass.wav", role: "Bass", volumeDb: -5, ...level };
	});
	const levelsWith = (autoMixStems: boolean) => {
		const settings = createProjectSettings({ autoMixStems });
		const [song] = modelOf([createSetlistSong({ stems })], { settings }).setlist.songs;
		return song?.stemAssignments.map(({ volumeDb }) => volumeDb);
	};
	expect([levelsWith(true), levelsWith(false)]).toEqual([
		[-5, -5],
		[0, -5],
	]);
});

test("the project's settings become the build's", () => {
	const device = { id: "d1", name: "Cortex", port: "", channel: 0, profileId: "quad_cortex", cc: 200 };
	const settings = createProjectSettings({
		songGapBars: 0,
		warp: true,
		autoMixStems: null,
		midiDevices: [{ ...device, sceneNames: ["Clean"] }],
	});
	const project = modelOf([], { settings });
	expect(project.settings).toBe(settings);
	expect(project.buildSettings).toEqual({
		mode: "template_copy",
		experimentalAlsWriteEnabled: false,
		enableAudioEngine: true,
		timelineGapBars: 0,
		warpEnabled: true,
		ableSet: false,
		deepSections: false,
		autoMixStems: true,
		midiEnabled: false,
		midiDevices: [{ ...device, channel: 1, cc: 127 }],
	});
});

test("songs are matched as the automatic mix plays them, and faders that were moved by hand are heard", () => {
	const stem = { fileName: "Bass.wav", path: "/Bass.wav", role: "Bass", loudnessLufs: -20 };
	const song = createSetlistSong({
		id: "song",
		integratedLufs: -17,
		stems: [
			{ ...stem, id: "a", volumeDb: -6, volumeDbAuto: -6, volumeDbSource: "auto" },
			{ ...stem, id: "b", volumeDb: -20, volumeDbAuto: -6, volumeDbSource: "manual" },
		],
	});
	expect([true, false].map((isMixed) => loudnessSourcesBySongId([song], isMixed))).toEqual([
		{ song: -23 },
		{ song: -17 },
	]);
});
