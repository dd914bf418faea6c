import { existsSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import { sizeOf } from "../../import/projectFs.ts";
import { computeAnalysisTimeoutMs } from "./analysisTimeout.ts";
import { detectPythonExecutable, getResolvedAudioScriptPath } from "./audioEngineSubprocess.ts";
import { runToEnd } from "./engineProcess.ts";

/** Makes a WAV file of a compressed one. False where there is no engine, or where it cannot read the file. */
export async function unpackAudio(source: string, target: string): Promise<boolean> {
	const python = detectPythonExecutable();
	const script = join(dirname(getResolvedAudioScriptPath()), "unpack_stem.py");
	if (!python || !existsSync(script)) return false;
	// A full path never looks like an option.
	const args = [script, "--input", resolve(source), "--output", resolve(target)];
	const timeoutMs = computeAnalysisTimeoutMs(sizeOf(source), false);
	try {
		const end = await runToEnd(python, args, { cwd: process.env.GIGLOOM_PY_CWD || undefined, timeoutMs });
		if (end.exitCode !== 0) logger.warn(`${source} could not be unpacked.`, end.stdout || end.stderr);
		return end.exitCode === 0;
	} catch (error) {
		logger.warn(`${source} could not be unpacked.`, errorMessage(error));
		return false;
	}
}
