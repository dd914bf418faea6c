/*
 * Times writing an hour of timecode audio at three frame rates, one after the other, and prints
 * the peak memory of the whole process.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { generateLtcWav } from "../../src/writers/timecode/ltcAudio.ts";

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
try {
	for (const fps of [24, 25, 30]) {
		const start = performance.now();
		// The path stays the same, so the rates do not pile up three files.
		generateLtcWav({ filePath: join(folder, "ltc.wav"), durationSeconds: 3600, fps });
		const seconds = (performance.now() - start) / 1000;
		console.log(`One hour of timecode at ${fps} frames per second   ${seconds.toFixed(2)} s  goal: 2 s`);
	}
	console.log(`Memory at most: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB`);
} finally {
	rmSync(folder, { recursive: true });
}
