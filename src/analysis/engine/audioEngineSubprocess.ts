import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { freemem, totalmem } from "node:os";
import { delimiter, join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import { sizeOf } from "../../import/projectFs.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import { mapOnAllCoresSync } from "../../services/workers.ts";
import { computeAnalysisTimeoutMs } from "./analysisTimeout.ts";
import { shouldRunDeep } from "./deepAnalysisGuard.ts";
import { type ProcessEnd, runToEnd } from "./engineProcess.ts";
import type { AudioEngineProbe, AudioOut, DeepRefusal } from "./engineRecords.ts";

/**
 * The road to the audio engine, a Python program that measures audio files. It is a help, no condition:
 * every failure comes back as a reply with a code, and the caller goes on with what file names tell.
 */
export interface AudioEngineOptions {
	/** Looks for sections more closely, where the machine has room for it. */
	deep?: boolean;
	/** Without one, the size of the files decides. */
	timeoutMs?: number | null;
	/** One for each file; a list of another length is not passed on. */
	roles?: readonly string[];
}

/** One run of the engine, which hears the files together. */
export interface AudioEngineJob extends AudioEngineOptions {
	filePaths: readonly string[];
}

/** A start of the engine for which everything has been found. */
interface EngineRun {
	command: string;
	args: string[];
	timeoutMs: number;
	deepSkipped?: DeepRefusal;
}

const DEV_SCRIPT_PATH = join(applicationRoot, "scripts", "analyze_audio.py");
const PYTHON_CANDIDATES = ["python3", "python"];
const STDERR_TAIL_LENGTH = 2000;

/** A run uses all cores, but not while it starts and ends. */
const RUNS_AT_ONCE = 2;

export async function runAudioEngine(
	filePaths: readonly string[],
	options: AudioEngineOptions = {},
): Promise<AudioOut> {
	return runEngine(prepareRun(filePaths, options));
}

/** The same for the build, which waits for the songs of a whole show. */
export function runAudioEngineSync(
	jobs: readonly AudioEngineJob[],
	onReply: () => void = () => {},
): AudioOut[] {
	const runs = jobs.map(({ filePaths, ...options }) => prepareRun(filePaths, options));
	try {
		return mapOnAllCoresSync<EngineRun | AudioOut, AudioOut>("audioEngine", runs, onReply, RUNS_AT_ONCE);
	} catch (error) {
		return runs.map(() => failure("spawn_failed", errorMessage(error)));
	}
}

/** Whether the engine could run, found out by letting it answer for a file that does not exist. */
export async function probeAudioEngine(): Promise<AudioEngineProbe> {
	const { errorCode = "" } = await runAudioEngine(["/__nonexistent__"], { timeoutMs: 60_000 });
	const reason = PROBE_REASONS.get(errorCode);
	const found = { pythonExecutable: detectPythonExecutable() ?? undefined };
	return reason ? { available: false, reason, ...found } : { available: true, ...found };
}

/** Any other failure is about the file, so the engine itself runs. */
const PROBE_REASONS = new Map([
	["python_not_installed", "python_not_installed"],
	["audio_script_missing", "audio_script_missing"],
	["missing_dependencies", "missing_dependencies"],
	["spawn_failed", "spawn_failed"],
	["subprocess_killed", "subprocess_killed"],
	["timeout_or_killed", "timeout_or_killed"],
	["audio_script_invalid_json", "audio_script_did_not_emit_json"],
]);

/** The script in the source tree wins over the one that a packaged application names. */
export function getResolvedAudioScriptPath(): string {
	const packaged = process.env.GIGLOOM_AUDIO_SCRIPT;
	return !existsSync(DEV_SCRIPT_PATH) && packaged && existsSync(packaged) ? packaged : DEV_SCRIPT_PATH;
}

let pythonExecutable: string | null | undefined;

/** Looked for once; a Python that is installed later is found after a restart. */
export function detectPythonExecutable(): string | null {
	if (pythonExecutable === undefined) {
		const candidates = [process.env.GIGLOOM_PYTHON ?? "", ...PYTHON_CANDIDATES];
		pythonExecutable =
			candidates.find((command) => !opensInstaller(command) && answersToVersion(command)) ?? null;
	}
	return pythonExecutable;
}

/** On a Mac without Apple's developer tools, its "python3" does nothing but offer them, at every call. */
function opensInstaller(command: string): boolean {
	if (process.platform !== "darwin") return false;
	const folders = (process.env.PATH ?? "").split(delimiter);
	const folder = folders.find((folder) => existsSync(join(folder, command)));
	return folder === "/usr/bin" && spawnSync("xcode-select", ["-p"]).status !== 0;
}

function answersToVersion(command: string): boolean {
	return (
		command !== "" && spawnSync(command, ["--version"], { stdio: "ignore", timeout: 10_000 }).status === 0
	);
}

function prepareRun(
	filePaths: readonly string[],
	{ deep: deepRequested = false, timeoutMs, roles }: AudioEngineOptions,
): EngineRun | AudioOut {
	if (filePaths.length === 0) return { ok: true, version: 1, results: {} };
	const command = detectPythonExecutable();
	if (!command) {
		return failure(
			"python_not_installed",
			"Install Python 3 with numpy, scipy and soundfile (pip install numpy scipy soundfile) to enable audio analysis.",
		);
	}
	const script = getResolvedAudioScriptPath();
	if (!existsSync(script)) return failure("audio_script_missing", `analyze_audio.py not found at ${script}`);

	const fileBytes = filePaths.reduce((total, path) => total + sizeOf(path), 0);
	// On macOS, memory that the system would give back at once does not count as free.
	const freeMemBytes = process.platform === "darwin" ? totalmem() : freemem();
	const { deep, reason } = shouldRunDeep({ deepRequested, fileBytes, freeMemBytes });
	return {
		command,
		args: [
			script,
			"--files",
			...filePaths,
			...(deep ? ["--deep-sections"] : []),
			...(roles?.length === filePaths.length ? ["--roles", ...roles] : []),
		],
		timeoutMs: timeoutMs ?? computeAnalysisTimeoutMs(fileBytes, deep),
		...(reason !== "ok" && reason !== "not_requested" && { deepSkipped: reason }),
	};
}

export async function runEngine(run: EngineRun | AudioOut): Promise<AudioOut> {
	if (!("command" in run)) return run;
	const cwd = process.env.GIGLOOM_PY_CWD || undefined;
	try {
		return replyOf(run, await runToEnd(run.command, run.args, { cwd, timeoutMs: run.timeoutMs }));
	} catch (error) {
		return failure("spawn_failed", errorMessage(error));
	}
}

function replyOf(
	{ timeoutMs, deepSkipped }: EngineRun,
	{ stdout, stderr, exitCode, signal, timedOut }: ProcessEnd,
): AudioOut {
	const tail = stderr.slice(-STDERR_TAIL_LENGTH);
	if (timedOut) {
		return {
			...failure("timeout_or_killed", `Audio engine exceeded ${timeoutMs}ms`),
			stderr: tail,
			partialStdoutLength: stdout.length,
		};
	}
	if (signal || (exitCode !== 0 && stdout === "")) {
		const message =
			`Python subprocess died silently — code=${exitCode} signal=${signal} stdoutLen=${stdout.length} ` +
			`stderrLen=${stderr.length}. Likely missing entitlements on embedded Python binary. ` +
			"Verify with: codesign -d --entitlements - <python3.11>";
		return { ...failure("subprocess_killed", message), stderr: tail, exitCode, signal };
	}
	const reply = parseReply(stdout || "{}");
	if (!reply) {
		const message = `Exit code ${exitCode}; stdout was not valid JSON.`;
		return { ...failure("audio_script_invalid_json", message), stderr: tail };
	}
	return { ...reply, ...(tail && { stderr: tail }), ...(deepSkipped && { deepSkipped }) };
}

/**
 * Python writes numbers that are none as NaN and -Infinity, which JSON does not know. Such a value was not
 * measured, and it must not cost the other files their results.
 */
const TEXTS_AND_NON_NUMBERS = /"(?:\\.|[^"\\])*"|-?Infinity|NaN/g;

export function parseReply(stdout: string): AudioOut | null {
	try {
		const reply: AudioOut = JSON.parse(
			stdout.replace(TEXTS_AND_NON_NUMBERS, (found) => (found.startsWith('"') ? found : "null")),
		);
		return isRecord(reply) ? reply : null;
	} catch {
		return null;
	}
}

function failure(errorCode: string, message: string): AudioOut {
	return { ok: false, errorCode, errorMessage: message, results: {} };
}
