import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { wavHeader } from "../../import/audio/wavHeader.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import type { LtcTimecode } from "./canonicalSlotPlan.ts";
import { splitFrames } from "./slotPlanner.ts";

export interface LtcWavOptions {
	filePath: string;
	durationSeconds: number;
	sampleRate?: number;
	fps?: number;
	startTimecode?: LtcTimecode;
}

export interface LtcWavInfo extends Required<LtcWavOptions> {
	sampleCount: number;
	/** In bytes. */
	fileSize: number;
}

const FRAME_BITS = 80;
const BYTES_PER_SAMPLE = 2;
/** 0.7 of the full scale: loud enough for every desk, with room for the converters. */
const LEVEL = 22937;

/**
 * Writes SMPTE timecode as a mono WAV file of exactly this length, block by block: a song may last an hour.
 * Throws before it touches the file when the rates do not fit each other.
 */
export function generateLtcWav(options: LtcWavOptions): LtcWavInfo {
	const { info, blocks } = recordLtc(options);
	writeFileSafely(info.filePath, blocks);
	return info;
}

/** Whether the file is this very timecode already. Its length and its first second tell. */
export function holdsLtc(options: LtcWavOptions): boolean {
	const { info, blocks } = recordLtc(options);
	const [header = new Uint8Array(), firstSecond = new Uint8Array()] = blocks;
	const beginning = Buffer.concat([header, firstSecond]);
	const found = Buffer.alloc(beginning.length);
	const file = openSync(info.filePath, "r");
	try {
		readSync(file, found);
		return found.equals(beginning) && fstatSync(file).size === info.fileSize;
	} finally {
		closeSync(file);
	}
}

function recordLtc({
	filePath,
	durationSeconds,
	sampleRate = 48_000,
	fps = 25,
	startTimecode = { hours: 1, minutes: 0, seconds: 0, frames: 0 },
}: LtcWavOptions) {
	if (!Number.isFinite(durationSeconds) || durationSeconds <= 0) {
		throw new Error("generateLtcWav: durationSeconds must be > 0");
	}
	if (!filePath) throw new Error("generateLtcWav: filePath is required");
	const samplesPerBit = bitLength(sampleRate, fps);
	const sampleCount = Math.round(durationSeconds * sampleRate);
	const dataBytes = sampleCount * BYTES_PER_SAMPLE;
	const header = wavHeader({ sampleRate, channels: 1, sampleBytes: BYTES_PER_SAMPLE, dataBytes });
	const fileSize = header.length + dataBytes;
	const info: LtcWavInfo = {
		filePath,
		durationSeconds,
		sampleRate,
		fps,
		startTimecode,
		sampleCount,
		fileSize,
	};
	return { info, blocks: ltcFile(header, sampleCount, samplesPerBit, fps, startTimecode) };
}

function bitLength(sampleRate: number, fps: number): number {
	const samplesPerFrame = sampleRate / fps;
	if (!Number.isInteger(samplesPerFrame)) {
		throw new Error(
			`generateLtcWav: sampleRate ${sampleRate} / fps ${fps} = ${samplesPerFrame} is not integer (24fps@48k=2000, 25fps@48k=1920, 30fps@48k=1600 are valid)`,
		);
	}
	const samplesPerBit = samplesPerFrame / FRAME_BITS;
	if (!Number.isInteger(samplesPerBit)) {
		throw new Error(
			`ltcWavGenerator: samplesPerFrame (${samplesPerFrame}) must be divisible by 80 to encode 80 LTC bits cleanly`,
		);
	}
	if (samplesPerBit < 2) throw new Error("ltcWavGenerator: bitDurationSamples too small");
	return samplesPerBit;
}

/** The file in blocks of one second. All use the same memory, so write each before you ask for the next. */
function* ltcFile(
	header: Uint8Array,
	sampleCount: number,
	samplesPerBit: number,
	fps: number,
	{ hours, minutes, seconds, frames }: LtcTimecode,
): Generator<Uint8Array> {
	yield header;
	const samplesPerFrame = samplesPerBit * FRAME_BITS;
	const second = new Int16Array(samplesPerFrame * fps);
	let frame = ((hours * 60 + minutes) * 60 + seconds) * fps + frames;
	for (let written = 0; written < sampleCount; written += second.length) {
		for (let at = 0; at < second.length; at += samplesPerFrame) {
			encodeBiphaseMark(buildLtcFrameBits(frame, fps), samplesPerBit, second, at);
			frame += 1;
		}
		const samples = Math.min(second.length, sampleCount - written);
		yield new Uint8Array(second.buffer, 0, samples * BYTES_PER_SAMPLE);
	}
}

/** The ten bytes of a frame of SMPTE ST 12-1, each sent from its lowest bit; user bits and flags are 0. */
function buildLtcFrameBits(frame: number, fps: number): Uint8Array {
	const { hh, mm, ss, ff } = splitFrames(frame, fps);
	const digits = [ff, ss, mm, hh % 24].flatMap((part) => [part % 10, Math.floor(part / 10)]);
	const bytes = Uint8Array.of(...digits, 0xfc, 0xbf);
	if (!hasOddOnes(bytes)) return bytes;
	// With an even number of ones, every frame begins at the same level.
	const correctedByte = fps === 25 ? 7 : 3;
	return bytes.map((byte, index) => (index === correctedByte ? byte | 0x08 : byte));
}

function hasOddOnes(bytes: Uint8Array): boolean {
	let ones = bytes.reduce((sum, byte) => sum ^ byte);
	for (const half of [4, 2, 1]) ones ^= ones >> half;
	return (ones & 1) === 1;
}

/** The level changes with every bit, and in a 1 once more half-way. */
function encodeBiphaseMark(
	bytes: Uint8Array,
	samplesPerBit: number,
	samples: Int16Array,
	start: number,
): void {
	let level = LEVEL;
	let at = start;
	for (const byte of bytes) {
		for (let bit = 0; bit < 8; bit += 1) {
			const end = at + samplesPerBit;
			const middle = at + Math.floor(samplesPerBit / 2);
			level = -level;
			while (at < middle) samples[at++] = level;
			if ((byte >> bit) & 1) level = -level;
			while (at < end) samples[at++] = level;
		}
	}
}
