import { closeSync, openSync, type Stats, statSync } from "node:fs";
import { extname } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { detectBpmFromText, detectKeyFromText } from "../../core/nameHints.ts";
import {
	normalizeValidationSettings,
	type ValidationSettingsInput,
} from "../../core/project/validationSettings.ts";
import { mapOnAllCores, mapOnAllCoresSync } from "../../services/workers.ts";
import type { AudioMetadata } from "../fileRecords.ts";
import { fileSource, roundToThousandth, unreadFile } from "./audioChunks.ts";
import { type AudioContents, parseAudio } from "./audioContents.ts";
import { analyzePcmQuality, unscannedQuality, unsupportedQuality } from "./sampleScan.ts";

export interface AudioMetadataOptions {
	validationSettings?: ValidationSettingsInput;
}

/** One file of a batch, as its worker gets it. */
export interface AudioMetadataJob {
	path: string;
	options: AudioMetadataOptions;
}

/** For people and for programs. */
export const CUT_OFF_WARNINGS: readonly string[] = ["Die Datei ist abgeschnitten.", "audio_data_truncated"];

const UNSUPPORTED_EXTENSIONS: readonly string[] = [".mp3", ".m4a", ".flac"];

/** Reads every file whole, on all cores. */
export function analyzeAudioMetadataBatch(
	paths: readonly string[] = [],
	options: AudioMetadataOptions = {},
): Promise<AudioMetadata[]> {
	return mapOnAllCores("audioMetadata", jobsFor(paths, options));
}

/** The same for the build, which waits. */
export function analyzeAudioMetadataBatchSync(
	paths: readonly string[],
	options: AudioMetadataOptions = {},
): AudioMetadata[] {
	return mapOnAllCoresSync("audioMetadata", jobsFor(paths, options));
}

function jobsFor(paths: readonly string[], options: AudioMetadataOptions): AudioMetadataJob[] {
	return paths.map((path) => ({ path, options }));
}

/** Format, hints, levels, clipping and silence of one file; any problem ends up in the record. */
export function analyzeAudioMetadata(filePath: string, options: AudioMetadataOptions = {}): AudioMetadata {
	const record: AudioMetadata = {
		...unreadFile(filePath),
		analysisStatus: "failed",
		warnings: [],
		errors: [],
		audioQuality: unscannedQuality("unknown"),
	};
	let status: Stats;
	try {
		status = statSync(filePath);
	} catch (error) {
		record.errors.push(errorMessage(error));
		record.audioQuality = { qualityStatus: "failed", warnings: [], errors: ["stat_failed"] };
		return record;
	}
	record.fileSizeBytes = status.size;
	record.bpmHint = detectBpmFromText(filePath);
	record.keyHint = detectKeyFromText(filePath);
	record.embeddedTempo = null;
	try {
		if (!status.isFile()) throw new Error(`Not a file: ${filePath}`);
		const file = openSync(filePath, "r");
		try {
			readContents(file, status.size, record, options);
		} finally {
			closeSync(file);
		}
	} catch (error) {
		const message = errorMessage(error);
		record.errors.push(message);
		record.audioQuality = unscannedQuality("failed", { errors: [message] });
	}
	return record;
}

function readContents(
	file: number,
	size: number,
	record: AudioMetadata,
	options: AudioMetadataOptions,
): void {
	const extension = extname(record.path).toLowerCase();
	const contents = parseAudio(record.path, fileSource(file, size));
	if (contents) {
		const { sampleRate, channels, bitDepth, embeddedTempo } = contents;
		Object.assign(record, { sampleRate, channels, bitDepth, embeddedTempo });
		record.durationSeconds = durationOf(contents);
		if (contents.truncated) record.warnings.push(...CUT_OFF_WARNINGS);
		const settings = normalizeValidationSettings(options.validationSettings);
		record.audioQuality = analyzePcmQuality(file, size, contents, settings);
		record.readable = true;
		record.analysisStatus = "ok";
		if (record.audioQuality.qualityStatus === "unsupported") {
			record.warnings.push(
				"Peak/Silence Analyse für dieses Format/Encoding nicht unterstützt.",
				"peak_analysis_unsupported",
			);
		}
	} else if (UNSUPPORTED_EXTENSIONS.includes(extension)) {
		record.analysisStatus = "unsupported";
		record.warnings.push(`Format ${extension} Metadaten derzeit nur eingeschränkt.`);
		record.audioQuality = unsupportedQuality();
	} else {
		record.warnings.push("Metadaten konnten nicht gelesen werden.");
	}
}

function durationOf(contents: AudioContents): number | null {
	const { sampleRate, channels, bitDepth, data, sampleFrames, encoding } = contents;
	if (!sampleRate || !data?.size) return null;
	// The size of compressed sound tells nothing.
	if (sampleFrames && !encoding) return roundToThousandth(sampleFrames / sampleRate);
	const bytesPerSecond = (sampleRate * channels * bitDepth) / 8;
	return bytesPerSecond ? roundToThousandth(data.size / bytesPerSecond) : null;
}
