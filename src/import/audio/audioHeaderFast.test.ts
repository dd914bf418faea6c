import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { acidChunk, aiffFile, wavChunk, wavFile } from "../../../test/audioFiles.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { readExtended80 } from "./audioChunks.ts";
import { readHeaderMetadataFast, readHeaderMetadataFastBatch, scanAcidTempo } from "./audioHeaderFast.ts";

const folder = temporaryFolder(afterAll);

function write(name: string, contents: Uint8Array): string {
	const path = join(folder, name);
	writeFileSync(path, contents);
	return path;
}

const oneSecond = Buffer.alloc(48000 * 2);
const flacHeader = (length: string) =>
	Buffer.from(`664c61430000002212001200000db900219e0ac443${length}`, "hex");
const metadata = (kilobytes: number) => wavChunk("LIST", Buffer.alloc(kilobytes * 1024));

test("a folder's headers come in one request, good files next to bad ones", () => {
	const stereo = { channels: 2, bitDepth: 24, sampleRate: 44100, data: Buffer.alloc(44100 * 6) };
	const files: [name: string, contents: Buffer, expected: object][] = [
		["Drums.WAV", wavFile(stereo), { format: "WAV", durationSeconds: 1, channels: 2, bitDepth: 24 }],
		["Bass.aif", aiffFile(stereo), { format: "AIF", durationSeconds: 1, sampleRate: 44100, readable: true }],
		["Empty take.wav", wavFile(), { durationSeconds: 0, readable: true }],
		[
			"Cut.wav",
			wavFile({ data: oneSecond, declaredDataBytes: 192000 }),
			{ durationSeconds: 1, reason: "truncated" },
		],
		[
			"Cut.aiff",
			aiffFile({ data: oneSecond }).subarray(0, 5000),
			{ durationSeconds: 0.052, reason: "truncated" },
		],
		[
			"Cut float.aiff",
			aiffFile({ data: oneSecond, bitDepth: 32, encoding: "fl32" }).subarray(0, 48000),
			{ durationSeconds: 0.25, reason: "truncated" },
		],
		[
			"Recording.wav",
			wavFile({ data: oneSecond, declaredDataBytes: 0xffffffff }),
			{ durationSeconds: 1, readable: true },
		],
		["One wrong bit.wav", wavFile({ sampleRate: 48000 + 2 ** 30 }), { reason: "header_parse_failed" }],
		["One wrong bit.aif", aiffFile({ sampleRate: 750 }), { reason: "header_parse_failed" }],
		[
			"Behind pictures.wav",
			wavFile({ data: oneSecond, beforeData: [metadata(300)] }),
			{ durationSeconds: 1 },
		],
		[
			"Too far behind.wav",
			wavFile({ data: oneSecond, beforeData: [metadata(1100)] }),
			{ durationSeconds: null },
		],
		["Misnamed.aif", wavFile({ data: oneSecond }), { reason: "header_parse_failed", readable: false }],
		["Zeros.wav", Buffer.alloc(2_000_000), { reason: "header_parse_failed" }],
		["Nothing.wav", Buffer.alloc(0), { reason: "too_small", fileSizeBytes: 0 }],
		[
			"Song.flac",
			flacHeader("70000d7550"),
			{ durationSeconds: 20, sampleRate: 44100, channels: 2, bitDepth: 24, readable: true },
		],
		["One wrong bit.flac", flacHeader("71000d7550"), { durationSeconds: null, readable: false }],
		["Misnamed.flac", Buffer.alloc(8), { reason: "format_no_header_duration", bytesRead: 0 }],
		["Song.mp3", Buffer.alloc(8), { reason: "format_no_header_duration", fileSizeBytes: 8, bytesRead: 0 }],
	];
	const paths = files.map(([name, contents]) => write(name, contents));
	const records = readHeaderMetadataFastBatch([...paths, join(folder, "Missing.wav")]);
	expect(records.slice(0, -1)).toMatchObject(
		files.map(([, , expected], index) => ({ path: paths[index], ...expected })),
	);
	expect(records.at(-1)).toMatchObject({ error: expect.stringContaining("ENOENT"), fileSizeBytes: null });
});

test("the tempo is found before and after the samples, and only a plausible one counts", () => {
	const far = Buffer.alloc(600_000);
	const before = write(
		"before.wav",
		wavFile({ beforeData: [acidChunk({ bpm: 127.99999, beats: 8, meter: [6, 8] })] }),
	);
	const after = write("after.wav", wavFile({ data: far, afterData: [acidChunk({ bpm: 93.5 })] }));
	expect(readHeaderMetadataFast(before).embeddedTempo).toEqual({
		bpm: 128,
		source: "wav_acid",
		beats: 8,
		meter: "6/8",
	});
	expect(readHeaderMetadataFast(after).embeddedTempo).toMatchObject({ bpm: 93.5, beats: null });

	const oneShotFirst = [
		acidChunk({ bpm: 100, oneShot: true }),
		acidChunk({ bpm: 300.01 }),
		acidChunk({ bpm: 300 }),
	];
	expect(scanAcidTempo(Buffer.concat(oneShotFirst))?.bpm).toBe(300);
	expect(scanAcidTempo(acidChunk({ bpm: 120 }).subarray(0, -1))).toBeNull();
});

test.each([
	["400eac44000000000000", 44100],
	["400eac44800000000000", 44101],
	["00000000000000000000", 0],
	["c00eac44000000000000", null],
	["7fff8000000000000000", null],
	["400e0000000000000000", null],
])("an AIFF sample rate of %s is %s", (bytes, rate) => {
	expect(readExtended80(Buffer.from(bytes, "hex"), 0)).toBe(rate);
});
