import { mkdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, describe, expect, test } from "vitest";
import { type AudioFileOptions, acidChunk, aiffFile, wavFile } from "../../../test/audioFiles.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import {
	analyzeAudioMetadata,
	analyzeAudioMetadataBatch,
	analyzeAudioMetadataBatchSync,
} from "./audioMetadata.ts";

const folder = temporaryFolder(afterAll);

function write(name: string, contents: Uint8Array): string {
	const path = join(folder, name);
	writeFileSync(path, contents);
	return path;
}

/** Half a second of silence, a quiet tone with one sample at the very bottom, a second of silence. */
const SILENCE_BEFORE = 24000;
const TONE = 1003;
const SILENCE_AFTER = 48000;
const take = Array.from({ length: SILENCE_BEFORE + TONE + SILENCE_AFTER }, (_, frame) => {
	const inTone = frame - SILENCE_BEFORE;
	if (inTone < 0 || inTone >= TONE) return 0;
	return inTone === 500 ? -1 : inTone % 2 === 0 ? 0.25 : -0.25;
});

type WriteSample = (buffer: Buffer, sample: number, offset: number) => void;

const encodings: [
	name: string,
	file: (options: AudioFileOptions) => Buffer,
	options: AudioFileOptions,
	WriteSample,
][] = [
	["8.wav", wavFile, { bitDepth: 8 }, (b, s, at) => b.writeUInt8(128 + s * 128, at)],
	["16.wav", wavFile, { bitDepth: 16 }, (b, s, at) => b.writeInt16LE(s * 2 ** 15, at)],
	["24.wav", wavFile, { bitDepth: 24 }, (b, s, at) => b.writeIntLE(s * 2 ** 23, at, 3)],
	["32.wav", wavFile, { bitDepth: 32 }, (b, s, at) => b.writeInt32LE(s * 2 ** 31, at)],
	[
		"float 32.wav",
		wavFile,
		{ bitDepth: 32, encoding: 3 },
		(b, s, at) => b.writeFloatLE(s === -1 ? -1.5 : s, at),
	],
	["float 64.wav", wavFile, { bitDepth: 64, encoding: 3 }, (b, s, at) => b.writeDoubleLE(s, at)],
	["8.aif", aiffFile, { bitDepth: 8 }, (b, s, at) => b.writeInt8(s * 128, at)],
	["16.aif", aiffFile, { bitDepth: 16 }, (b, s, at) => b.writeInt16BE(s * 2 ** 15, at)],
	["24.aif", aiffFile, { bitDepth: 24 }, (b, s, at) => b.writeIntBE(s * 2 ** 23, at, 3)],
	["32.aif", aiffFile, { bitDepth: 32 }, (b, s, at) => b.writeInt32BE(s * 2 ** 31, at)],
	["sowt.aif", aiffFile, { bitDepth: 16, encoding: "sowt" }, (b, s, at) => b.writeInt16LE(s * 2 ** 15, at)],
];

describe.each(encodings)("%s", (name, file, options, writeSample) => {
	test.each([1, 2, 3])("levels, clipping and silence are the same in %i channels", (channels) => {
		const sampleBytes = (options.bitDepth ?? 0) / 8;
		const data = Buffer.alloc(take.length * channels * sampleBytes);
		take.forEach((sample, frame) => {
			for (let channel = 0; channel < channels; channel += 1) {
				writeSample(data, sample, (frame * channels + channel) * sampleBytes);
			}
		});
		const path = write(`${channels} ${name}`, file({ ...options, channels, data }));
		const squares = 0.25 ** 2 * (TONE - 1) + 1;
		expect(analyzeAudioMetadata(path)).toMatchObject({
			durationSeconds: 1.521,
			readable: true,
			analysisStatus: "ok",
			errors: [],
			audioQuality: {
				peakDb: 0,
				peakLinear: 1,
				rmsDb: Number((10 * Math.log10(squares / take.length)).toFixed(3)),
				clippingSampleCount: channels,
				leadingSilenceMs: 500,
				trailingSilenceMs: 1000,
				analyzedSamples: take.length * channels,
				analysisWindow: "full",
				qualityStatus: "warning",
				warnings: [
					"peak_near_zero",
					"clipping_detected",
					"leading_silence_detected",
					"trailing_silence_detected",
				],
			},
		});
	});
});

test("a long file is scanned in strides over its whole length", () => {
	const data = Buffer.alloc(300_000 * 4);
	data.writeInt16LE(16384, 150_000 * 4);
	data.writeInt16LE(32767, 150_001 * 4);
	const path = write("long.wav", wavFile({ channels: 2, data }));
	const { audioQuality } = analyzeAudioMetadata(path, { validationSettings: { maxAnalysisFrames: 100_000 } });
	expect(audioQuality).toMatchObject({
		peakLinear: 0.5,
		analyzedSamples: 200_000,
		analysisStride: 3,
		analysisWindow: "strided",
		leadingSilenceMs: 3125,
		trailingSilenceMs: 3125,
	});
});

test("silence has no level, and the settings decide what is worth a warning", () => {
	const silent = write("silent.wav", wavFile({ data: Buffer.alloc(9600) }));
	expect(analyzeAudioMetadata(silent).audioQuality).toMatchObject({
		peakDb: null,
		rmsDb: null,
		leadingSilenceMs: 100,
		trailingSilenceMs: 100,
		warnings: [],
		qualityStatus: "ok",
	});
	const clipped = write("clipped.wav", wavFile({ data: Buffer.from([0xff, 0x7f]) }));
	const quality = (validationSettings: object) =>
		analyzeAudioMetadata(clipped, { validationSettings }).audioQuality;
	expect(quality({ treatClippingAsBlocker: true }).qualityStatus).toBe("blocker");
	expect(quality({ maxAllowedClippingSamples: 1 }).hasClipping).toBe(false);
	expect(quality({ analyzePeakAndSilence: false }).analysisWindow).toBe("disabled_by_settings");
});

test("whatever is wrong with a file stands in its record, next to the good ones", async () => {
	const data = Buffer.alloc(96000, 1);
	const unscanned = [
		"Peak/Silence Analyse für dieses Format/Encoding nicht unterstützt.",
		"peak_analysis_unsupported",
	];
	const unread = {
		analysisStatus: "failed",
		readable: false,
		warnings: ["Metadaten konnten nicht gelesen werden."],
	};
	const files: [name: string, contents: Buffer, expected: object][] = [
		[
			"good.wav",
			wavFile({ data, afterData: [acidChunk({ bpm: 120 })] }),
			{ embeddedTempo: { bpm: 120 }, warnings: [] },
		],
		[
			"cut.wav",
			wavFile({ data }).subarray(0, 48044),
			{ durationSeconds: 0.5, warnings: ["Die Datei ist abgeschnitten.", "audio_data_truncated"] },
		],
		[
			"cut.aif",
			aiffFile({ data }).subarray(0, 5000),
			{ durationSeconds: 0.052, warnings: ["Die Datei ist abgeschnitten.", "audio_data_truncated"] },
		],
		[
			"no samples.wav",
			wavFile(),
			{ durationSeconds: null, readable: true, audioQuality: { errors: ["pcm_data_missing"] } },
		],
		[
			"extensible.wav",
			wavFile({ data, encoding: 0xfffe }),
			{ durationSeconds: 1, readable: true, warnings: unscanned },
		],
		["packed.aif", aiffFile({ data, encoding: "ima4" }), { readable: true, warnings: unscanned }],
		["empty.wav", Buffer.alloc(0), unread],
		["one wrong bit.wav", wavFile({ data, sampleRate: 48000 + 2 ** 30 }), unread],
		["misnamed.aif", wavFile({ data }), unread],
		["song.ogg", Buffer.alloc(100), unread],
		[
			"song.M4A",
			Buffer.alloc(100),
			{ analysisStatus: "unsupported", warnings: ["Format .m4a Metadaten derzeit nur eingeschränkt."] },
		],
	];
	const paths = files.map(([name, contents]) => write(name, contents));
	mkdirSync(join(folder, "folder (120).wav"));
	paths.push(join(folder, "folder (120).wav"), join(folder, "missing.wav"));
	const expected = [
		...files.map(([, , record]) => record),
		{ analysisStatus: "failed", bpmHint: { bpm: 120 }, errors: [expect.stringContaining("Not a file")] },
		{ analysisStatus: "failed", fileSizeBytes: null, audioQuality: { errors: ["stat_failed"] } },
	];
	const records = await analyzeAudioMetadataBatch(paths);
	expect(records).toMatchObject(expected.map((record, index) => ({ path: paths[index], ...record })));
	expect(analyzeAudioMetadataBatchSync(paths)).toEqual(records);
});

test("a damaged file of any size is walked in no time", () => {
	const path = write("zeros.wav", wavFile());
	truncateSync(path, 1_000_000_000);
	expect(analyzeAudioMetadata(path)).toMatchObject({ readable: true, durationSeconds: null });
});
