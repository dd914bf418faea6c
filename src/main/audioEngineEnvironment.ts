import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { writeMainLog } from "../services/log.ts";
import type { DesktopFacts } from "./desktop/desktop.ts";

/** What an installed application brings for its audio engine, below "pyengine" in its resources. */
const BUNDLED_FILES = {
	GIGLOOM_PYTHON: "python/bin/python3",
	GIGLOOM_AUDIO_SCRIPT: "scripts/analyze_audio.py",
	GIGLOOM_MIX_SCRIPT: "scripts/mix_stems.py",
	GIGLOOM_STRIPE_SCRIPT: "scripts/stripe_ltc.py",
	GIGLOOM_BEAT_THIS_MODEL: "models/beat_this_small0.onnx",
	GIGLOOM_BEAT_THIS_PREPROC: "models/beat_this_preproc.npz",
};

/** The source tree has its own script and takes the system's Python, whatever the shell still remembers. */
const IGNORED_IN_DEVELOPMENT = ["GIGLOOM_PYTHON", "GIGLOOM_BEAT_THIS_MODEL", "GIGLOOM_BEAT_THIS_PREPROC"];

/** Child processes inherit this environment: the engine's runs, the mixes and the build. */
export function configurePackagedAudioEngine({ packaged, folders }: DesktopFacts): void {
	if (packaged)
		useBundledEngine(join(folders.resources, "pyengine"), join(folders.userData, "engine-scratch"));
	else useSourceTree();
}

function useSourceTree(): void {
	const staleScript = process.env.GIGLOOM_AUDIO_SCRIPT;
	if (staleScript) {
		writeMainLog("warn", `DEV: ignoriere veraltete GIGLOOM_AUDIO_SCRIPT=${staleScript} — nutze Repo-Script`);
	}
	for (const name of ["GIGLOOM_AUDIO_SCRIPT", ...IGNORED_IN_DEVELOPMENT]) delete process.env[name];
}

function useBundledEngine(engine: string, scratch: string): void {
	for (const [name, file] of Object.entries(BUNDLED_FILES)) {
		const path = join(engine, file);
		if (existsSync(path)) process.env[name] = path;
	}
	const cache = join(engine, "cache");
	const hasCache = existsSync(cache);
	if (hasCache) {
		Object.assign(process.env, {
			TORCH_HOME: join(cache, "torch"),
			HF_HOME: join(cache, "huggingface"),
			HF_HUB_OFFLINE: "1",
			TRANSFORMERS_OFFLINE: "1",
		});
	}
	try {
		mkdirSync(scratch, { recursive: true });
		process.env.GIGLOOM_PY_CWD = scratch;
	} catch (error) {
		writeMainLog("warn", `engine scratch dir failed: ${errorMessage(error)}`);
	}
	const { GIGLOOM_PYTHON: python = "(none)", GIGLOOM_AUDIO_SCRIPT: script = "(none)" } = process.env;
	writeMainLog(
		"info",
		`GIG LOOM embedded audio engine: python=${python} script=${script} cache=${hasCache ? "bundled" : "(none)"}`,
	);
}
