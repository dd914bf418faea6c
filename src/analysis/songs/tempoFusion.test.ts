import { expect, test } from "vitest";
import { fuseTempo, type StemResult } from "./tempoFusion.ts";

const click: StemResult = { role: "Misc", tempoSource: "click_onset_regression", clickDetected: true };

test.each<[string, StemResult[], object]>([
	[
		"both methods outvote a half tempo",
		[
			{ role: "Drums", tempoBpm: 120, tempoConfidence: 0.8, beatThisBpm: 120.2, beatThisIbiCv: 0.1 },
			{ role: "Bass", tempoBpm: 60.1, tempoConfidence: 0.6, beatThisBpm: 120.1, beatThisIbiCv: 0.2 },
		],
		{
			bpm: 120.12,
			confidence: 0.85,
			source: "tempo_fusion:consensus",
			agreementCount: 3,
			samples: [120, 120.2, 120.1],
			alternatives: [60.1],
			fusion: { levelRule: "cross_engine", levelShare: 0.89, familyCount: 1, soloWitness: false },
		},
	],
	[
		"the lighter tempo wins when only it has both methods",
		[
			{ role: "Drums", tempoBpm: 86, tempoConfidence: 0.9, beatThisBpm: 172, beatThisIbiCv: 0.08 },
			{ role: "Main Vocals", tempoBpm: 86, tempoConfidence: 0.7, beatThisBpm: 86, beatThisIbiCv: 0.3 },
		],
		{ bpm: 86, confidence: 0.65, source: "tempo_fusion:conflict", alternatives: [172] },
	],
	[
		"one estimate stays a guess",
		[{ role: "Master", tempoBpm: 128, tempoConfidence: 0.9 }],
		{ bpm: 128, confidence: 0.6, alternatives: [256, 64], fusion: { levelRule: "performance_band" } },
	],
	[
		"two stems are enough where the engine's methods agree",
		[
			{ role: "Drums", tempoBpm: 128, tempoConfidence: 0.9, tempoMethodsAgreed: true },
			{ role: "Bass", tempoBpm: 128, tempoConfidence: 0.6 },
		],
		{ bpm: 128, confidence: 0.85, fusion: { soloWitness: false } },
	],
	[
		"an even pulse names the beat",
		[
			{ role: "Keys", tempoBpm: 75, tempoConfidence: 0.8, beatThisBpm: 150, beatThisIbiCv: 0.03 },
			{ role: "Drums", tempoBpm: 75, tempoConfidence: 0.9, beatThisBpm: 75, beatThisIbiCv: 0.2 },
		],
		{ bpm: 150, confidence: 0.6, source: "tempo_fusion:conflict", alternatives: [75] },
	],
	[
		"stems in unrelated tempos are a conflict",
		[
			{ role: "Drums", tempoBpm: 120, tempoConfidence: 0.9, beatThisBpm: 120, beatThisIbiCv: 0.1 },
			{ role: "Bass", tempoBpm: 90, tempoConfidence: 0.9, beatThisBpm: 90, beatThisIbiCv: 0.1 },
		],
		{ bpm: 120, confidence: 0.65, alternatives: [240, 60, 90], fusion: { famShare: 0.58 } },
	],
	[
		"a bass that is heard a little off does not pull the click from the drums",
		[
			{ role: "Drums", tempoBpm: 139.999, tempoConfidence: 0.35 },
			{ role: "Drums", tempoBpm: 139.998, tempoConfidence: 0.35 },
			{ role: "Bass", tempoBpm: 137.5, tempoConfidence: 0.9 },
		],
		{ bpm: 140, agreementCount: 3 },
	],
	[
		"the drums know a slow beat from its double",
		[
			{ role: "Drums", tempoBpm: 84, tempoConfidence: 0.8 },
			{ role: "Bass", tempoBpm: 168, tempoConfidence: 0.8 },
			{ role: "Keys", tempoBpm: 168, tempoConfidence: 0.8 },
		],
		{ bpm: 84, alternatives: [168] },
	],
	[
		"a tempo beside a whole one is that one only where the click could not drift",
		[{ role: "Drums", tempoBpm: 79.99, tempoConfidence: 0.9, durationSeconds: 240 }],
		{ bpm: 79.99 },
	],
	[
		"a short piece cannot tell such tempos apart",
		[{ role: "Drums", tempoBpm: 79.99, tempoConfidence: 0.9, durationSeconds: 20 }],
		{ bpm: 80 },
	],
	[
		"an estimate without any confidence has no weight",
		[
			{ role: "Main Vocals", tempoBpm: 60, tempoConfidence: null },
			{ role: "Drums", tempoBpm: 120, beatThisBpm: 120, beatThisIbiCv: 0.1 },
		],
		{ bpm: 120, confidence: 0.85, alternatives: [60] },
	],
	[
		"a measured click needs no vote",
		[
			{ role: "Drums", tempoBpm: 90, beatThisBpm: 90 },
			{ ...click, tempoBpm: 127.996, beatThisBpm: 64 },
		],
		{ bpm: 128, confidence: 0.98, source: "click_onset_regression", alternatives: [255.99, 64] },
	],
	[
		"an impossible click is no click",
		[{ ...click, tempoBpm: 450, beatThisBpm: 100, beatThisIbiCv: 0.1 }],
		{ bpm: 100, confidence: 0.6 },
	],
	["nothing was measured", [{ role: "Drums" }, { ok: false, tempoBpm: 120 }], { bpm: null, source: "none" }],
])("%s", (_, results, expected) => {
	expect(fuseTempo(results)).toMatchObject(expected);
});
