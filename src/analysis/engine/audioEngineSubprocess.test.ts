import { chmodSync, readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import { pretendSystem } from "../../../test/pretendSystem.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { DEEP_MAX_FILE_BYTES } from "./deepAnalysisGuard.ts";
import type { AudioOut } from "./engineRecords.ts";

const folder = temporaryFolder(afterAll);
const script = join(folder, "analyze_audio.py");

/** Stands in for Python: it takes the first file of a run as the program to run, and knows no missing file. */
const interpreter = join(folder, "interpreter");
const INTERPRETER = `#!/bin/sh
[ "$1" = --version ] && exit
[ -e "$3" ] && exec sh "$3" "$@"
echo '{"ok":false,"errorCode":"no_such_file"}'
`;

beforeAll(() => {
	writeFileSync(interpreter, INTERPRETER);
	chmodSync(interpreter, 0o755);
	writeFileSync(script, "");
	vi.stubEnv("GIGLOOM_PYTHON", interpreter);
	vi.stubEnv("GIGLOOM_AUDIO_SCRIPT", script);
});

afterAll(() => vi.unstubAllEnvs());

/** The module as a new process finds it. */
async function freshModule() {
	vi.resetModules();
	return import("./audioEngineSubprocess.ts");
}

function program(text: string): string {
	const file = join(folder, "program");
	writeFileSync(file, text);
	return file;
}

test.each<[string, string, AudioOut]>([
	["a reply", `echo '{"ok":true,"results":{"/a.wav":{}}}'`, { ok: true, results: { "/a.wav": {} } }],
	["a reply before an exit with an error", `echo '{"ok":false,"errorCode":"x"}'; exit 1`, { errorCode: "x" }],
	["warnings beside the reply", `echo '{"ok":true}'; echo slow >&2`, { ok: true, stderr: "slow\n" }],
	[
		"values that are no numbers",
		`echo '{"results":{"-Infinity \\" NaN":{"peakDbfs":-Infinity,"integratedLufs":NaN}}}'`,
		{ results: { '-Infinity " NaN': { peakDbfs: null, integratedLufs: null } } },
	],
	["text", "echo hello", { ok: false, errorCode: "audio_script_invalid_json", results: {} }],
	["a list", "echo '[]'", { ok: false, errorCode: "audio_script_invalid_json" }],
	["nothing and an error", "exit 3", { ok: false, errorCode: "subprocess_killed", exitCode: 3 }],
	["a death by signal", "kill -9 $$", { ok: false, errorCode: "subprocess_killed", signal: "SIGKILL" }],
	["endless output", "cat /dev/zero", { ok: false, errorCode: "spawn_failed", results: {} }],
])("answers for %s", async (_, text, expected) => {
	const { runAudioEngine } = await freshModule();
	expect(await runAudioEngine([program(text)])).toMatchObject(expected);
});

type Run = (filePaths: string[], timeoutMs?: number) => Promise<AudioOut | undefined>;

describe.each<[string, Run]>([
	[
		"runAudioEngine",
		async (filePaths, timeoutMs) => (await freshModule()).runAudioEngine(filePaths, { timeoutMs }),
	],
	[
		"runAudioEngineSync",
		async (filePaths, timeoutMs) => (await freshModule()).runAudioEngineSync([{ filePaths, timeoutMs }])[0],
	],
])("%s", (name, run) => {
	test("ends the engine with all its workers at the time limit", async () => {
		const pulse = join(folder, `${name}-pulse`);
		const worker = `(while :; do echo >> '${pulse}'; sleep 0.02; done) &`;
		const reply = await run([program(`${worker} echo partial; wait`)], 1000);
		expect(reply).toMatchObject({ ok: false, errorCode: "timeout_or_killed", results: {} });

		const pulses = readFileSync(pulse).length;
		expect(pulses).toBeGreaterThan(0);
		await wait(200);
		expect(readFileSync(pulse).length).toBe(pulses);
	});

	test("does not wait for a worker that outlives the engine", async () => {
		expect(await run([program(`sleep 60 & echo '{"ok":true}'`)])).toEqual({ ok: true });
	});
});

test("tells the engine files and roles", async () => {
	const { runAudioEngine } = await freshModule();
	const file = program(`shift; printf '{"engineMarker":"'; printf '%s|' "$@"; printf '"}'`);
	const argumentsFor = async (roles: string[]) =>
		(await runAudioEngine([file, "/b c.wav"], { roles })).engineMarker;
	expect(await argumentsFor(["drums", ""])).toBe(`--files|${file}|/b c.wav|--roles|drums||`);
	expect(await argumentsFor(["drums"])).toBe(`--files|${file}|/b c.wav|`);
});

test("runs a song that is too large for a deep analysis in the standard way", async () => {
	const { runAudioEngine } = await freshModule();
	const file = program(`printf '{"ok":true,"engineMarker":"%s"}' "$*"`);
	const longStem = join(folder, "long.wav");
	writeFileSync(longStem, "");
	truncateSync(longStem, DEEP_MAX_FILE_BYTES);
	const reply = await runAudioEngine([file, longStem], { deep: true });
	expect(reply).toMatchObject({ ok: true, deepSkipped: "file_too_large" });
	expect(reply.engineMarker).not.toContain("--deep-sections");
});

test("an engine that answers for a missing file is available", async () => {
	const { probeAudioEngine } = await freshModule();
	expect(await probeAudioEngine()).toEqual({ available: true, pythonExecutable: interpreter });
});

test("goes on without a Python, and says what to install", async () => {
	vi.stubEnv("GIGLOOM_PYTHON", "/missing/python");
	vi.stubEnv("PATH", folder);
	const { runAudioEngine, probeAudioEngine } = await freshModule();
	expect(await runAudioEngine([])).toEqual({ ok: true, version: 1, results: {} });
	expect(await runAudioEngine(["/a.wav"])).toMatchObject({
		ok: false,
		errorCode: "python_not_installed",
		errorMessage: expect.stringContaining("numpy scipy soundfile"),
	});
	expect(await probeAudioEngine()).toEqual({ available: false, reason: "python_not_installed" });
});

test("leaves the installer closed that Apple has in Python's place", async () => {
	vi.stubEnv("GIGLOOM_PYTHON", "");
	vi.stubEnv("PATH", "/usr/bin");
	pretendSystem("darwin", onTestFinished);
	expect((await freshModule()).detectPythonExecutable()).toBeNull();
});
