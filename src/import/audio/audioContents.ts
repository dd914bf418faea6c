import { extOf } from "../../core/text.ts";
import type { EmbeddedTempo } from "../fileRecords.ts";
import {
	ACID_BODY_BYTES,
	AIFF_CONTAINERS,
	type ByteSource,
	type Chunk,
	chunksOf,
	containerOf,
	readAcidTempo,
	readAiffCommon,
	readWavFormat,
	UNKNOWN_SIZE,
} from "./audioChunks.ts";
import type { SampleLayout } from "./sampleBlocks.ts";
import type { SampleEncoding } from "./sampleFormats.ts";

/** All that a file's chunks tell, with sizes cut to the bytes that are there. */
export interface AudioContents extends SampleLayout {
	/** AIFF only. */
	sampleFrames: number | null;
	/** Of WAV files whose header has an extension, which names it. Their levels are not measured. */
	extendedEncoding: SampleEncoding | null;
	embeddedTempo: EmbeddedTempo | null;
	truncated: boolean;
}

const WAV_ENCODINGS = new Map<number, SampleEncoding>([
	[1, "wav"],
	[3, "wav float"],
]);

const EXTENSIBLE = 0xfffe;
const EXTENSION_START = 24;

/** By compression type; all others are packed. */
export const AIFF_ENCODINGS = new Map<string, SampleEncoding>([
	["NONE", "big-endian"],
	["sowt", "little-endian"],
]);

const PARSERS = new Map([
	["wav", parseWav],
	["aif", parseAiff],
	["aiff", parseAiff],
]);

/** Null for other formats than WAV and AIFF, and for files that only bear the name of one. */
export function parseAudio(path: string, source: ByteSource): AudioContents | null {
	return PARSERS.get(extOf(path))?.(source) ?? null;
}

function parseWav(source: ByteSource): AudioContents | null {
	if (source.size < 44 || containerOf(source) !== "RIFF WAVE") return null;
	let format: ReturnType<typeof readWavFormat> = null;
	let extendedEncoding: SampleEncoding | null = null;
	let data: Chunk | null = null;
	let acid: Chunk | null = null;
	for (const chunk of chunksOf(source, "little")) {
		const { id, start, size } = chunk;
		if (id === "acid" && size >= ACID_BODY_BYTES && start + ACID_BODY_BYTES <= source.size) acid ??= chunk;
		if (data) continue;
		if (id === "data") data = chunk;
		if (id === "fmt " && size >= 16 && start + size <= source.size) {
			format = readWavFormat(source.read(start, 16));
			if (format?.audioFormat === EXTENSIBLE && size >= EXTENSION_START + 2) {
				const code = source.read(start + EXTENSION_START, 2).readUInt16LE(0);
				extendedEncoding = WAV_ENCODINGS.get(code) ?? null;
			}
		}
	}
	if (!format) return null;
	return {
		...format,
		encoding: WAV_ENCODINGS.get(format.audioFormat) ?? null,
		data: data && { start: data.start, size: Math.min(data.size, source.size - data.start) },
		sampleFrames: null,
		extendedEncoding,
		embeddedTempo: acid && readAcidTempo(source.read(acid.start, ACID_BODY_BYTES)),
		truncated: data !== null && data.size !== UNKNOWN_SIZE && data.start + data.size > source.size,
	};
}

function parseAiff(source: ByteSource): AudioContents | null {
	if (source.size < 32 || !AIFF_CONTAINERS.includes(containerOf(source))) return null;
	let common: ReturnType<typeof readAiffCommon> = null;
	let sound: Chunk | null = null;
	let shareHeld = 1;
	for (const chunk of chunksOf(source, "big")) {
		const { id, start, size } = chunk;
		const whole = start + size <= source.size;
		if (id === "COMM" && size >= 18 && whole) {
			common = readAiffCommon(source.read(start, Math.min(size, 22)));
		}
		if (id === "SSND" && size >= 8) {
			const held = Math.min(size, source.size - start);
			sound = held >= 8 ? { ...chunk, size: held } : null;
			shareHeld = whole ? 1 : held / size;
		}
	}
	if (!common) return null;
	return {
		...common,
		sampleFrames: common.sampleFrames * shareHeld,
		encoding: AIFF_ENCODINGS.get(common.compression) ?? null,
		extendedEncoding: null,
		data: sound && soundData(source, sound),
		embeddedTempo: null,
		truncated: shareHeld < 1,
	};
}

/** The samples begin some bytes into their chunk; it says how many. */
function soundData(source: ByteSource, { start, size }: Chunk) {
	const skipped = 8 + source.read(start, 4).readUInt32BE(0);
	return { start: start + skipped, size: Math.max(0, size - skipped) };
}
