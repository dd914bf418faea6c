import { expect, test } from "vitest";
import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import { tell } from "../../core/messages.ts";
import type { EvenRun } from "../../core/project/songModel.ts";
import { applySongAnalysis } from "./analysedSong.ts";
import { findClickFaultsOfSong } from "./clickOfSong.ts";
import { sectionsInShow } from "./sectionsInShow.ts";
import { createSetlistSong, DEFAULT_CLICK, type SetlistSong, type SetlistStem } from "./setlistSong.ts";
import { stemsToAnalyse } from "./songsToAnalyse.ts";

const verse = { name: "Verse", startSeconds: 0, endSeconds: 30, confidence: 0.8 };

/** Analyses the song of these stems; the engine measured what stands beside each. */
function analyse(
	stems: [role: string, measured: AudioEngineFileResult | null, stem?: Partial<SetlistStem>][],
	values: Partial<SetlistSong> = {},
) {
	const song = createSetlistSong({
		name: "Night Drive",
		stems: stems.map(([role, , stem], index) => {
			const fileName = `${index} ${role}.wav`;
			return { id: fileName, fileName, path: `/stems/${fileName}`, role, ...stem };
		}),
		...values,
	});
	const results = stems.flatMap(([, measured], index) =>
		measured ? [[song.stems[index]?.path ?? "", measured] as const] : [],
	);
	applySongAnalysis(song, stemsToAnalyse(song), Object.fromEntries(results));
	return song;
}

const drums: AudioEngineFileResult = {
	tempoBpm: 97.5,
	tempoConfidence: 0.9,
	timeSignatureNumerator: 6,
	timeSignatureDenominator: 8,
	timeSignatureConfidence: 0.8,
	sections: [verse],
	integratedLufs: -14,
	peakDbfs: -6,
};
const keys: AudioEngineFileResult = { keyEstimate: "f#", keyMode: "minor", keyConfidence: 0.9 };

test("a song takes tempo, meter, key, sections and loudness from its stems", () => {
	const song = analyse([
		["Keys", keys],
		["Drums", drums],
	]);
	const detected = [{ ...verse, source: "audio_engine" }];
	expect(song).toMatchObject({
		bpm: 97.5,
		bpmSource: "audio",
		bpmDecisionSource: "tempo_fusion:consensus",
		tempoAlternatives: [195, 48.75],
		timeSignature: "6/8",
		timeSignatureSource: "audio",
		key: "F# Min",
		keyNote: "F#",
		keyMode: "Minor",
		keySource: "audio",
		sections: detected,
		detectedSections: detected,
		integratedLufs: -14,
		analysisSource: "audio",
		analysisStale: false,
		stems: [
			{ volumeDb: 0, volumeDbWarning: "no_stem_lufs", audioAnalysis: { keyEstimate: "f#", tempoBpm: null } },
			{ volumeDb: -2, volumeDbAuto: -2, volumeDbSource: "auto", loudnessLufs: -14, peakDbfs: -6 },
		],
	});
});

test("a song is as long as its stems were when they were heard last", () => {
	const stem = { durationSeconds: 40 };
	expect(analyse([["Drums", { ...drums, durationSeconds: 20 }, stem]], stem).durationSeconds).toBe(20);
	expect(analyse([["Drums", drums, stem]], stem).durationSeconds).toBe(40);
});

test("a stem is the click that the engine hears, unless its name or the user says otherwise", () => {
	const click = { ...drums, tempoBpm: 128, tempoSource: "click_onset_regression", clickDetected: true };
	const withStem = (isRoleGuessed: boolean) =>
		analyse([
			["Drums", drums],
			["MidHighs", click, { isRoleGuessed }],
		]);
	expect(withStem(true)).toMatchObject({
		bpm: 128,
		integratedLufs: -14,
		stems: [{}, { role: "Click", volumeDb: 0 }],
	});
	expect(withStem(false).stems[1]?.role).toBe("MidHighs");
});

test("music lies beside the set's click where all stems do whose beats are sure, and no click that fits", () => {
	const offsetOf = (...offsets: (number | null)[]) =>
		analyse(offsets.map((beatOffsetSeconds) => ["Drums", { ...drums, beatOffsetSeconds }]))
			.clickOffsetSeconds;
	expect(offsetOf(0.1, null, -0.12)).toBe(0.1);
	expect(offsetOf(0.1, 0.03)).toBeUndefined();
	expect(offsetOf(null)).toBeUndefined();
	const offsetWith = (clickLiesBeside: boolean) =>
		analyse([
			["Drums", { ...drums, beatOffsetSeconds: 0.1 }],
			["Click", { ...drums, clickDetected: true, clickOffsetSeconds: 0, clickLiesBeside }],
		]).clickOffsetSeconds;
	expect([offsetWith(false), offsetWith(true)]).toEqual([0, 0.1]);
});

test("the band's own click joins the stems of a song whose tempo it alone follows", () => {
	const [stem, click] = ["Drums", "Click"].map((role) => {
		return { id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role, isOwnClick: role === "Click" };
	});
	if (!stem || !click) return expect.fail();
	const song = createSetlistSong({ ownClick: click, stems: [stem] });
	const tempo = { tempoBpm: 100, tempoSource: "click_onset_regression", clickDetected: true };
	const results = (clickBeats: EvenRun[]) => ({
		"/Drums.wav": { durationSeconds: 60, keepsTempo: clickBeats.length === 1 },
		"/Click.wav": { ...tempo, clickBeats },
	});
	const rolesWith = (...clickBeats: EvenRun[]) => {
		applySongAnalysis(song, stemsToAnalyse(song), results(clickBeats));
		return song.stems.map(({ role }) => role);
	};
	const rising: EvenRun[] = [
		[0, 30, 50],
		[30.5, 60, 59],
	];
	expect(rolesWith(...rising)).toEqual(["Drums", "Click"]);
	expect(song.heard).toMatchObject({ bpm: 100, isSteady: false, losesClick: true });
	// Bounced anew at one tempo, it is needed no more.
	expect(rolesWith([0, 60, 100])).toEqual(["Drums"]);
	applySongAnalysis(song, stemsToAnalyse(song), { ...results([]), "/Click.wav": { ok: false } });
	expect(song.ownClick).toMatchObject({ path: "/Click.wav", audioAnalysis: undefined });
});

test("music in which no tempo is heard is known to leave the click at the tempo that somebody typed", () => {
	const song = analyse([["Drums", { keepsTempo: false }]], { bpm: 125, bpmSource: "user" });
	const told = [tell("click_loses_music", { song: "Night Drive" })];
	expect(findClickFaultsOfSong(song, DEFAULT_CLICK)).toEqual(told);
});

test("a song takes no meter that the set does not count", () => {
	const inSeven = { ...drums, timeSignatureNumerator: 7, timeSignatureDenominator: 4 };
	expect(analyse([["Drums", inSeven]])).toMatchObject({ bpm: 97.5, timeSignature: "4/4" });
});

test("a name settles whether music is counted at half or double tempo", () => {
	const analysed = (bpmHint: number) => analyse([["Drums", { ...drums, tempoBpm: 168 }]], { bpmHint });
	expect(analysed(84)).toMatchObject({ bpm: 84, bpmSource: "audio", tempoAlternatives: [168, 336] });
	expect(analysed(120).bpm).toBe(168);
});

test("heard sections come to stand on bars, and options stay with them", () => {
	const heard = [4.2, 31.1, 60.7].map((startSeconds, index) => {
		return { name: "Section", startSeconds, endSeconds: startSeconds + 20, confidence: 0.5 + index / 10 };
	});
	const stem = {
		...drums,
		tempoBpm: 120,
		timeSignatureNumerator: 4,
		timeSignatureDenominator: 4,
		sections: heard,
	};
	const song = analyse([["Drums", stem]], {
		durationSeconds: 90,
		sections: [0, 33].map((startSeconds) => ({ ...verse, startSeconds })),
		sectionPause: { "0.0": true, "33.0": true },
	});
	expect(song.sections).toMatchObject([
		{ name: "Section 1", startSeconds: 0, endSeconds: 32 },
		{ name: "Section 2", startSeconds: 32, endSeconds: 60 },
		{ name: "Section 3", startSeconds: 60, endSeconds: 90 },
	]);
	expect(song.sectionPause).toEqual({ "0.0": true, "32.0": true });
	// The song keeps its own list when bars get longer, for the tempo may change back.
	song.bpm = 40;
	expect(sectionsInShow(song).map(({ startSeconds }) => startSeconds)).toEqual([0, 30, 60]);
});

test("what the user set outlives an analysis, and the measured tempo is offered", () => {
	const chorus = { name: "Chorus", startSeconds: 0, endSeconds: 30, confidence: 1, source: "user" };
	const chosen: Partial<SetlistSong> = {
		bpm: 98,
		bpmSource: "user",
		timeSignature: "12/8",
		timeSignatureSource: "user",
		key: "A Min",
		keySource: "user",
		sections: [chorus],
		sectionsUserEdited: true,
	};
	const stems: Parameters<typeof analyse>[0] = [
		["Drums", drums, { volumeDb: 3, volumeDbSource: "manual" }],
		["Keys", keys],
	];
	const song = analyse(stems, chosen);
	expect(song).toMatchObject({ ...chosen, tempoAlternatives: [97.5], detectedSections: [{ name: "Verse" }] });
	expect(song.stems[0]).toMatchObject({ volumeDb: 3, volumeDbSource: "manual" });
	expect(analyse(stems, { ...chosen, bpm: null })).toMatchObject({ bpm: 97.5, bpmSource: "audio" });
});

test.each<[string, Partial<SetlistSong>, Partial<SetlistSong>]>([
	["that has nothing else", {}, { bpm: 128, bpmSource: "hint", key: "Am", keySource: "hint" }],
	[
		"but keeps what the user chose",
		{ bpm: 127, bpmSource: "user", key: "C Maj", keySource: "user" },
		{ bpm: 127, bpmSource: "user", key: "C Maj", keySource: "user" },
	],
	["but keeps what was measured", { bpm: 127.9, bpmSource: "audio" }, { bpm: 127.9, key: "Am" }],
])("without results, file names speak for a song %s", (_, before, after) => {
	const song = analyse([["Drums", { ok: false }]], { bpmHint: 128, keyHint: "Am", ...before });
	expect(song).toMatchObject({ ...after, analysisSource: "hint" });
});

test("a name tells the tempo of music that has no beat", () => {
	const song = analyse([["Keys", keys]], { bpmHint: 68, keyHint: "Am" });
	expect(song).toMatchObject({ bpm: 68, bpmSource: "hint", key: "F# Min", analysisSource: "audio" });
});

test("six eighths that were heard as fours stay right in every analysis", () => {
	const heard = { ...drums, tempoBpm: 58, timeSignatureNumerator: 4, timeSignatureDenominator: 4 };
	const song = analyse([["Drums", heard]], { timeSignature: "6/8", timeSignatureSource: "user" });
	expect(song.bpm).toBe(87);
	applySongAnalysis(song, song.stems, { [song.stems[0]?.path ?? ""]: heard });
	expect(song.bpm).toBe(87);
});

test.each([
	["0.3 bars of silence", "Drums", 0.3, false],
	["half a bar", "Drums", 0.6, false],
	["one bar", "Drums", 1, true],
	["two bars", "Drums", 2, true],
	["two bars and a pick-up", "Drums", 2.75, true],
	["a band that plays live", "Drums", 4, false],
	["a band with its drummer", "Keys", 2, false],
])("files that begin with %s, of %s", (_, role, bars, countsIn) => {
	const firstSoundSeconds = (bars * 4 * 60) / 120;
	const heard = { tempoBpm: 120, tempoConfidence: 0.9, firstSoundSeconds };
	expect(analyse([[role, heard]]).filesCountIn).toBe(countsIn);
	// Nobody counts between the beats, but files may begin a little late.
	const withOffset = (beatOffsetSeconds: number) =>
		analyse([[role, { ...heard, beatOffsetSeconds }]]).filesCountIn;
	expect([withOffset(0.08), withOffset(0.2)]).toEqual([countsIn, false]);
	// The band's own click also counts to a pick-up.
	const click: AudioEngineFileResult = {
		...heard,
		firstSoundSeconds: 0,
		clickDetected: true,
		clickBeats: [[0, 8, 16]],
	};
	expect(
		analyse([
			[role, heard],
			["Click", click],
		]).filesCountIn,
	).toBe(countsIn || bars === 0.6);
	// Who has rehearsed with a count keeps it.
	expect(analyse([[role, heard]], { filesCountIn: false }).filesCountIn).toBe(false);
});
