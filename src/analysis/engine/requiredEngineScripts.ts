/** One file of the engine and what does not work without it. */
export interface EngineFile {
	name: string;
	feature: string;
}

export const REQUIRED_ENGINE_SCRIPTS: readonly EngineFile[] = [
	{ name: "analyze_audio.py", feature: "Audio-Analyse (BPM/Key/Sections)" },
	{ name: "mix_stems.py", feature: "Lightshow-/CuePoints-Stem-Mixer" },
	{ name: "stripe_ltc.py", feature: "CuePoints-LTC-Striping" },
	{ name: "beat_this_onnx.py", feature: "Beat-This-Tempo-Quelle (Fusion 1.2.0)" },
];

export const REQUIRED_ENGINE_MODELS: readonly EngineFile[] = [
	{ name: "beat_this_small0.onnx", feature: "Beat-This-Modell (MIT, 10.6 MB)" },
	{ name: "beat_this_preproc.npz", feature: "Beat-This-Preprocessing (Fenster+Mel-FB)" },
];

export interface EngineProblem extends EngineFile {
	reason: "missing" | "empty";
}

/** What a packaged application lacks of the engine, so that it is found before the application ships. */
export function evaluateEngineScripts(staged: readonly { name: string; exists: boolean; size: number }[]): {
	ok: boolean;
	problems: EngineProblem[];
} {
	const byName = new Map(staged.map((file) => [file.name, file]));
	const problems: EngineProblem[] = [];
	for (const script of REQUIRED_ENGINE_SCRIPTS) {
		const file = byName.get(script.name);
		if (!file?.exists) problems.push({ ...script, reason: "missing" });
		else if (file.size <= 0) problems.push({ ...script, reason: "empty" });
	}
	return { ok: problems.length === 0, problems };
}
