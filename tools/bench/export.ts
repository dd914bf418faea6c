import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { noiseBytes, wavFile } from "../../test/audioFiles.ts";
import { exportShow, importFolder } from "../show/show.ts";

const SONGS = 20;
const SECONDS = 30;
const STEMS = [
	"Kick",
	"Snare",
	"Toms",
	"Percussion",
	"Bass",
	"Guitar L",
	"Guitar R",
	"Keys",
	"Synth",
	"Strings",
	"Backing Vocals",
	"Lead Vocals",
];
const RUNS = 5;

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
const stemsFolder = join(folder, "Stems");
const target = join(folder, "Target");
const stepSeconds = new Map<string, number>();
try {
	writeStems();
	const songs = importFolder(stemsFolder);
	const copies: number[] = [];
	const exports: number[] = [];
	for (let run = 0; run < RUNS; run += 1) {
		copies.push(measure(() => execFileSync("cp", ["-r", "--reflink=never", stemsFolder, target])));
		exports.push(measure(() => exportSongs(songs)));
	}
	const copy = median(copies);
	const show = median(exports);
	console.log(`Copy of ${SONGS} songs with ${STEMS.length} stems: ${copy.toFixed(1)} s`);
	console.log(`Their export: ${show.toFixed(1)} s, ${(show / copy).toFixed(1)} times the copy  goal: 3`);
	for (const [step, seconds] of stepSeconds) console.log(`  ${step.padEnd(16)} ${seconds.toFixed(2)} s`);
	console.log(`Memory at most: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB  goal: 1024 MB`);
} finally {
	rmSync(folder, { recursive: true });
}

/** In seconds, until everything is on the disk. */
function measure(work: () => void): number {
	mkdirSync(target);
	const start = performance.now();
	work();
	execFileSync("sync");
	const end = performance.now();
	rmSync(target, { recursive: true });
	return (end - start) / 1000;
}

function exportSongs(songs: readonly SetlistSong[]): void {
	let step = "";
	let start = performance.now();
	const onProgress = ({ stage }: { stage: string }) => {
		if (stage === step) return;
		const now = performance.now();
		if (step) stepSeconds.set(step, (now - start) / 1000);
		step = stage;
		start = now;
	};
	const result = exportShow({ parentFolder: target, name: "Show", songs, useAudioEngine: false, onProgress });
	if (result.buildStatus !== "generated_with_real_als") throw new Error(result.blockers.join("\n"));
}

function median(values: readonly number[]): number {
	return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}

function writeStems(): void {
	const stem = wavFile({ channels: 2, bitDepth: 24, data: noiseBytes(SECONDS * 48000 * 2 * 3) });
	for (let song = 1; song <= SONGS; song += 1) {
		const songFolder = join(stemsFolder, `${song} Title ${song}`);
		mkdirSync(songFolder, { recursive: true });
		for (const name of STEMS) writeFileSync(join(songFolder, `${name}.wav`), stem);
	}
}
