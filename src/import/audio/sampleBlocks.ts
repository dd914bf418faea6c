import { readSync } from "node:fs";
import {
	BLOCK_SAMPLES,
	bytes,
	SAMPLE_FORMATS,
	type SampleEncoding,
	type SampleFormat,
} from "./sampleFormats.ts";

/** Where a file's samples lie and how they are stored; null for what the file does not tell. */
export interface SampleLayout {
	data: { start: number; size: number } | null;
	channels: number;
	sampleRate: number | null;
	bitDepth: number;
	encoding: SampleEncoding | null;
}

/** The samples of a file, in a format that can be decoded. */
export interface Recording {
	/** In the file, in bytes. */
	start: number;
	frames: number;
	channels: number;
	sampleRate: number | null;
	sampleBytes: number;
	encoding: SampleEncoding;
	format: SampleFormat;
}

export function recordingIn(layout: SampleLayout, fileSize: number): Recording | null {
	const { data, channels, sampleRate, bitDepth, encoding } = layout;
	const sampleBytes = Math.ceil(bitDepth / 8);
	const format = SAMPLE_FORMATS.get(`${encoding} ${sampleBytes}`);
	if (!data || !channels || !encoding || !format) return null;
	const frames = Math.floor(Math.min(data.size, fileSize - data.start) / (sampleBytes * channels));
	return { start: data.start, frames, channels, sampleRate, sampleBytes, encoding, format };
}

/** Decodes a file from its first frame to its last; each block stands in `samples` until the next. */
export function* decodeBlocks(
	file: number,
	{ start, frames, channels, sampleBytes, format }: Recording,
): Generator<{ blockStart: number; inBlock: number }> {
	const blockFrames = Math.floor(BLOCK_SAMPLES / channels);
	const frameBytes = channels * sampleBytes;
	for (let blockStart = 0; blockStart < frames; blockStart += blockFrames) {
		const inBlock = Math.min(blockFrames, frames - blockStart);
		readBlock(file, start + blockStart * frameBytes, inBlock * frameBytes);
		format.decode(inBlock * channels);
		yield { blockStart, inBlock };
	}
}

function readBlock(file: number, position: number, length: number): void {
	for (let done = 0; done < length; ) {
		const count = readSync(file, bytes, done, length - done, position + done);
		if (count === 0) throw new Error("The file became shorter while it was read.");
		done += count;
	}
}
