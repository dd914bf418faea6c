import { createReadStream } from "node:fs";
import { openRecording } from "./openRecording.ts";
import type { Recording } from "./sampleBlocks.ts";
import type { SampleEncoding } from "./sampleFormats.ts";
import { wavHeader } from "./wavHeader.ts";

/** The WAV file that an AIFF file would be, made while it is read. */
export interface WavView {
	size: number;
	/** From one byte to another, both included. */
	read(start: number, end: number): AsyncIterable<Uint8Array>;
}

/** Null for a file whose samples are missing or packed. */
export function viewAiffAsWav(path: string): WavView | null {
	return openRecording(path, (_, recording) => {
		const { frames, channels, sampleRate, sampleBytes } = recording;
		if (!sampleRate) return null;
		const dataBytes = frames * channels * sampleBytes;
		const header = wavHeader({ sampleRate, channels, sampleBytes, dataBytes });
		return {
			size: header.length + dataBytes,
			async *read(start, end) {
				if (start < header.length) yield header.subarray(start, end + 1);
				if (end < header.length) return;
				yield* readSamples(path, recording, Math.max(0, start - header.length), end - header.length);
			},
		};
	});
}

async function* readSamples(
	path: string,
	{ start, sampleBytes, encoding }: Recording,
	first: number,
	last: number,
): AsyncGenerator<Uint8Array> {
	// Only whole samples can be turned round; what the range does not want of them is cut off afterwards.
	let position = first - (first % sampleBytes);
	const end = last - (last % sampleBytes) + sampleBytes - 1;
	let rest = Buffer.alloc(0);
	for await (const chunk of createReadStream(path, { start: start + position, end: start + end })) {
		const bytes = Buffer.concat([rest, chunk]);
		const whole = bytes.subarray(0, bytes.length - (bytes.length % sampleBytes));
		rest = bytes.subarray(whole.length);
		toWavSamples(whole, sampleBytes, encoding);
		yield whole.subarray(Math.max(0, first - position), last + 1 - position);
		position += whole.length;
	}
}

function toWavSamples(bytes: Buffer, sampleBytes: number, encoding: SampleEncoding): void {
	if (sampleBytes === 1) makeUnsigned(bytes);
	else if (encoding !== "big-endian") return;
	else if (sampleBytes === 2) bytes.swap16();
	else if (sampleBytes === 3) swap24(bytes);
	else bytes.swap32();
}

function makeUnsigned(bytes: Buffer): void {
	for (const [index, byte] of bytes.entries()) bytes[index] = byte ^ 0x80;
}

function swap24(bytes: Buffer): void {
	for (let index = 0; index < bytes.length; index += 3) {
		const first = bytes[index] ?? 0;
		bytes[index] = bytes[index + 2] ?? 0;
		bytes[index + 2] = first;
	}
}
