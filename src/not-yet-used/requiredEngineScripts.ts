// Waits for the installers.

/** One file of the engine and what does not work without it. */
export interface EngineFile {
	name: string;
	feature: string;
}

const SHARED_MODULES = [
	...["__init__", "analysis", "answer", "audio", "click_fit", "clicks", "harmony"],
	...["limiter", "loudness", "meter", "mp3", "rhythm", "song", "sound", "steadiness", "structure"],
];

/** Everything that an installed application needs below pyengine/scripts. */
export const REQUIRED_ENGINE_SCRIPTS: readonly EngineFile[] = [
	{ name: "analyze_audio.py", feature: "Audio-Analyse (BPM/Key/Sections)" },
	{ name: "mix_stems.py", feature: "Lightshow-/CuePoints-Stem-Mixer" },
	{ name: "unpack_stem.py", feature: "MP3-, FLAC- und OGG-Stems" },
	{ name: "stripe_ltc.py", feature: "CuePoints-LTC-Striping" },
	...SHARED_MODULES.map((name) => ({ name: `engine/${name}.py`, feature: "Audio-Engine (alle Programme)" })),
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
