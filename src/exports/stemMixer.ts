import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { computeAnalysisTimeoutMs } from "../analysis/engine/analysisTimeout.ts";
import { detectPythonExecutable } from "../analysis/engine/audioEngineSubprocess.ts";
import { type ProcessEnd, runToEnd } from "../analysis/engine/engineProcess.ts";
import { isRecord } from "../core/isRecord.ts";
import { sizeOf } from "../import/projectFs.ts";
import { applicationRoot } from "../services/applicationRoot.ts";
import { MIX_PARAMS_DEFAULT } from "./mixCacheKey.ts";
import type { MixMeta } from "./mixRecords.ts";

export interface MixOptions {
	targetSampleRate?: number;
	targetBitDepth?: number;
	targetPeakDbfs?: number;
}

/** Mixes the stems into one stereo file; rejects with the reason when there is none. */
export async function defaultMixStemViaPython(
	stemPaths: readonly string[],
	outputPath: string,
	options: MixOptions = {},
): Promise<MixMeta> {
	const python = detectPythonExecutable();
	if (!python) throw new Error("No Python interpreter found (set GIGLOOM_PYTHON or install python3).");
	const script = mixerScript();
	if (!existsSync(script)) throw new Error(`Stem mixer script not found at ${script}`);
	// A full path never looks like an option.
	const stems = stemPaths.map((path) => resolve(path));
	const {
		targetSampleRate = MIX_PARAMS_DEFAULT.sampleRate,
		targetBitDepth = MIX_PARAMS_DEFAULT.bitDepth,
		targetPeakDbfs = MIX_PARAMS_DEFAULT.peakDbfs,
	} = options;
	const args = [
		...[script, "--stems", ...stems, "--output", outputPath, "--rate", String(targetSampleRate)],
		...["--bit-depth", String(targetBitDepth), "--target-peak-dbfs", String(targetPeakDbfs)],
	];
	const timeoutMs = computeAnalysisTimeoutMs(
		stems.reduce((total, path) => total + sizeOf(path), 0),
		false,
	);
	const cwd = process.env.GIGLOOM_PY_CWD || undefined;
	const end = await runToEnd(python, args, { cwd, timeoutMs });
	if (end.exitCode === null) removeUnfinished(outputPath);
	if (end.timedOut) throw new Error(`The stem mixer took longer than ${timeoutMs / 1000} s and was ended.`);
	return replyOf(end);
}

/** A mixer that was ended cannot tidy up after itself. */
function removeUnfinished(outputPath: string): void {
	const folder = dirname(outputPath);
	const unfinished = readdirSync(folder).filter(
		(name) => name.startsWith(`${basename(outputPath)}.`) && name.endsWith(".part"),
	);
	for (const name of unfinished) rmSync(join(folder, name), { force: true });
}

function mixerScript(): string {
	const packaged = process.env.GIGLOOM_MIX_SCRIPT;
	return packaged && existsSync(packaged) ? packaged : join(applicationRoot, "scripts", "mix_stems.py");
}

function replyOf({ stdout, stderr, exitCode }: ProcessEnd): MixMeta {
	const reply = parseReply(stdout);
	if (isMixMeta(reply)) return reply;
	const reason = isRecord(reply) ? reply.error : null;
	const output = stderr.trim() || (isRecord(reply) ? "" : stdout.trim());
	throw new Error(String(reason || `mix_stems.py exited with code ${exitCode}: ${output}`));
}

function parseReply(stdout: string): unknown {
	try {
		return JSON.parse(stdout);
	} catch {
		return null;
	}
}

export function isMixMeta(value: unknown): value is MixMeta {
	return isRecord(value) && value.ok === true;
}
