import { existsSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { computeAnalysisTimeoutMs } from "../analysis/engine/analysisTimeout.ts";
import { detectPythonExecutable } from "../analysis/engine/audioEngineSubprocess.ts";
import { type ProcessEnd, runToEnd } from "../analysis/engine/engineProcess.ts";
import { isRecord } from "../core/isRecord.ts";
import { sizeOf } from "../import/projectFs.ts";
import { applicationRoot } from "../services/applicationRoot.ts";
import type { MixMeta } from "./mixRecords.ts";
import { removeUnfinishedFiles } from "./unfinishedFiles.ts";

/** A program of the audio engine that makes one audio file out of others. */
export interface AudioScript {
	title: string;
	file: string;
	/** Names the packaged program's copy. */
	variable: string;
}

/** Without these, which it names by their places in the list, the mixer can mix the others. */
export class UnreadableStems extends Error {
	constructor(
		message: string,
		readonly places: readonly unknown[],
	) {
		super(message);
	}
}

/** Gives the script's reply; rejects with the reason when there is no new file. */
export async function runAudioScript(
	script: AudioScript,
	inputs: readonly string[],
	outputPath: string,
	args: readonly string[],
): Promise<MixMeta> {
	const python = detectPythonExecutable();
	if (!python) throw new Error("No Python interpreter found (set GIGLOOM_PYTHON or install python3).");
	const path = pathOf(script);
	if (!existsSync(path)) throw new Error(`${script.title} script not found at ${path}`);
	const timeoutMs = computeAnalysisTimeoutMs(
		inputs.reduce((total, input) => total + sizeOf(input), 0),
		false,
	);
	const cwd = process.env.GIGLOOM_PY_CWD || undefined;
	const end = await runToEnd(python, [path, ...args, "--output", outputPath], { cwd, timeoutMs });
	// A script that was ended cannot tidy up after itself.
	if (end.exitCode === null) removeUnfinishedFiles(dirname(outputPath), basename(outputPath));
	if (end.timedOut) {
		throw new Error(
			`The ${script.title.toLowerCase()} took longer than ${timeoutMs / 1000} s and was ended.`,
		);
	}
	return replyOf(script, end);
}

function pathOf({ file, variable }: AudioScript): string {
	const packaged = process.env[variable];
	return packaged && existsSync(packaged) ? packaged : join(applicationRoot, "scripts", file);
}

function replyOf({ file }: AudioScript, { stdout, stderr, exitCode }: ProcessEnd): MixMeta {
	const reply = parseReply(stdout);
	if (isMixMeta(reply)) return reply;
	const { error, unreadable_stems: unreadable } = isRecord(reply) ? reply : {};
	const output = stderr.trim() || (isRecord(reply) ? "" : stdout.trim());
	const reason = String(error || `${file} exited with code ${exitCode}: ${output}`);
	throw Array.isArray(unreadable) ? new UnreadableStems(reason, unreadable) : new Error(reason);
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
