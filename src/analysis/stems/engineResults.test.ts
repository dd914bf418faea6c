import { expect, test } from "vitest";
import { stemAnalysis, stemRow } from "../../../test/stemRows.ts";
import { applyAudioAnalysisToStemDeep, planDeepAnalysisGroups } from "./engineResults.ts";

const stems = stemAnalysis(
	["/measured.wav", "/silent.wav", "/failed.wav", "/unheard.wav"].map((filePath) =>
		stemRow({ filePath, bpmHint: 100, keyHint: "Dm", volumeDb: -3, volumeDbSource: "manual" }),
	),
);

test("what was measured replaces what file names tell, and nothing else changes", () => {
	const { audioAnalysisVersion, stems: rows } = applyAudioAnalysisToStemDeep(stems, {
		version: 4,
		results: {
			"/measured.wav": {
				tempoBpm: 93.7,
				keyEstimate: "A",
				keyMode: "major",
				keyWithParallel: " ",
				durationSeconds: 240,
				integratedLufs: -18.2,
				peakDbfs: -3.1,
			},
			"/silent.wav": { ok: true, tempoBpm: 0, keyEstimate: "Unknown", durationSeconds: 240 },
			"/failed.wav": { ok: false, tempoBpm: 80 },
		},
	});
	const [measured, silent, ...others] = rows;
	const kept = { volumeDb: -3, volumeDbSource: "manual" };
	expect(audioAnalysisVersion).toBe(4);
	expect(measured).toMatchObject({
		...kept,
		bpmHint: 93.7,
		keyHint: "A major",
		durationSeconds: 240,
		loudness: { integratedLufs: -18.2, peakDb: -3.1 },
		audioAnalysis: { tempoBpm: 93.7, tempoConfidence: null, sections: [], durationSeconds: 240 },
	});
	expect(silent).toMatchObject({
		...kept,
		bpmHint: 100,
		keyHint: "Dm",
		loudness: { integratedLufs: null, peakDb: null },
		audioAnalysis: { tempoBpm: 0, keyEstimate: "Unknown" },
	});
	expect(others).toEqual(stems.stems.slice(2));
});

test("a failed run changes nothing", () => {
	expect(applyAudioAnalysisToStemDeep(stems, { ok: false })).toBe(stems);
});

test("a deep run gets the stems of one song, the one that carries the tempo first", () => {
	const groups = planDeepAnalysisGroups([
		{ songId: "A", filePath: "/bass.wav", role: "bass" },
		{ songId: "B", filePath: "/mix.wav", role: "master" },
		{ songId: "A", filePath: "/click.wav", role: "click" },
		{ songId: "A", filePath: "/drums.wav", role: "drums" },
	]);
	expect(groups).toEqual([
		{ songId: "A", paths: ["/drums.wav", "/bass.wav", "/click.wav"], roles: ["drums", "bass", "click"] },
		{ songId: "B", paths: ["/mix.wav"], roles: ["master"] },
	]);
});
