import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { runAudioEngine } from "../src/analysis/engine/audioEngineSubprocess.ts";
import { readHeaderMetadataFastBatch } from "../src/import/audio/audioHeaderFast.ts";
import { analyzeAudioMetadataBatchSync } from "../src/import/audio/audioMetadata.ts";
import { aiffFile, wavFile } from "./audioFiles.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const folder = temporaryFolder(afterAll);
const twoSeconds = { data: Buffer.alloc(2 * 96000, 1) };

test("import, export and engine agree on the sound that a damaged file holds", async () => {
	const files: [name: string, contents: Buffer, seconds: number | null][] = [
		// What programs write into a pipe, where they cannot go back to the header.
		["endless.wav", wavFile({ ...twoSeconds, declaredDataBytes: 0x7ffff000 }), 2],
		["unknown.wav", wavFile({ ...twoSeconds, declaredDataBytes: 0xffffffff }), 2],
		["cut.wav", wavFile(twoSeconds).subarray(0, 44 + 96000), 1],
		["cut.aiff", aiffFile(twoSeconds).subarray(0, 54 + 96000), 1],
		["one wrong bit.wav", wavFile({ ...twoSeconds, sampleRate: 48000 + 2 ** 30 }), null],
		["one wrong bit.aiff", aiffFile({ ...twoSeconds, sampleRate: 750 }), null],
	];
	const paths = files.map(([name]) => join(folder, name));
	for (const [name, contents] of files) writeFileSync(join(folder, name), contents);
	const { results = {} } = await runAudioEngine(paths);
	const lengths = [
		readHeaderMetadataFastBatch(paths),
		analyzeAudioMetadataBatchSync(paths),
		paths.map((path) => results[path]),
	].map((records) => records.map((record) => record?.durationSeconds?.toFixed(2)));
	const expected = files.map(([, , seconds]) => seconds?.toFixed(2));
	expect(lengths).toEqual([expected, expected, expected]);
});
