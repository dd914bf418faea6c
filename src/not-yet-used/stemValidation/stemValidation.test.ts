import { describe, expect, test } from "vitest";
import type { ValidationSettingsInput } from "../../core/project/validationSettings.ts";
import type { ValidatedStem } from "./stemFileChecks.ts";
import { buildStemValidationReport } from "./stemValidation.ts";

/** A stem without any finding. */
const drums: ValidatedStem = {
	id: "drums",
	originalFileName: "Drums.wav",
	songName: "Night Drive",
	assignedStemSlot: "Drums",
	reviewStatus: "confirmed",
	confidence: "high",
	format: "WAV",
	fileSizeBytes: 1000,
	durationSeconds: 200,
	sampleRate: 48000,
	channels: 2,
	bitDepth: 24,
	readable: true,
	audioQuality: {
		peakDb: -6,
		hasClipping: false,
		clippingSampleCount: 0,
		leadingSilenceMs: 50,
		trailingSilenceMs: 200,
	},
};
const bass = { ...drums, id: "bass", originalFileName: "Bass.wav", assignedStemSlot: "Bass" };

function validate(stems: ValidatedStem[], validationSettings: ValidationSettingsInput = {}) {
	return buildStemValidationReport({ stems, validationSettings });
}

test("a flawless stem passes every check", () => {
	const report = validate([drums]);
	expect(report.fileResults[0]?.checks.map(({ status }) => status)).toEqual(Array(11).fill("ok"));
	expect(report).toMatchObject({
		status: "ok",
		issues: [],
		summary: { songsChecked: 1, stemsChecked: 1, ok: 2, needsReview: 0 },
		songResults: [{ songName: "Night Drive", songArrangementType: "single_file" }],
		settingsSnapshot: { durationToleranceMs: 500, generatedAt: report.createdAt },
	});
});

describe("a file's flaw is named", () => {
	const quality = (values: ValidatedStem["audioQuality"]) => ({
		audioQuality: { ...drums.audioQuality, ...values },
	});
	test.each<[string, ValidatedStem, ValidationSettingsInput?]>([
		["Datei nicht lesbar und vom Build ausgeschlossen", { readable: false }],
		["Nicht bevorzugtes Format (MP3)", { format: "mp3" }],
		["Dateigröße fehlt/0", { fileSizeBytes: null }],
		["Sehr kurze Datei", { durationSeconds: 0.5 }],
		["Nicht bevorzugte Sample Rate (8000)", { sampleRate: 8000 }],
		["Ungewöhnlich niedrige Sample Rate (8000)", { sampleRate: 8000 }, { preferredSampleRates: [] }],
		["Mono Music Stem (1ch)", { channels: 1 }, { warnOnMonoMusicStems: true }],
		["Leading Silence", quality({ leadingSilenceMs: 101 })],
		["Trailing Silence", { hasTrailingSilence: true }],
		["Peak nahe 0dBFS (-0.50 dB)", quality({ peakDb: -0.5 })],
		["Clipping erkannt", quality({ clippingSampleCount: 1 })],
		["Peak/Silence Analyse nicht unterstützt", { audioQuality: { qualityStatus: "unsupported" } }],
	])("%s", (text, flaw, settings) => {
		const report = validate([{ ...drums, ...flaw }], settings);
		expect(report).toMatchObject({ status: "warning", warnings: [`${text}: Drums.wav`], blockers: [] });
	});

	test.each<[string, ValidatedStem, ValidationSettingsInput?]>([
		["Datei nicht lesbar (Pflichtslot)", { readable: false }, { requiredStemSlots: ["Drums"] }],
		["Nicht erlaubtes Format (OGG)", { format: "ogg" }],
		["Clipping erkannt", { hasClipping: true }, { treatClippingAsBlocker: true }],
	])("%s, and stops the build", (text, flaw, settings) => {
		const report = validate([{ ...drums, ...flaw }], settings);
		expect(report).toMatchObject({
			status: "blocker",
			blockers: [`${text}: Drums.wav`],
			hardBlockersCount: 1,
			topIssueGroups: [{ severity: "blocker", count: 1 }],
		});
	});
});

describe("a song's stems must fit together", () => {
	const stems = (values: ValidatedStem) => [drums, { ...bass, ...values }];
	const complete = { recommendedStemSlots: [] };
	test.each<[string, ValidatedStem[], ValidationSettingsInput]>([
		["Längenabweichung (600ms) in Song Night Drive.", stems({ durationSeconds: 200.6 }), complete],
		[
			"Längenabweichung von 6.0s in Song Night Drive (längster vs. kürzester Stem). Normal bei Stem-Exporten.",
			stems({ durationSeconds: 206 }),
			complete,
		],
		[
			"Längenabweichung (6000ms) in Song Night Drive; für Arrangement playback_bundle nicht blockierend.",
			stems({ durationSeconds: 206, technicalRole: "click" }),
			complete,
		],
		["Mehrere Sample Rates in Song Night Drive: 48000, 44100", stems({ sampleRate: 44100 }), complete],
		["Doppelte StemSlots in Song Night Drive: Drums", stems({ assignedStemSlot: "Drums" }), complete],
		["Empfohlene StemSlots fehlen in Song Night Drive: Click, Guide Vocals", stems({}), {}],
	])("%s", (text, songStems, settings) => {
		expect(validate(songStems, settings)).toMatchObject({ status: "warning", warnings: [text] });
	});

	test("or stop the build, where the settings say so", () => {
		const settings = { ...complete, treatLengthMismatchAsBlocker: true, requiredStemSlots: ["Click"] };
		expect(validate(stems({ durationSeconds: 206 }), settings).blockers).toEqual([
			"Starke Längenabweichung (6000ms) in Song Night Drive.",
			"Pflicht-StemSlots fehlen in Song Night Drive: Click",
		]);
	});
});

test("doubts about role and song ask for a review and leave the status alone", () => {
	const doubtful = {
		...drums,
		assignedStemSlot: "Misc",
		songName: "Unbekannter Song",
		confidence: "low" as const,
	};
	const report = validate([doubtful, { ...doubtful, songName: "Home" }]);
	expect(report).toMatchObject({ status: "ok", reviewRequiredCount: 3 });
	expect(report.issues.map(({ code, entityName }) => [code, entityName])).toEqual([
		["stem_unknown_role", "Drums.wav"],
		["stem_unknown_song", "Unbekannter Song"],
		["stem_low_confidence", "Drums.wav"],
	]);
});

test("a project without stems can be built only as a scaffold", () => {
	const song = { id: "song1", name: "Home", bpm: 120, durationSeconds: 200 };
	expect(buildStemValidationReport({ songs: [song] })).toMatchObject({ status: "warning", infosCount: 1 });
	expect(buildStemValidationReport({ songs: [song, { ...song, bpm: null }] })).toMatchObject({
		status: "blocker",
		blockers: ["Keine Stems für Validation vorhanden."],
		suggestions: ["Importiere zuerst Stems oder Song-Ordner."],
		issues: [{ code: "stem_missing_required_slot", entityType: "project", entityName: "project" }],
	});
});
