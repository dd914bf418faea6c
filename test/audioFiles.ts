/** Small WAV and AIFF files for tests and benchmarks, chunk by chunk. */

export interface AudioFileOptions {
	sampleRate?: number;
	channels?: number;
	bitDepth?: number;
	/** Format code of a WAV file, or compression type of an AIFC file. */
	encoding?: number | string;
	/** The sample bytes as they stand in the file. */
	data?: Uint8Array;
	/** What the header says instead of the truth. */
	declaredDataBytes?: number;
	beforeData?: Uint8Array[];
	afterData?: Uint8Array[];
}

export function wavFile(options: AudioFileOptions = {}): Buffer {
	const { sampleRate = 48000, channels = 1, bitDepth = 16, encoding = 1, data = new Uint8Array() } = options;
	const frameBytes = channels * Math.ceil(bitDepth / 8);
	const isExtensible = encoding === 0xfffe;
	const format = Buffer.alloc(isExtensible ? 40 : 16);
	if (isExtensible) format.writeUInt16LE(1, 24);
	format.writeUInt16LE(Number(encoding), 0);
	format.writeUInt16LE(channels, 2);
	format.writeUInt32LE(sampleRate, 4);
	format.writeUInt32LE(sampleRate * frameBytes, 8);
	format.writeUInt16LE(frameBytes, 12);
	format.writeUInt16LE(bitDepth, 14);
	const { beforeData = [], afterData = [], declaredDataBytes = data.length } = options;
	const body = Buffer.concat([
		Buffer.from("WAVE"),
		wavChunk("fmt ", format),
		...beforeData,
		wavChunk("data", data, declaredDataBytes),
		...afterData,
	]);
	return wavChunk("RIFF", body);
}

export function aiffFile(options: AudioFileOptions = {}): Buffer {
	const { sampleRate = 48000, channels = 1, bitDepth = 16, encoding, data = new Uint8Array() } = options;
	const common = Buffer.alloc(encoding ? 24 : 18);
	common.writeUInt16BE(channels, 0);
	common.writeUInt32BE(Math.floor(data.length / (channels * Math.ceil(bitDepth / 8))), 2);
	common.writeUInt16BE(bitDepth, 6);
	const exponent = Math.floor(Math.log2(sampleRate));
	common.writeUInt16BE(16383 + exponent, 8);
	common.writeUInt32BE(sampleRate * 2 ** (31 - exponent), 10);
	if (encoding) common.write(String(encoding), 18);
	const { beforeData = [], afterData = [], declaredDataBytes = data.length } = options;
	const body = Buffer.concat([
		Buffer.from(encoding ? "AIFC" : "AIFF"),
		...beforeData,
		aiffChunk("COMM", common),
		aiffChunk("SSND", Buffer.concat([Buffer.alloc(8), data]), declaredDataBytes + 8),
		...afterData,
	]);
	return aiffChunk("FORM", body);
}

export function wavChunk(id: string, body: Uint8Array, declaredSize = body.length): Buffer {
	const size = Buffer.alloc(4);
	size.writeUInt32LE(declaredSize);
	return chunk(id, size, body);
}

function aiffChunk(id: string, body: Uint8Array, declaredSize = body.length): Buffer {
	const size = Buffer.alloc(4);
	size.writeUInt32BE(declaredSize);
	return chunk(id, size, body);
}

/** The chunk in which a WAV file keeps its tempo. */
export function acidChunk(tempo: {
	bpm: number;
	beats?: number;
	meter?: [number, number];
	oneShot?: boolean;
}) {
	const { bpm, beats = 0, meter: [numerator, denominator] = [4, 4], oneShot = false } = tempo;
	const body = Buffer.alloc(24);
	body.writeUInt32LE(oneShot ? 1 : 0, 0);
	body.writeUInt32LE(beats, 12);
	body.writeUInt16LE(denominator, 16);
	body.writeUInt16LE(numerator, 18);
	body.writeFloatLE(bpm, 20);
	return wavChunk("acid", body);
}

/** Noise in any sample format, the same every time; the length is a multiple of four. */
export function noiseBytes(length: number): Buffer {
	const bytes = Buffer.alloc(length);
	let state = 1;
	for (let index = 0; index < length; index += 4) {
		state = (Math.imul(state, 1664525) + 1013904223) | 0;
		bytes.writeInt32LE(state, index);
	}
	return bytes;
}

function chunk(id: string, size: Buffer, body: Uint8Array): Buffer {
	return Buffer.concat([Buffer.from(id, "latin1"), size, body, Buffer.alloc(body.length % 2)]);
}
