import type { ValidationSettings } from "../../core/project/validationSettings.ts";
import type { AudioQuality } from "../fileRecords.ts";
import { roundToThousandth } from "./audioChunks.ts";
import { decodeBlocks, type Recording, recordingIn, type SampleLayout } from "./sampleBlocks.ts";
import { samples } from "./sampleFormats.ts";

interface SampleScan {
	frames: number;
	stride: number;
	analyzedSamples: number;
	clippedSamples: number;
	/** From 0 to 1, like `rms`. */
	peak: number;
	rms: number;
	/** Null when no frame is audible. */
	firstAudibleFrame: number | null;
	lastAudibleFrame: number;
}

/** Levels, clipping and silence of a file's samples, block by block. */
export function analyzePcmQuality(
	file: number,
	fileSize: number,
	layout: SampleLayout,
	settings: ValidationSettings,
): AudioQuality {
	if (!settings.analyzePeakAndSilence) {
		return unscannedQuality("unknown", { analysisWindow: "disabled_by_settings" });
	}
	const { data, channels, sampleRate, bitDepth } = layout;
	if (!data?.size || !channels || !sampleRate || !bitDepth) {
		return unscannedQuality("unknown", { errors: ["pcm_data_missing"] });
	}
	const recording = recordingIn(layout, fileSize);
	if (!recording) return unsupportedQuality();
	if (recording.frames <= 0) return unscannedQuality("failed", { errors: ["no_audio_frames"] });

	return judgeSamples(scanSamples(file, recording, settings), sampleRate, settings);
}

export function unscannedQuality(
	qualityStatus: AudioQuality["qualityStatus"],
	findings: Partial<AudioQuality> = {},
): AudioQuality {
	return { qualityStatus, warnings: [], errors: [], analyzedSamples: 0, analysisWindow: "full", ...findings };
}

export function unsupportedQuality(): AudioQuality {
	return unscannedQuality("unsupported", { warnings: ["peak_analysis_unsupported"] });
}

function scanSamples(file: number, recording: Recording, settings: ValidationSettings): SampleScan {
	const { frames, channels, format } = recording;
	const stride = Math.ceil(frames / settings.maxAnalysisFrames);
	const silenceLevel = levelOf(settings.silenceThresholdDb) * format.fullScale;
	const clippingLevel = levelOf(settings.clippingThresholdDb) * format.fullScale;
	let highestSquare = 0;
	let squareSum = 0;
	let analyzedSamples = 0;
	let clippedSamples = 0;
	let firstAudibleFrame: number | null = null;
	let lastAudibleFrame = 0;

	for (const { blockStart, inBlock } of decodeBlocks(file, recording)) {
		const firstFrame = Math.ceil(blockStart / stride) * stride;
		const count =
			stride > 1 ? keepEveryNth(stride, firstFrame - blockStart, inBlock, channels) : inBlock * channels;

		let blockHighest = 0;
		for (let index = 0; index < count; index += 1) {
			const sample = samples[index] ?? 0;
			const square = sample * sample;
			if (square > blockHighest) blockHighest = square;
			squareSum += square;
		}
		const blockPeak = Math.sqrt(blockHighest);
		highestSquare = Math.max(highestSquare, blockHighest);
		analyzedSamples += count;
		if (blockPeak >= clippingLevel) clippedSamples += countFrom(clippingLevel, count);
		if (blockPeak > silenceLevel) {
			const frameAt = (index: number) => firstFrame + Math.floor(index / channels) * stride;
			firstAudibleFrame ??= frameAt(firstAbove(silenceLevel));
			lastAudibleFrame = frameAt(lastAbove(silenceLevel, count));
		}
	}
	return {
		frames,
		stride,
		analyzedSamples,
		clippedSamples,
		peak: Math.sqrt(highestSquare) / format.fullScale,
		rms: Math.sqrt(squareSum / analyzedSamples) / format.fullScale,
		firstAudibleFrame,
		lastAudibleFrame,
	};
}

/** Moves every nth frame of the block to the front; gives the number of samples kept. */
function keepEveryNth(stride: number, firstFrame: number, frames: number, channels: number): number {
	let kept = 0;
	for (let frame = firstFrame; frame < frames; frame += stride) {
		const end = (frame + 1) * channels;
		for (let index = frame * channels; index < end; index += 1) {
			samples[kept] = samples[index] ?? 0;
			kept += 1;
		}
	}
	return kept;
}

function countFrom(level: number, count: number): number {
	let found = 0;
	for (let index = 0; index < count; index += 1) {
		if (Math.abs(samples[index] ?? 0) >= level) found += 1;
	}
	return found;
}

function firstAbove(level: number): number {
	let index = 0;
	while (Math.abs(samples[index] ?? Number.POSITIVE_INFINITY) <= level) index += 1;
	return index;
}

function lastAbove(level: number, count: number): number {
	let index = count - 1;
	while (Math.abs(samples[index] ?? Number.POSITIVE_INFINITY) <= level) index -= 1;
	return index;
}

function judgeSamples(scan: SampleScan, sampleRate: number, settings: ValidationSettings): AudioQuality {
	const peakDb = decibelsOf(scan.peak);
	const rmsDb = decibelsOf(scan.rms);
	const milliseconds = (frames: number) => Math.round((frames / sampleRate) * 1000);
	const silent = scan.firstAudibleFrame === null;
	const leadingSilenceMs = milliseconds(scan.firstAudibleFrame ?? scan.frames);
	const trailingSilenceMs = milliseconds(silent ? scan.frames : scan.frames - scan.lastAudibleFrame - 1);
	const hasClipping = scan.clippedSamples > settings.maxAllowedClippingSamples;
	const findings: [found: boolean, code: string][] = [
		[peakDb !== null && peakDb >= settings.peakWarningDb, "peak_near_zero"],
		[hasClipping, "clipping_detected"],
		[leadingSilenceMs > settings.leadingSilenceWarningMs, "leading_silence_detected"],
		[trailingSilenceMs > settings.trailingSilenceWarningMs, "trailing_silence_detected"],
	];
	const warnings = findings.filter(([found]) => found).map(([, code]) => code);
	const blocked = hasClipping && settings.treatClippingAsBlocker;
	return {
		peakDb: peakDb === null ? null : roundToThousandth(peakDb),
		peakLinear: Number(scan.peak.toFixed(8)),
		rmsDb: rmsDb === null ? null : roundToThousandth(rmsDb),
		hasClipping,
		clippingSampleCount: scan.clippedSamples,
		leadingSilenceMs,
		trailingSilenceMs,
		analyzedSamples: scan.analyzedSamples,
		analysisWindow: scan.stride > 1 ? "strided" : "full",
		analysisStride: scan.stride,
		qualityStatus: blocked ? "blocker" : warnings.length > 0 ? "warning" : "ok",
		warnings,
		errors: [],
	};
}

function levelOf(decibels: number): number {
	return 10 ** (decibels / 20);
}

function decibelsOf(level: number): number | null {
	return level > 0 ? 20 * Math.log10(level) : null;
}
