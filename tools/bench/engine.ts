/*
 * Times the two Python scripts that analyze and mix audio, on twelve synthesized stems of four
 * minutes. Each script runs three times in a process of its own. The best time counts, while
 * memory is the highest value seen in any of the runs.
 */
import { spawn, spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { applicationRoot } from "../../src/services/applicationRoot.ts";
import { chord, play, rockBeat, Tape } from "../../test/makeAudio.ts";

const STEMS = 12;
const SECONDS = 240;

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
try {
	const stems = Array.from({ length: STEMS }, (_, index) => {
		// Stems differ in pitch and tempo: each is one note higher and 5 BPM faster than the last,
		// from 90 to 145 BPM.
		const bars = [0, 5, 7, 0].map((step) => [
			...rockBeat,
			...chord([48, 52, 55].map((note) => note + index + step)),
		]);
		const path = join(folder, `Stem ${index + 1}.wav`);
		writeFileSync(
			path,
			play(new Tape(SECONDS, 48000), bars, { bpm: 90 + 5 * index }).toWav({ bitDepth: 24, channels: 2 }),
		);
		return path;
	});
	await measure("Analysis", 5, ["analyze_audio.py", "--files", ...stems]);
	await measure("Mix", 3, ["mix_stems.py", "--stems", ...stems, "--output", join(folder, "mix.wav")]);
} finally {
	rmSync(folder, { recursive: true });
}

async function measure(what: string, goalSeconds: number, [script = "", ...args]: string[]): Promise<void> {
	let best = Number.POSITIVE_INFINITY;
	// Not reset between runs. It is sampled every 200 ms, so a shorter peak can go unseen.
	let memory = 0;
	for (let run = 0; run < 3; run += 1) {
		const start = performance.now();
		// Started asynchronously, because spawnSync would block the timer that samples the memory.
		const child = spawn("python3", [join(applicationRoot, "scripts", script), ...args], { stdio: "ignore" });
		const watch = setInterval(() => {
			memory = Math.max(memory, residentMegabytes(child.pid));
		}, 200);
		const status = await new Promise((resolve) => child.on("close", resolve));
		clearInterval(watch);
		if (status !== 0) throw new Error(`${script} failed.`);
		best = Math.min(best, (performance.now() - start) / 1000);
	}
	console.log(
		`${what} of ${STEMS} stems of ${SECONDS / 60} minutes`.padEnd(40),
		`${best.toFixed(1)} s  goal: ${goalSeconds} s   at most ${Math.round(memory)} MB  goal: 2000 MB`,
	);
}

/** Of a process and its children; what they share counts for each. */
function residentMegabytes(pid = 0): number {
	const { stdout } = spawnSync("ps", ["-o", "rss=", "--pid", String(pid), "--ppid", String(pid)], {
		encoding: "utf8",
	});
	// ps prints kilobytes, one process a line: 512000 and 102400 make 500 + 100 = 600 MB.
	return stdout.split("\n").reduce((sum, line) => sum + Number(line) / 1024, 0);
}
