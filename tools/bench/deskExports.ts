/*
 * Compares the lightshow and cue point exports with a plain copy of the cached mixes. One export
 * first fills the cache, so the timed ones find their mixes ready. Then each round times the copy
 * and both exports, every one into a removed output folder. The medians of the rounds give the
 * printed ratios.
 */
import { execFileSync } from "node:child_process";
import { linkSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runCuePointsExportFlow } from "../../src/exports/cuePoints/cuePointsFlow.ts";
import {
	prepareCuePointsExportPayload,
	prepareLightshowExportPayload,
} from "../../src/exports/exportPayloads.ts";
import { exportLightshowBundleCached } from "../../src/exports/lightshow/lightshowBundle.ts";
import { mixCacheDir } from "../../src/exports/mixCache.ts";
import { setApplicationFolders } from "../../src/services/applicationPaths.ts";
import { noiseBytes, wavFile } from "../../test/audioFiles.ts";
import { measureDiskTime, median } from "../diskTime.ts";

const SONGS = 20;
const SECONDS = 240;
const RUNS = 5;

const folder = mkdtempSync(join(tmpdir(), "gigloom-bench-"));
const outputDir = join(folder, "Desk");
try {
	// Comes before any export, so that the application's folders lie in the temporary one and go
	// away with it.
	setApplicationFolders({ userData: join(folder, "user data"), documents: folder });
	const stem = join(folder, "Stem.wav");
	// Seconds times 48000 frames, 2 channels and 3 bytes: 240 s come to 69,120,000 bytes.
	writeFileSync(stem, wavFile({ channels: 2, bitDepth: 24, data: noiseBytes(SECONDS * 48000 * 2 * 3) }));
	const songs = Array.from({ length: SONGS }, (_, index) => {
		// Another file to the cache, so that each song has a mix of its own.
		const path = join(folder, `Stem ${index + 1}.wav`);
		// A hard link takes no room for data, so twenty songs cost the disk one stem.
		linkSync(stem, path);
		const stems = [{ path, category: "song" as const }];
		const song = { durationSeconds: SECONDS, stems, sections: [], hasOwnTimecode: false };
		return { id: String(index), name: `Title ${index + 1}`, ...song };
	});
	const request = { project: { songs }, outputDir, options: {} };
	const [lights, cues] = [
		prepareLightshowExportPayload(request, 30, null),
		prepareCuePointsExportPayload(request, 30),
	];
	if (!lights.ok || !cues.ok) throw new Error("The request was refused.");
	const exportLightshow = () =>
		exportLightshowBundleCached({ songs }, outputDir, lights.payload.options, () => {});
	const exportCuePoints = () => runCuePointsExportFlow({ songs }, outputDir, cues.payload.options, () => {});
	// Without --reflink=never, cp could share blocks on some file systems and finish without
	// writing the bytes.
	const copySongs = () => execFileSync("cp", ["-r", "--reflink=never", mixCacheDir(), outputDir]);

	// The first one fills the cache.
	await exportLightshow();
	const times: number[][] = [];
	for (let run = 0; run < RUNS; run += 1) {
		const seconds: number[] = [];
		for (const work of [copySongs, exportLightshow, exportCuePoints]) {
			// Without the force option this throws if the folder is missing, so it relies on the
			// export above, or the work before, having made it.
			rmSync(outputDir, { recursive: true });
			seconds.push((await measureDiskTime(work)).safeSeconds);
		}
		times.push(seconds);
	}
	// Each row of times is a run and each column a work, in the order of the loop above. Column 0
	// is the copy; the other two line up with the titles below.
	const [copied = 0, ...exports] = [0, 1, 2].map((index) => median(times.map((run) => run[index] ?? 0)));
	for (const [index, title] of ["Lightshow", "CuePoints"].entries()) {
		const ratio = (exports[index] ?? 0) / copied;
		console.log(
			`${title}, ${SONGS} songs of ${SECONDS / 60} minutes: ${ratio.toFixed(2)} times the copy  goal: 1.5`,
		);
	}
	console.log(`Copy: ${copied.toFixed(1)} s, on the disk`);
} finally {
	rmSync(folder, { recursive: true });
}
