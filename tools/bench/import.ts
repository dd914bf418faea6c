/*
 * Times what an import reads from audio files: headers, sample scans and waveforms. The headers
 * come from many short files, the scans from four-minute files in three bit depths. Where sox is
 * installed, its own statistics serve as a comparison for a full scan. Both parts write into one
 * temporary folder, which is removed at the end.
 */
import { spawnSync } from "node:child_process";
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { readHeaderMetadataFastBatch } from "../../src/import/audio/audioHeaderFast.ts";
import { analyzeAudioMetadata, analyzeAudioMetadataBatch } from "../../src/import/audio/audioMetadata.ts";
import { getWaveform } from "../../src/import/audio/waveformReader.ts";
import { aiffFile, noiseBytes, wavFile } from "../../test/audioFiles.ts";
import { bestMilliseconds } from "../bestTime.ts";

function report(what: string, milliseconds: number, comparison = ""): void {
	console.log(`${what.padEnd(52)} ${milliseconds.toFixed(1).padStart(8)} ms  ${comparison}`);
}

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
try {
	await measureHeaders();
	await measureScans();
} finally {
	rmSync(folder, { recursive: true });
}

async function measureHeaders(): Promise<void> {
	// Ten seconds of 24-bit stereo, 2,880,000 bytes, shared by all 500 files; half of them are WAV
	// and half AIFF.
	const data = noiseBytes(48000 * 2 * 3 * 10);
	mkdirSync(join(folder, "headers"));
	const paths = Array.from({ length: 500 }, (_, index) => {
		const isWav = index % 2 === 0;
		const path = join(folder, "headers", `Stem ${index}.${isWav ? "wav" : "aif"}`);
		writeFileSync(path, (isWav ? wavFile : aiffFile)({ channels: 2, bitDepth: 24, data }));
		return path;
	});
	const start = performance.now();
	// Timed once and not at its best, since only the first call meets files that have not been
	// read before.
	readHeaderMetadataFastBatch(paths);
	report("Headers of 500 files, first request", performance.now() - start, "goal: 100 ms");
	report("Headers of 500 files, later", await bestMilliseconds(() => readHeaderMetadataFastBatch(paths)));
	// Frees about 1.4 GB before the scans write their own files.
	rmSync(join(folder, "headers"), { recursive: true });
}

async function measureScans(): Promise<void> {
	const seconds = 240;
	// Lifts the limit on analyzed frames above the length of any file here, so that nothing is
	// skipped.
	const everyFrame = { validationSettings: { maxAnalysisFrames: Number.MAX_SAFE_INTEGER } };
	const paths: string[] = [];
	for (const bitDepth of [16, 24, 32]) {
		const path = join(folder, `${bitDepth} bits.wav`);
		// One second of noise, 192,000 bytes at 16 bits. The header declares 240 times as much and
		// the loop below appends it that often, so the whole file is never held in memory.
		const second = noiseBytes(48000 * 2 * (bitDepth / 8));
		writeFileSync(path, wavFile({ channels: 2, bitDepth, declaredDataBytes: second.length * seconds }));
		for (let written = 0; written < seconds; written += 1) appendFileSync(path, second);
		paths.push(path);
		const hasSox = spawnSync("sox", ["--version"]).status === 0;
		const sox = hasSox ? await bestMilliseconds(() => spawnSync("sox", [path, "-n", "stat"])) : null;
		const comparison = sox === null ? "sox is not installed" : `sox stat: ${sox.toFixed(1)} ms`;
		const { audioQuality } = analyzeAudioMetadata(path, everyFrame);
		// Counts samples of both channels, 48000 * 2 * 240 = 23,040,000. With fewer, the times
		// below would not be those of a full scan.
		if (audioQuality.analyzedSamples !== 48000 * 2 * seconds) throw new Error("The scan left samples out.");
		const full = await bestMilliseconds(() => analyzeAudioMetadata(path, everyFrame));
		report(`Every sample of ${seconds} s, ${bitDepth} bits, one core`, full, comparison);
		report("  with the default number of frames", await bestMilliseconds(() => analyzeAudioMetadata(path)));
		// A batch of one file; twice its time is the goal for the waveform.
		const asked = await bestMilliseconds(() => analyzeAudioMetadataBatch([path]));
		report("  when the page asks for it", asked);
		report(
			"  its waveform",
			await bestMilliseconds(() => getWaveform(path)),
			`goal: ${(2 * asked).toFixed(1)} ms`,
		);
	}
	// Goes round the three files, so each bit depth occurs 16 times.
	const many = Array.from({ length: 48 }, (_, index) => paths[index % paths.length] ?? "");
	const all = await bestMilliseconds(() => analyzeAudioMetadataBatch(many, everyFrame));
	report(
		`Every sample of ${many.length} such files, all cores`,
		all,
		`${(all / many.length).toFixed(1)} ms a file`,
	);
	console.log(`Memory at most: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB`);
}
