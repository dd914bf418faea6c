import { describe, expect, test } from "vitest";
import { projectOf, stemAnalysis, stemRow } from "../../../test/stemRows.ts";
import { createSongModel, type SongModel } from "../../core/project/songModel.ts";
import type { StemDeepRow } from "../stems/stemDeepAnalyzer.ts";
import { analyzeSongDeep } from "./songDeepAnalyzer.ts";
import { getMeter } from "./songMeter.ts";

function analyze(song: Partial<SongModel>, stems: StemDeepRow[] = []) {
	const songs = [{ ...createSongModel({ id: "song1", name: "Night Drive" }), ...song }];
	return analyzeSongDeep(projectOf(songs), stemAnalysis(stems)).songs[0];
}

describe("tempo", () => {
	const nothing = { bpm: null };
	const click = stemRow({ role: "click" }, { tempoBpm: 93.7, tempoSource: "click_onset_regression" });
	const drums = stemRow({}, { tempoBpm: 121, tempoConfidence: 0.8, percussiveRatio: 0.2 });
	const keys = stemRow({ role: "instrumental" }, { tempoBpm: 80 });
	const cue = stemRow({ role: "cue" }, { tempoBpm: 77, tempoConfidence: 1 });
	const storedBpm = (metadataBpm: number) => stemRow({ metadataBpm });

	test.each([
		["the user's", { bpm: 100, userOverrides: { bpm: 101 } }, [click], 101, "userOverride"],
		["the page's", { bpm: 100 }, [click], 100, "metadata"],
		["the click's", nothing, [drums, click, storedBpm(93)], 93.7, "audio_engine:click_onset_regression"],
		["that of the music", nothing, [keys, drums, cue], 121, "audio_engine:tempo_fusion:consensus"],
		[
			"the music's, as named",
			{ bpm: null, bpmHint: 60 },
			[drums],
			60.5,
			"audio_engine:tempo_fusion:consensus",
		],
		["the file's, an octave below", nothing, [drums, storedBpm(60)], 60, "metadata:wav_acid"],
		[
			"not the file's that contradicts",
			nothing,
			[drums, storedBpm(100)],
			121,
			"audio_engine:tempo_fusion:consensus",
		],
		["the file name's", nothing, [stemRow({ bpmHint: 128 })], 128, "filename"],
		["a guess", nothing, [stemRow()], 120, "fallback_default_120"],
	])("is %s", (_, song, rows, bpm, bpmSource) => {
		expect(analyze(song, rows)).toMatchObject({ bpm, bpmSource });
	});
});

test.each<[string, Partial<SongModel>, string, number]>([
	["the user's", { key: "C Min", keySource: "user", keyConfidence: 0.3 }, "C minor", 1],
	["the page's", { key: "C# Maj", keySource: "audio", keyConfidence: 0.8 }, "C# major", 0.8],
	["that of the music", {}, "A minor", 0.7],
])("the key is %s", (_, song, key, keyConfidence) => {
	const inKey = (role: StemDeepRow["role"], keyEstimate: string) =>
		stemRow({ role }, { keyEstimate, keyMode: "minor", keyConfidence: 0.7 });
	const rows = [inKey("cue", "G"), inKey("instrumental", "A")];
	expect(analyze(song, rows)).toMatchObject({ key, keyConfidence, keyWarnings: [] });
});

describe("meter", () => {
	const vote = (role: StemDeepRow["role"], beats: number, unit: number, confidence: number, tempoBpm = 120) =>
		stemRow(
			{ role },
			{
				tempoBpm,
				timeSignatureNumerator: beats,
				timeSignatureDenominator: unit,
				timeSignatureConfidence: confidence,
			},
		);
	const waltz = [vote("bass", 3, 4, 0.9), vote("drums", 4, 4, 0.9), vote("click", 4, 4, 1)];

	test.each<[string, Partial<SongModel>, StemDeepRow[], string, string]>([
		["the user's 4/4", { timeSignatureSource: "user" }, waltz, "4/4", "user"],
		["the user's 7/8", { timeSignature: "7/8", timeSignatureSource: "user" }, waltz, "7/8", "user"],
		["a chosen one without a source", { timeSignature: "6/8" }, waltz, "6/8", "metadata"],
		["the page's", { timeSignature: "6/8", timeSignatureSource: "audio" }, waltz, "6/8", "earlier_analysis"],
		["the page's 4/4", { analysisSource: "audio" }, waltz, "4/4", "earlier_analysis"],
		["the votes' over an untouched 4/4", {}, waltz, "3/4", "audio_engine"],
		["the full mix's", {}, [...waltz, vote("master", 6, 8, 0.5)], "6/8", "audio_engine_master_dominant"],
		[
			"that of its own beats",
			{},
			[vote("master", 3, 4, 1, 90), vote("drums", 4, 4, 0.9)],
			"4/4",
			"audio_engine",
		],
		["the name's", { name: "Song 6 - 8" }, [vote("bass", 3, 4, 0.4)], "6/8", "filename_pattern"],
		["the dance's", { name: "Schneewalzer" }, [], "4/4", "default_4_4"],
		["a guess", { name: "Song_6-8" }, [], "4/4", "default_4_4"],
		[
			"that of all files",
			{},
			[stemRow({ fileName: "Kick 6-8" }), stemRow({ fileName: "Bass 6-8" })],
			"6/8",
			"filename_pattern",
		],
		[
			"no pair of channels",
			{},
			[stemRow({ fileName: "Kick" }), stemRow({ fileName: "Bass 3-4" })],
			"4/4",
			"default_4_4",
		],
		["no date", { name: "Home 2024-3-4, 12-8-23" }, [], "4/4", "default_4_4"],
	])("is %s", (_, song, rows, meter, meterSource) => {
		const row = getMeter({ name: "Song", timeSignature: "4/4", ...song }, rows, 120);
		expect(row).toMatchObject({ meter, meterSource });
	});

	test("tells how the votes fell", () => {
		const { meterConfidence, meterWarnings } = getMeter({ name: "", timeSignature: "4/4" }, waltz, 120);
		expect(meterConfidence).toBeCloseTo(126 / 198);
		expect(meterWarnings).toEqual(["meter_from_audio_votes:3/4=126.0,4/4=72.0"]);
	});
});

test("sections lie on the song's bars, those of the user on its beats", () => {
	const section = (name: string, startSeconds: number, source?: string) => ({
		name,
		startSeconds,
		endSeconds: startSeconds + 10,
		confidence: 0.8,
		source,
	});
	const song = { bpm: 120, durationSeconds: 60 };
	const found = [section("Verse", 0), section("Verse", 10), section("Fill", 10.5), section("Verse", 31)];
	expect(analyze({ ...song, sections: found })).toMatchObject({
		sections: [
			{ name: "Verse 1", startBeat: 0, endBeat: 20 },
			{ name: "Verse 2", startBeat: 20, endBeat: 64 },
			{ name: "Verse 3", startBeat: 64, endBeat: 120, startSeconds: 32, endSeconds: 60 },
		],
		sectionsSource: "audio_timed_bar_quantized_merged",
		sectionsWarnings: ["sections_merged_on_same_bar:1"],
	});
	expect(analyze({ ...song, sections: [section("Drop", 31.1, "user")] })?.sections).toMatchObject([
		{ name: "Drop", startBeat: 62, startSeconds: 31 },
	]);
	const ending = ["user", "audio"].map((source, index) => section("Outro", 59.9 + index, source));
	expect(analyze({ ...song, sections: [section("Verse", 0), ...ending] })?.sections).toMatchObject([
		{ name: "Verse", endBeat: 120 },
	]);
	const heard = { durationSeconds: 60, sections: [{ ...section("Part", 0), confidence: 0.4 }] };
	const stems = [stemRow({ role: "click" }, { ...heard, sections: found }), stemRow({}, heard)];
	expect(analyze(song, stems)?.sections).toMatchObject([{ name: "Part", confidence: 0.6 }]);
});

test("a song takes its length from the music that sounds, and levels from all its stems", () => {
	const level = (peakDb: number | null, integratedLufs: number | null) => ({
		loudness: { peakDb, rmsDb: peakDb, truePeakDb: null, integratedLufs, source: "" },
	});
	const stems = [
		stemRow({ role: "click", durationSeconds: 210, ...level(-1, -10) }),
		stemRow({ role: "bass", ...level(-6, -14) }),
		stemRow({ role: "drums", ...level(null, -14) }),
		stemRow({ role: "drums", durationSeconds: 212, muted: true }),
		stemRow({ songId: "another song", durationSeconds: 300 }),
	];
	const click = { enabled: true, noteValue: "1/4", sound: "Sidestick", countIn: "2" };
	const row = analyze({ bpm: 60, click, placementGapBars: -4, sectionLoops: { "4.0": 2 } }, stems);
	expect(row).toMatchObject({
		durationSeconds: 200,
		durationBeats: 200,
		countInBars: 2,
		gapBarsBefore: -4,
		sectionLoops: { "4.0": 2 },
		primaryTimingSource: { role: "click" },
		loudness: { peakDb: -1, rmsDb: -6, integratedLufs: -10.99 },
		blockers: [],
	});
	expect(analyze({ integratedLufs: -12 }, stems)?.loudness.integratedLufs).toBe(-12);
});

test("a song without stems, length, sections and tempo is a row that says so", () => {
	const row = analyze({ bpm: null });
	expect(row).toMatchObject({
		durationBeats: 0,
		primaryTimingSource: null,
		loudness: { peakDb: null, integratedLufs: null, source: "unavailable" },
		warnings: [
			"duration_missing_or_unreadable",
			"sections_unavailable_using_start_stop",
			"bpm_unknown_defaulted_to_120",
		],
		blockers: ["song_duration_unavailable"],
	});
	expect(row?.sections.map(({ name, startBeat }) => [name, startBeat])).toEqual([
		["SONG START", 0],
		["STOP", 0],
	]);
});
