import { readSync } from "node:fs";
import { extname } from "node:path";
import { roundTo } from "../../core/numbers.ts";
import type { AudioFileFacts, EmbeddedTempo } from "../fileRecords.ts";

/** The bytes of a file or of its beginning; `read` gives fewer of them where they end. */
export interface ByteSource {
	size: number;
	read(position: number, length: number): Buffer;
}

export interface Chunk {
	id: string;
	start: number;
	/** What the file claims; the chunk can end earlier, or be longer than the disk. */
	size: number;
}

/** The size of a chunk whose recorder did not know its length yet. */
export const UNKNOWN_SIZE = 0xffffffff;

export const AIFF_CONTAINERS: readonly string[] = ["FORM AIFF", "FORM AIFC"];

/** Real files have a few dozen. A damaged one can look like millions of empty chunks. */
const MAX_CHUNKS = 100_000;
const FILE_WINDOW_BYTES = 4096;

export function bufferSource(buffer: Buffer): ByteSource {
	return { size: buffer.length, read: (position, length) => buffer.subarray(position, position + length) };
}

export function fileSource(file: number, size: number): ByteSource {
	let start = 0;
	let window = Buffer.alloc(0);
	return {
		size,
		read(position, length) {
			if (position < start || position + length > start + window.length) {
				const bytes = Buffer.allocUnsafe(FILE_WINDOW_BYTES);
				window = bytes.subarray(0, readSync(file, bytes, 0, bytes.length, position));
				start = position;
			}
			return window.subarray(position - start, position - start + length);
		},
	};
}

/** The container's kind: "RIFF WAVE", "FORM AIFF", "FORM AIFC" or anything else. */
export function containerOf(source: ByteSource): string {
	const mark = source.read(0, 12).toString("latin1");
	return `${mark.slice(0, 4)} ${mark.slice(8)}`;
}

export function* chunksOf(source: ByteSource, byteOrder: "little" | "big"): Generator<Chunk> {
	let position = 12;
	for (let count = 0; count < MAX_CHUNKS && position + 8 <= source.size; count += 1) {
		const header = source.read(position, 8);
		const size = byteOrder === "big" ? header.readUInt32BE(4) : header.readUInt32LE(4);
		const start = position + 8;
		yield { id: header.toString("latin1", 0, 4), start, size };
		position = start + size + (size % 2);
	}
}

/** Null for a damaged one. */
export function readWavFormat(body: Buffer) {
	const sampleRate = body.readUInt32LE(4);
	if (!isSampleRate(sampleRate)) return null;
	return {
		audioFormat: body.readUInt16LE(0),
		channels: body.readUInt16LE(2),
		sampleRate,
		bitDepth: body.readUInt16LE(14),
	};
}

/** Compressed files tell their compression behind the first 18 bytes. Null for a damaged one. */
export function readAiffCommon(body: Buffer) {
	const sampleRate = readExtended80(body, 8) ?? 0;
	if (!isSampleRate(sampleRate)) return null;
	return {
		channels: body.readUInt16BE(0),
		sampleFrames: body.readUInt32BE(2),
		bitDepth: body.readUInt16BE(6),
		sampleRate,
		compression: body.length >= 22 ? body.toString("latin1", 18, 22) : "NONE",
	};
}

/** One wrong bit makes any number of it, and whoever believes that asks for gigabytes of memory. */
function isSampleRate(rate: number): boolean {
	return rate >= 2000 && rate <= 768_000;
}

/** AIFF keeps its sample rate as an 80-bit floating point number. */
export function readExtended80(buffer: Buffer, offset: number): number | null {
	if (offset + 10 > buffer.length) return null;
	const signAndExponent = buffer.readUInt16BE(offset);
	if (signAndExponent === 0) return 0;
	const mantissa = buffer.readUInt32BE(offset + 2) * 2 ** 32 + buffer.readUInt32BE(offset + 6);
	const value = mantissa * 2 ** ((signAndExponent & 0x7fff) - 16383 - 63);
	const negative = signAndExponent >= 0x8000;
	return !negative && value > 0 && Number.isFinite(value) ? Math.round(value) : null;
}

export const ACID_BODY_BYTES = 24;

/** One-shots have no tempo of their own. */
export function readAcidTempo(body: Buffer): EmbeddedTempo | null {
	const oneShot = (body.readUInt32LE(0) & 1) === 1;
	const bpm = body.readFloatLE(20);
	if (oneShot || !(bpm >= 30 && bpm <= 300)) return null;
	const beats = body.readUInt32LE(12);
	const denominator = body.readUInt16LE(16);
	const numerator = body.readUInt16LE(18);
	return {
		bpm: Number(bpm.toFixed(4)),
		source: "wav_acid",
		beats: beats || null,
		meter: numerator && denominator ? `${numerator}/${denominator}` : null,
	};
}

/** What is known of a file before it is read. */
export function unreadFile(path: string): AudioFileFacts {
	return {
		path,
		format: extname(path).slice(1).toUpperCase() || "UNKNOWN",
		durationSeconds: null,
		sampleRate: null,
		channels: null,
		bitDepth: null,
		fileSizeBytes: null,
		readable: false,
	};
}

/** Never -0, which is no number to show. */
export function roundToThousandth(value: number): number {
	return roundTo(3, value) + 0;
}
