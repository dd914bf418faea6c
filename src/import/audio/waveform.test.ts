import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { aiffFile, wavFile } from "../../../test/audioFiles.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { peaksOf } from "./waveform.ts";
import { getWaveform } from "./waveformReader.ts";

const folder = temporaryFolder(afterAll);

function write(name: string, contents: Uint8Array): string {
	const path = join(folder, name);
	writeFileSync(path, contents);
	return path;
}

test("a file's waveform is that of its first channel, wherever it is decoded", async () => {
	const frames = 100_123;
	const data = Buffer.alloc(frames * 4);
	const left = Float32Array.from({ length: frames }, (_, frame) => {
		const level = Math.round((frame / frames) * 16000) * (frame % 50 === 0 ? -1 : 0.5);
		data.writeInt16LE(level, frame * 4);
		data.writeInt16LE(30000, frame * 4 + 2);
		return Math.trunc(level) / 2 ** 15;
	});
	const peaks = await getWaveform(write("stereo.wav", wavFile({ channels: 2, data })));
	expect(peaks).toHaveLength(600);
	expect(peaks?.at(-1)).toBe(1);
	expect(peaks?.[299]).toBeCloseTo(0.5, 2);
	expect(peaks).toEqual(peaksOf(left));
	const extensible = wavFile({ channels: 2, data, encoding: 0xfffe });
	expect(await getWaveform(write("extensible.wav", extensible))).toEqual(peaks);
});

test("short and silent files have one too, other formats none", async () => {
	const short = await getWaveform(write("short.aif", aiffFile({ data: Uint8Array.of(0x10, 0, 0x40, 0) })));
	expect(short?.slice(0, 4)).toEqual([0.25, 1, 0, 0]);
	expect(new Set(await getWaveform(write("silent.wav", wavFile({ data: new Uint8Array(9600) }))))).toEqual(
		new Set([0]),
	);
	for (const name of ["song.mp3", "no audio.wav"]) {
		expect(await getWaveform(write(name, Buffer.from("other bytes")))).toBeNull();
	}
	expect(await getWaveform(join(folder, "missing.wav"))).toBeNull();
});
