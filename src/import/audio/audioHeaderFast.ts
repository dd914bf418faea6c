import { closeSync, openSync, readSync, statSync } from "node:fs";
import { extname } from "node:path";
import { clamp } from "../../core/clamp.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import type { EmbeddedTempo, HeaderMetadata } from "../fileRecords.ts";
import {
	ACID_BODY_BYTES,
	AIFF_CONTAINERS,
	bufferSource,
	chunksOf,
	containerOf,
	readAcidTempo,
	readAiffCommon,
	readWavFormat,
	roundToThousandth,
	UNKNOWN_SIZE,
	unreadFile,
} from "./audioChunks.ts";
import { AIFF_ENCODINGS } from "./audioContents.ts";

export interface HeaderReadOptions {
	windowBytes?: number;
}

type WavFormat = NonNullable<ReturnType<typeof readWavFormat>>;
type AiffCommon = NonNullable<ReturnType<typeof readAiffCommon>>;

export interface WavHeader extends WavFormat {
	container: "wav";
	dataSizeDeclared: number | null;
	sawData: boolean;
	dataStart: number;
}

export interface AiffHeader extends AiffCommon {
	container: "aiff";
}

const DEFAULT_HEADER_WINDOW_BYTES = 256 * 1024;
const MIN_HEADER_WINDOW_BYTES = 4096;
const MAX_HEADER_WINDOW_BYTES = 1024 * 1024;
const TAIL_WINDOW_BYTES = 256 * 1024;
const FLAC_HEADER_BYTES = 26;
/** No stem lasts a day, but one wrong bit in its length makes weeks. */
const LONGEST_SECONDS = 24 * 60 * 60;

/** Fresh memory for each of hundreds of files would take longer than reading them. */
const window = Buffer.allocUnsafeSlow(MAX_HEADER_WINDOW_BYTES);

export function readHeaderMetadataFastBatch(
	paths: readonly string[],
	options: HeaderReadOptions = {},
): HeaderMetadata[] {
	return Array.isArray(paths) ? paths.map((path) => readHeaderMetadataFast(path, options)) : [];
}

/** Duration and format of one file from its first bytes; any problem ends up in the record. */
export function readHeaderMetadataFast(filePath: string, options: HeaderReadOptions = {}): HeaderMetadata {
	const record: HeaderMetadata = {
		...unreadFile(filePath),
		embeddedTempo: null,
		source: "header_fast",
		bytesRead: 0,
	};
	try {
		const size = statSync(filePath).size;
		record.fileSizeBytes = size;
		const readHeader = HEADER_READERS.get(extname(filePath).toLowerCase());
		if (!readHeader) return { ...record, reason: "format_no_header_duration" };
		if (size < 12 && readHeader !== readFlac) return { ...record, reason: "too_small" };
		const file = openSync(filePath, "r");
		try {
			readHeader(file, size, clampWindow(options.windowBytes), record);
		} finally {
			closeSync(file);
		}
	} catch (error) {
		record.error = errorMessage(error);
	}
	record.readable = record.durationSeconds !== null;
	return record;
}

type HeaderReader = (file: number, size: number, windowBytes: number, record: HeaderMetadata) => void;

const HEADER_READERS = new Map<string, HeaderReader>([
	[".wav", readWav],
	[".aif", readAiff],
	[".aiff", readAiff],
	[".flac", readFlac],
]);

function readWav(file: number, size: number, windowBytes: number, record: HeaderMetadata): void {
	let head = readHead(file, windowBytes, record);
	const longerThanWindow = size > head.length;
	let header = parseWavHeaderBuffer(head);
	if (!header?.sawData && longerThanWindow) {
		head = readHead(file, MAX_HEADER_WINDOW_BYTES, record);
		header = parseWavHeaderBuffer(head);
	}
	if (!header) {
		record.reason = "header_parse_failed";
		return;
	}
	const { sampleRate, channels, bitDepth, dataSizeDeclared } = header;
	Object.assign(record, { sampleRate, channels, bitDepth });
	const bytesPerSecond = (sampleRate * channels * bitDepth) / 8;
	if (dataSizeDeclared !== null && bytesPerSecond > 0) {
		const dataSize = Math.min(dataSizeDeclared, size - header.dataStart);
		record.durationSeconds = roundToThousandth(dataSize / bytesPerSecond);
		if (dataSize < dataSizeDeclared && dataSizeDeclared !== UNKNOWN_SIZE) record.reason = "truncated";
	}
	record.embeddedTempo = scanAcidTempo(head);
	if (!record.embeddedTempo && longerThanWindow) {
		const tailBytes = Math.min(TAIL_WINDOW_BYTES, size);
		const tail = window.subarray(0, readSync(file, window, 0, tailBytes, size - tailBytes));
		record.bytesRead += tail.length;
		record.embeddedTempo = scanAcidTempo(tail);
	}
}

function readAiff(file: number, size: number, windowBytes: number, record: HeaderMetadata): void {
	const head = readHead(file, windowBytes, record);
	const header = parseAiffHeaderBuffer(head);
	if (!header) {
		record.reason = "header_parse_failed";
		return;
	}
	const { sampleRate, channels, bitDepth, sampleFrames, compression } = header;
	Object.assign(record, { sampleRate, channels, bitDepth });
	if (sampleFrames) {
		const containerEnd = 8 + head.readUInt32BE(4);
		const framesInFile = AIFF_ENCODINGS.has(compression)
			? (size * 8) / (channels * bitDepth)
			: (sampleFrames * size) / containerEnd;
		record.durationSeconds = roundToThousandth(Math.min(sampleFrames, framesInFile) / sampleRate);
		// Some programs count a last pad byte that they never write.
		if (containerEnd > size + 1) record.reason = "truncated";
	}
}

/** Alone among the compressed formats, it tells its length: in 36 bits behind those of rate, channels and depth. */
function readFlac(file: number, _size: number, _windowBytes: number, record: HeaderMetadata): void {
	const head = readHead(file, FLAC_HEADER_BYTES, record);
	if (head.length < FLAC_HEADER_BYTES || head.toString("latin1", 0, 4) !== "fLaC") {
		Object.assign(record, { reason: "format_no_header_duration", bytesRead: 0 });
		return;
	}
	const sampleRate = head.readUIntBE(18, 3) >> 4;
	const facts = head.readUInt16BE(20);
	Object.assign(record, { sampleRate, channels: ((facts >> 9) & 7) + 1, bitDepth: ((facts >> 4) & 31) + 1 });
	const seconds = ((facts & 15) * 2 ** 32 + head.readUInt32BE(22)) / sampleRate;
	if (seconds > 0 && seconds < LONGEST_SECONDS) record.durationSeconds = roundToThousandth(seconds);
}

function readHead(file: number, windowBytes: number, record: HeaderMetadata): Buffer {
	record.bytesRead = readSync(file, window, 0, windowBytes, 0);
	return window.subarray(0, record.bytesRead);
}

function clampWindow(windowBytes = 0): number {
	if (!(windowBytes > 0 && Number.isFinite(windowBytes))) return DEFAULT_HEADER_WINDOW_BYTES;
	return clamp(Math.trunc(windowBytes), MIN_HEADER_WINDOW_BYTES, MAX_HEADER_WINDOW_BYTES);
}

export function parseWavHeaderBuffer(buffer: Buffer): WavHeader | null {
	const source = bufferSource(buffer);
	if (containerOf(source) !== "RIFF WAVE") return null;
	let format: WavFormat | null = null;
	for (const { id, start, size } of chunksOf(source, "little")) {
		if (id === "data") {
			return (
				format && { container: "wav", ...format, dataSizeDeclared: size, sawData: true, dataStart: start }
			);
		}
		if (id === "fmt " && size >= 16 && start + 16 <= buffer.length) {
			format = readWavFormat(source.read(start, 16));
		}
	}
	return format && { container: "wav", ...format, dataSizeDeclared: null, sawData: false, dataStart: 0 };
}

export function parseAiffHeaderBuffer(buffer: Buffer): AiffHeader | null {
	const source = bufferSource(buffer);
	if (!AIFF_CONTAINERS.includes(containerOf(source))) return null;
	for (const { id, start, size } of chunksOf(source, "big")) {
		if (id === "COMM" && size >= 18 && start + 18 <= buffer.length) {
			const common = readAiffCommon(source.read(start, Math.min(size, 22)));
			return common && { container: "aiff", ...common };
		}
	}
	return null;
}

/** Looks for the chunk at any position, since a window on the end of a file starts anywhere. */
export function scanAcidTempo(buffer: Buffer): EmbeddedTempo | null {
	let mark = buffer.indexOf("acid");
	while (mark >= 0 && mark + 8 + ACID_BODY_BYTES <= buffer.length) {
		const tempo =
			buffer.readUInt32LE(mark + 4) >= ACID_BODY_BYTES ? readAcidTempo(buffer.subarray(mark + 8)) : null;
		if (tempo) return tempo;
		mark = buffer.indexOf("acid", mark + 4);
	}
	return null;
}
