import { expect, test } from "vitest";
import { aggregateSong, snapBpmToHalfStep } from "./audioResultAggregator.ts";
import type { StemResult } from "./tempoFusion.ts";

test.each([{ tempoFusion: true }, { tempoFusion: false }])(
	"nothing is known of failed stems (%o)",
	(options) => {
		expect(aggregateSong([{ ok: false, tempoBpm: 120, integratedLufs: -9 }], options)).toEqual({
			bpm: null,
			bpmConfidence: 0,
			bpmAgreementCount: 0,
			bpmSamples: [],
			bpmSource: "none",
			tempoAlternatives: [],
			key: null,
			keyMode: null,
			keyConfidence: 0,
			keyVotes: 0,
			durationSeconds: null,
			sections: [],
			integratedLufs: null,
			loudnessStemCount: 0,
			loudnessSource: "none",
			stemCountAnalyzed: 0,
		});
	},
);

test.each<[string, StemResult[], object]>([
	[
		"the middle of the stems on which both methods agree, without outliers",
		[
			{ tempoBpm: 121, tempoConfidence: 0.8, tempoMethodsAgreed: true },
			{ tempoBpm: 60.6, tempoConfidence: 0.6 },
			{ tempoBpm: 128, tempoConfidence: 0.9, tempoMethodsAgreed: true },
			{ tempoBpm: 95, tempoConfidence: 0.5 },
		],
		{ bpm: 121, bpmSamples: [121], bpmAgreementCount: 1, bpmConfidence: 0.8 },
	],
	[
		"two sure stems",
		[
			{ tempoBpm: 120, tempoConfidence: 0.6, tempoMethodsAgreed: true },
			{ tempoBpm: 120.3, tempoConfidence: 0.7, tempoMethodsAgreed: true },
		],
		{ bpm: 120.15, bpmAgreementCount: 2, bpmConfidence: 0.92, bpmSource: "audio_engine_aggregated" },
	],
	[
		"the drums as they are",
		[
			{ role: "Keys", tempoBpm: 118, percussiveRatio: 0.9 },
			{ role: "Drums", tempoBpm: 240 },
		],
		{ bpm: 240, bpmConfidence: 0.7, bpmSource: "audio_engine:drums" },
	],
	[
		"the most rhythmic stem",
		[
			{ role: "Keys", tempoBpm: 118, percussiveRatio: 0.4 },
			{ role: "Bass", tempoBpm: 59, percussiveRatio: 0.7 },
			{ role: "Guide Vocals", tempoBpm: 100, percussiveRatio: 0.9 },
		],
		{ bpm: 59, bpmSource: "audio_engine:highest_percussive_ratio" },
	],
	[
		"the only musical stem",
		[{ role: "Keys", tempoBpm: 118, percussiveRatio: 0.4 }],
		{ bpm: 118, bpmSource: "audio_engine:single" },
	],
	[
		"a measured click",
		[
			{ role: "Drums", tempoBpm: 90 },
			{ role: "Click", tempoSource: "click_onset_regression", tempoBpm: 128.004 },
		],
		{ bpm: 128, bpmConfidence: 0.95, bpmSource: "click_onset_regression" },
	],
])("without fusion, the tempo is that of %s", (_, results, expected) => {
	expect(aggregateSong(results)).toMatchObject(expected);
});

test.each([
	[60, 120],
	[39, 39],
	[70, 70],
	[180, 180],
	[181, 90.5],
	[262, 262],
	[120.04, 120],
	[120.2, 120.2],
	[0, null],
])("a tempo of %d counts as %s", (raw, expected) => {
	expect(snapBpmToHalfStep(raw)).toBe(expected);
});

const inA = { keyEstimate: "A", keyMode: "Minor" };
const inC = { keyEstimate: "C", keyMode: "major" };

test.each<[string, StemResult[], object]>([
	[
		"two weaker stems outvote a strong one",
		[
			{ ...inC, role: "Main Vocals", keyConfidence: 0.9 },
			{ ...inA, role: "Bass", keyConfidence: 0.8 },
			{ ...inA, role: "Keys", keyConfidence: 0.7 },
		],
		{ key: "A", keyMode: "minor", keyConfidence: 0.75, keyVotes: 2 },
	],
	[
		"stems that were heard together are as sure as their one answer",
		[
			{ ...inA, role: "Master", keyConfidence: 0.4, songIntegratedLufs: -14 },
			{ ...inA, role: "Keys", keyConfidence: 0.4, songIntegratedLufs: -14 },
		],
		{ key: "A", keyConfidence: 0.4, keyVotes: 2 },
	],
	["one voice is enough", [{ ...inA, role: "Master", keyConfidence: 0.4 }], { key: "A", keyConfidence: 0.6 }],
	[
		"unanimous stems are sure",
		[
			{ ...inA, role: "Master", keyConfidence: 0.6 },
			{ ...inA, role: "Master", keyConfidence: 0.6 },
		],
		{ key: "A", keyConfidence: 0.85 },
	],
	[
		"drums and doubtful stems do not vote",
		[
			{ ...inA, role: "Drums", keyConfidence: 0.9 },
			{ ...inA, role: "Keys", keyConfidence: 0.15 },
		],
		{ key: null, keyVotes: 0 },
	],
])("%s on the key", (_, results, expected) => {
	expect(aggregateSong(results)).toMatchObject(expected);
});

test("length, sections and loudness come from all stems", () => {
	const sections = (name: string, count: number) =>
		Array.from({ length: count }, () => ({ name, startSeconds: 0, endSeconds: 1, confidence: 1 }));
	const verdict = aggregateSong([
		{ durationSeconds: 200, integratedLufs: -14, sections: sections("short", 5) },
		{ durationSeconds: 210, integratedLufs: -14, sections: sections("long", 5) },
		{ durationSeconds: 220, integratedLufs: null, sections: sections("coarse", 4) },
	]);
	expect(verdict).toMatchObject({ durationSeconds: 220, integratedLufs: -10.99, loudnessStemCount: 2 });
	expect(verdict.sections).toEqual(sections("long", 5));

	const heardTogether = aggregateSong([
		{ role: "Drums", tempoBpm: 120, sections: sections("in the song's bars", 4), songIntegratedLufs: -16 },
		{ role: "Keys", tempoBpm: 80, sections: sections("in other bars", 5), integratedLufs: -14 },
	]);
	expect(heardTogether).toMatchObject({ integratedLufs: -16, loudnessSource: "stems_together" });
	expect(heardTogether.sections).toEqual(sections("in the song's bars", 4));
});
