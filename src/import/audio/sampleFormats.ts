/** 8-bit samples are unsigned in WAV files alone. */
export type SampleEncoding = "wav" | "wav float" | "little-endian" | "big-endian";

export interface SampleFormat {
	/** The number that a sample at full level has after `decode`. */
	fullScale: number;
	/** Turns the first `count` samples of `bytes` into numbers in `samples`. */
	decode(count: number): void;
}

/** Room for a frame of as many channels as a header can claim; small enough for a core's own cache. */
export const BLOCK_SAMPLES = 64 * 1024;
const WIDEST_SAMPLE_BYTES = 8;

export const bytes = Buffer.from(new ArrayBuffer(BLOCK_SAMPLES * WIDEST_SAMPLE_BYTES));
const uint8 = new Uint8Array(bytes.buffer);
const int8 = new Int8Array(bytes.buffer);
const int16 = new Int16Array(bytes.buffer);
const int32 = new Int32Array(bytes.buffer);
const float32 = new Float32Array(bytes.buffer);
const float64 = new Float64Array(bytes.buffer);
export const samples = new Float64Array(BLOCK_SAMPLES);

type TypedSamples = Int8Array | Uint8Array | Int16Array | Int32Array | Float32Array | Float64Array;

/** `set` between typed arrays is several times as fast as any loop. */
const copy = (source: TypedSamples) => (count: number) => samples.set(source.subarray(0, count));

const copyFloats = (source: TypedSamples) => (count: number) => {
	samples.set(source.subarray(0, count));
	for (let index = 0; index < count; index += 1) {
		const sample = samples[index] ?? 0;
		if (!(Math.abs(sample) <= 1)) samples[index] = Math.sign(sample) || 0;
	}
};

const SIGNED_8: SampleFormat = { fullScale: 2 ** 7, decode: copy(int8) };
const LITTLE_16: SampleFormat = { fullScale: 2 ** 15, decode: copy(int16) };
const LITTLE_24: SampleFormat = { fullScale: 2 ** 31, decode: decodeLittle24 };
const LITTLE_32: SampleFormat = { fullScale: 2 ** 31, decode: copy(int32) };

/** By encoding and bytes per sample. */
export const SAMPLE_FORMATS = new Map<string, SampleFormat>([
	["wav 1", { fullScale: 2 ** 7, decode: decodeUnsigned8 }],
	["wav 2", LITTLE_16],
	["wav 3", LITTLE_24],
	["wav 4", LITTLE_32],
	["wav float 4", { fullScale: 1, decode: copyFloats(float32) }],
	["wav float 8", { fullScale: 1, decode: copyFloats(float64) }],
	["little-endian 1", SIGNED_8],
	["little-endian 2", LITTLE_16],
	["little-endian 3", LITTLE_24],
	["little-endian 4", LITTLE_32],
	["big-endian 1", SIGNED_8],
	["big-endian 2", { fullScale: 2 ** 15, decode: decodeBig16 }],
	["big-endian 3", { fullScale: 2 ** 31, decode: decodeBig24 }],
	["big-endian 4", { fullScale: 2 ** 31, decode: decodeBig32 }],
]);

function decodeUnsigned8(count: number): void {
	for (let index = 0; index < count; index += 1) samples[index] = (uint8[index] ?? 0) - 128;
}

function decodeBig16(count: number): void {
	bytes.subarray(0, count * 2).swap16();
	LITTLE_16.decode(count);
}

function decodeBig32(count: number): void {
	bytes.subarray(0, count * 4).swap32();
	LITTLE_32.decode(count);
}

/** Three words hold four samples; each moves to the upper end of a word, where its sign counts. */
function decodeLittle24(count: number): void {
	for (let index = 0, word = 0; index < count; index += 4, word += 3) {
		const a = int32[word] ?? 0;
		const b = int32[word + 1] ?? 0;
		const c = int32[word + 2] ?? 0;
		samples[index] = a << 8;
		samples[index + 1] = ((a >>> 24) | (b << 8)) << 8;
		samples[index + 2] = ((b >>> 16) | (c << 16)) << 8;
		samples[index + 3] = (c >>> 8) << 8;
	}
}

function decodeBig24(count: number): void {
	bytes.subarray(0, Math.ceil(count / 4) * 12).swap32();
	for (let index = 0, word = 0; index < count; index += 4, word += 3) {
		const a = int32[word] ?? 0;
		const b = int32[word + 1] ?? 0;
		const c = int32[word + 2] ?? 0;
		samples[index] = (a >>> 8) << 8;
		samples[index + 1] = ((a << 16) | (b >>> 16)) << 8;
		samples[index + 2] = ((b << 8) | (c >>> 24)) << 8;
		samples[index + 3] = c << 8;
	}
}
