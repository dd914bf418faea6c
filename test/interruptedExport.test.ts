import { type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { listFilesInFolder } from "../src/import/filesInFolder.ts";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { isTemporaryFile } from "../src/services/safeFiles.ts";
import { bundleForNode } from "../tools/bundle.mjs";
import { wavFile } from "./audioFiles.ts";
import { listSamples, readShow } from "./readShow.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const NAME = "Tour";
const KILLS = 8;
let folder: string;
let projectPath: string;
let alsPath: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	projectPath = join(folder, NAME);
	alsPath = join(projectPath, `${NAME}.als`);
});
beforeAll(() => bundleForNode({ "tests/interruptedExport": "tools/buildShow.ts" }));

/** Each version of a stem is longer, so that an export has to copy it again. */
function writeStems(version: number): void {
	for (const name of ["Feuer/Drums_120bpm.wav", "Feuer/Bass.wav", "Eis/Drums_90bpm.wav"]) {
		const path = join(folder, "Stems", name);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, wavFile({ sampleRate: 8000, data: new Uint8Array(8000 * 2 * (4 + version)) }));
	}
}

function startExport(options: SpawnOptions = {}) {
	const program = join(applicationRoot, "dist/tests/interruptedExport.js");
	const args = [program, join(folder, "Stems"), "--out", folder, "--name", NAME, "--no-engine"];
	return spawn(process.execPath, args, { stdio: "ignore", ...options });
}

async function exportShow(options?: SpawnOptions): Promise<void> {
	expect(await once(startExport(options), "exit")).toEqual([0, null]);
}

test("an export that is killed at any moment leaves a whole show, and the next one its room", async () => {
	writeStems(0);
	const start = performance.now();
	await exportShow();
	const duration = performance.now() - start;
	for (let kill = 1; kill <= KILLS; kill += 1) {
		writeStems(kill);
		const child = startExport();
		const ended = once(child, "exit");
		await Promise.race([ended, wait(duration * (0.2 + Math.random()))]);
		child.kill("SIGKILL");
		await ended;
		expect(readShow(alsPath).CLICK).toHaveLength(2);
		expect(listSamples(alsPath).filter((path) => readFileSync(path).length === 0)).toEqual([]);
	}
	await exportShow();

	const backups = readdirSync(join(projectPath, "Backups"));
	const sets = [alsPath, ...backups.map((name) => join(projectPath, "Backups", name))];
	const played = new Set(sets.flatMap((set) => listSamples(set, projectPath)));
	const files = listFilesInFolder(projectPath).filter(({ isDirectory }) => !isDirectory);
	const copies = files.filter(({ relativePath }) => relativePath.startsWith(join("Samples/Imported/Stems")));
	expect(copies.filter(({ path }) => !played.has(path))).toEqual([]);
	expect(files.filter(({ name }) => isTemporaryFile(name))).toEqual([]);
});

test("a set takes the last one's place when no power cut can take what it plays", async () => {
	const log = join(folder, "disk.log");
	const watch = `--import ${pathToFileURL(join(applicationRoot, "test/watchDisk.mjs"))}`;
	const env = { ...process.env, NODE_OPTIONS: watch, DISK_LOG: log };
	for (const version of [0, 1]) {
		writeStems(version);
		await exportShow({ env });
	}
	const events: { flushed?: string; from?: string; to?: string }[] = readFileSync(log, "utf8")
		.trimEnd()
		.split("\n")
		.map((line) => JSON.parse(line));
	const setInPlace = events.findLastIndex(({ to }) => to === alsPath);
	const safe = new Set<string>();
	for (const { flushed, from = "", to } of events.slice(0, setInPlace + 1)) {
		if (flushed) safe.add(flushed);
		if (to && safe.has(from)) safe.add(to);
	}
	const [backup = ""] = readdirSync(join(projectPath, "Backups"));
	const files = [alsPath, join(projectPath, "Backups", backup), ...listSamples(alsPath)];
	expect(files.length).toBeGreaterThan(40);
	expect(files.filter((path) => !safe.has(path))).toEqual([]);
	if (process.platform === "win32") return;
	expect(files.filter((path) => !safe.has(dirname(path)))).toEqual([]);
	expect(events.slice(setInPlace)).toContainEqual({ flushed: projectPath });
});
