import { existsSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { logger } from "../../core/logger.ts";
import { sizeOf } from "../../import/projectFs.ts";
import { computeAnalysisTimeoutMs } from "./analysisTimeout.ts";
import { detectPythonExecutable, getResolvedAudioScriptPath, parseReply } from "./audioEngineSubprocess.ts";
import { type ProcessEnd, runToEnd } from "./engineProcess.ts";

export interface UnpackedAudio {
	/** The source is a copy that was broken off. */
	isCutOff: boolean;
	/** Of the source. */
	channels: number | null;
}

/**
 * Makes a file that Live plays of one that is compressed or has more than two channels. Null where there is no engine,
 * or where it cannot read the file. Throws the system's reason, for example that the disk is full.
 */
export async function unpackAudio(source: string, target: string): Promise<UnpackedAudio | null> {
	const python = detectPythonExecutable();
	const script = join(dirname(getResolvedAudioScriptPath()), "unpack_stem.py");
	if (!python || !existsSync(script)) return null;
	// A full path never looks like an option.
	const args = [script, "--input", resolve(source), "--output", resolve(target)];
	const timeoutMs = computeAnalysisTimeoutMs(sizeOf(source), false);
	const warn = (reason: string) => logger.warn(`${source} could not be unpacked.`, reason);
	let end: ProcessEnd;
	try {
		end = await runToEnd(python, args, { cwd: process.env.GIGLOOM_PY_CWD || undefined, timeoutMs });
	} catch (error) {
		warn(errorMessage(error));
		return null;
	}
	const { cut_off, channels = null, errorMessage: reason = "" } = parseReply(end.stdout) ?? {};
	if (end.exitCode === 0) return { isCutOff: cut_off === true, channels };
	warn(end.stdout || end.stderr);
	if (/^E[A-Z]+: /.test(reason)) throw new Error(reason);
	return null;
}
