/*
 * Times the export of a show with 20 songs of 12 stems against a plain copy of those stems. Each
 * round copies them, exports once with flushing turned off, then exports twice with it on. The
 * second of these finds the result of the first in place, while the others start without a target
 * folder. Medians of the rounds are printed, followed by the seconds of each step.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setEnvironmentData } from "node:worker_threads";
import type { SetlistSong } from "../../src/planning/setlist/setlistSong.ts";
import { noiseBytes, wavFile } from "../../test/audioFiles.ts";
import { type DiskTime, measureDiskTime, median } from "../diskTime.ts";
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
/**
 * Filled by exportSongs, which appends one figure each time a step ends.
 */
const stepSeconds = new Map<string, number[]>();
try {
	writeStems();
	const songs = importFolder(stemsFolder);
	const copies: DiskTime[] = [];
	const unflushed: DiskTime[] = [];
	const first: DiskTime[] = [];
	const second: DiskTime[] = [];
	for (let run = 0; run < RUNS; run += 1) {
		copies.push(
			await measureDiskTime(() => execFileSync("cp", ["-r", "--reflink=never", stemsFolder, target])),
		);
		rmSync(target, { recursive: true });
		// Environment data reaches only workers started after it is set, so it is switched on
		// before the export and off again before those that count.
		setEnvironmentData("leavesUnflushed", true);
		unflushed.push(await measureDiskTime(() => exportSongs(songs)));
		setEnvironmentData("leavesUnflushed", false);
		rmSync(target, { recursive: true });
		// Drops the unflushed export and the earlier rounds; what gets printed at the end is the
		// last round, first export before second.
		stepSeconds.clear();
		first.push(await measureDiskTime(() => exportSongs(songs)));
		second.push(await measureDiskTime(() => exportSongs(songs)));
		rmSync(target, { recursive: true });
	}
	console.log(`${SONGS} songs with ${STEMS.length} stems`);
	const copy = report("Copy", copies);
	report("First export if it flushed nothing", unflushed, copy);
	report("First export", first, copy, 3);
	report("Second export", second, copy, 1);
	for (const [step, seconds] of stepSeconds) {
		console.log(`  ${step.padEnd(16)} ${seconds.map((each) => `${each.toFixed(2)} s`).join("  ")}`);
	}
	console.log(`Memory at most: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB  goal: 1024 MB`);
} finally {
	rmSync(folder, { recursive: true });
}

/** Gives the seconds until all is on the disk. */
function report(title: string, runs: readonly DiskTime[], copySeconds?: number, goal?: number): number {
	const done = median(runs.map(({ doneSeconds }) => doneSeconds));
	const safe = median(runs.map(({ safeSeconds }) => safeSeconds));
	// The copy itself has nothing to be compared with. For an export, 3 s against a copy of 2 s
	// gives 1.5.
	const times = copySeconds ? `, ${(safe / copySeconds).toFixed(1)} times the copy` : "";
	const wanted = goal ? `  goal: ${goal}` : "";
	console.log(`${title}: ${done.toFixed(1)} s, on the disk after ${safe.toFixed(1)} s${times}${wanted}`);
	return safe;
}

function exportSongs(songs: readonly SetlistSong[]): void {
	let step = "";
	let start = performance.now();
	// A step is timed when the next one is announced: stages reported at 0.5 s and 2 s give the
	// first 1.5 s. Time before the first stage and from the start of the last one is not recorded.
	const onProgress = ({ stage }: { stage: string }) => {
		if (stage === step) return;
		const now = performance.now();
		if (step) stepSeconds.set(step, [...(stepSeconds.get(step) ?? []), (now - start) / 1000]);
		step = stage;
		start = now;
	};
	const result = exportShow({ parentFolder: target, name: "Show", songs, useAudioEngine: false, onProgress });
	// Any other status means the show was not fully exported, and its time would say nothing.
	if (result.buildStatus !== "generated_with_real_als") throw new Error(JSON.stringify(result.blockers));
}

function writeStems(): void {
	// 30 s of 24-bit stereo are 8,640,000 bytes, so the 240 files hold about 2.1 GB.
	const stem = wavFile({ channels: 2, bitDepth: 24, data: noiseBytes(SECONDS * 48000 * 2 * 3) });
	for (let song = 1; song <= SONGS; song += 1) {
		const songFolder = join(stemsFolder, `${song} Title ${song}`);
		mkdirSync(songFolder, { recursive: true });
		for (const name of STEMS) writeFileSync(join(songFolder, `${name}.wav`), stem);
	}
}
