import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { afterAll, expect, test } from "vitest";
import { type AudioFileOptions, aiffFile, noiseBytes, wavFile } from "../../../test/audioFiles.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { viewAiffAsWav } from "./aiffAsWav.ts";

const folder = temporaryFolder(afterAll);

function view(options: AudioFileOptions) {
	const path = join(folder, "Stem.aif");
	writeFileSync(path, aiffFile(options));
	return viewAiffAsWav(path);
}

/** Longer than one read from the disk. */
const wavData = noiseBytes(2 * 3 * 4 * 10_000);

test.each([
	[8, undefined],
	[16, undefined],
	[24, undefined],
	[32, undefined],
	[24, "sowt"],
])("%i bits %s: any range of an AIFF file is that of the WAV file", async (bitDepth, encoding) => {
	const sampleBytes = bitDepth / 8;
	const data = Buffer.from(wavData);
	for (let start = 0; start < data.length; start += sampleBytes) {
		if (bitDepth === 8) data[start] = (data[start] ?? 0) - 128;
		else if (!encoding) data.subarray(start, start + sampleBytes).reverse();
	}
	const format = { sampleRate: 44100, channels: 2, bitDepth };
	const found = view({ ...format, encoding, data });
	const wav = wavFile({ ...format, data: wavData });
	expect(found?.size).toBe(wav.length);
	for (const [start, end] of [
		[0, wav.length - 1],
		[0, 1],
		[43, 44],
		[45, 45],
		[101, 200_000],
		[wav.length - 1, wav.length - 1],
	] as const) {
		const bytes = await buffer(found?.read(start, end) ?? Readable.from([]));
		expect(bytes.equals(wav.subarray(start, end + 1)), `${start} to ${end}`).toBe(true);
	}
});

test("packed samples stay as they are", () => {
	expect(view({ encoding: "ima4", data: wavData })).toBeNull();
});
