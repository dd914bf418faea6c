/** How strictly stems are judged, and which findings stop an export. */
export interface ValidationSettings {
	/** Spread between a song's longest and shortest stem that goes without remark. */
	durationToleranceMs: number;
	/** Spread above which a stemmed song has a hard length mismatch. */
	hardDurationMismatchMs: number;
	preferredFormats: string[];
	/** Any other format is a blocker. */
	allowedFormats: string[];
	preferredSampleRates: number[];
	allowMixedSampleRates: boolean;
	requireReadableFiles: boolean;
	recommendedStemSlots: string[];
	requiredStemSlots: string[];
	treatMp3AsWarning: boolean;
	treatM4aAsWarning: boolean;
	treatFlacAsWarning: boolean;
	warnOnMonoMusicStems: boolean;
	warnOnUnexpectedChannelCount: boolean;
	buildBlockedByValidationBlockers: boolean;
	buildBlockedByReviewRequired: boolean;
	blockBuildOnUnroutedMisc: boolean;
	peakWarningDb: number;
	/** A sample at or above this level counts as clipping. */
	clippingThresholdDb: number;
	maxAllowedClippingSamples: number;
	/** Frames that the quality scan looks at; it strides through longer files. */
	maxAnalysisFrames: number;
	silenceThresholdDb: number;
	leadingSilenceWarningMs: number;
	trailingSilenceWarningMs: number;
	analyzePeakAndSilence: boolean;
	treatClippingAsBlocker: boolean;
	treatLengthMismatchAsBlocker: boolean;
}

/** Settings as files, presets and requests bring them: incomplete, and of any type. */
export type ValidationSettingsInput = { readonly [Member in keyof ValidationSettings]?: unknown };

export function createDefaultValidationSettings(): ValidationSettings {
	return normalizeValidationSettings();
}

/** Complete settings from any input; only a member that the input lacks gets its default. */
export function normalizeValidationSettings(input?: ValidationSettingsInput | null): ValidationSettings {
	const given = input ?? {};
	return {
		durationToleranceMs: wholeNumber(given.durationToleranceMs, 500),
		hardDurationMismatchMs: wholeNumber(given.hardDurationMismatchMs, 5000),
		preferredFormats: lowerCase(texts(given.preferredFormats, ["wav", "aif", "aiff"])),
		allowedFormats: lowerCase(texts(given.allowedFormats, ["wav", "aif", "aiff", "flac", "mp3", "m4a"])),
		preferredSampleRates: positiveNumbers(given.preferredSampleRates, [44100, 48000]),
		allowMixedSampleRates: flag(given.allowMixedSampleRates, false),
		requireReadableFiles: flag(given.requireReadableFiles, true),
		recommendedStemSlots: texts(given.recommendedStemSlots, ["Drums", "Bass", "Click", "Guide Vocals"]),
		requiredStemSlots: texts(given.requiredStemSlots, []),
		treatMp3AsWarning: flag(given.treatMp3AsWarning, true),
		treatM4aAsWarning: flag(given.treatM4aAsWarning, true),
		treatFlacAsWarning: flag(given.treatFlacAsWarning, false),
		warnOnMonoMusicStems: flag(given.warnOnMonoMusicStems, false),
		warnOnUnexpectedChannelCount: flag(given.warnOnUnexpectedChannelCount, true),
		buildBlockedByValidationBlockers: flag(given.buildBlockedByValidationBlockers, true),
		buildBlockedByReviewRequired: flag(given.buildBlockedByReviewRequired, false),
		blockBuildOnUnroutedMisc: flag(given.blockBuildOnUnroutedMisc, true),
		peakWarningDb: finiteNumber(given.peakWarningDb, -0.5),
		clippingThresholdDb: finiteNumber(given.clippingThresholdDb, -0.1),
		maxAllowedClippingSamples: wholeNumber(given.maxAllowedClippingSamples, 0),
		maxAnalysisFrames: Math.max(1, wholeNumber(given.maxAnalysisFrames, 2_000_000)),
		silenceThresholdDb: finiteNumber(given.silenceThresholdDb, -60),
		leadingSilenceWarningMs: wholeNumber(given.leadingSilenceWarningMs, 100),
		trailingSilenceWarningMs: wholeNumber(given.trailingSilenceWarningMs, 500),
		analyzePeakAndSilence: flag(given.analyzePeakAndSilence, true),
		treatClippingAsBlocker: flag(given.treatClippingAsBlocker, false),
		treatLengthMismatchAsBlocker: flag(given.treatLengthMismatchAsBlocker, false),
	};
}

function finiteNumber(value: unknown, fallback: number): number {
	const number = value === undefined ? fallback : Number(value);
	return Number.isFinite(number) ? number : fallback;
}

function wholeNumber(value: unknown, fallback: number): number {
	return Math.max(0, Math.round(finiteNumber(value, fallback)));
}

function flag(value: unknown, fallback: boolean): boolean {
	return value === undefined ? fallback : Boolean(value);
}

function list(value: unknown, fallback: unknown[]): unknown[] {
	if (value === undefined) return fallback;
	return Array.isArray(value) ? value : [];
}

function texts(value: unknown, fallback: string[]): string[] {
	return list(value, fallback)
		.map((text) => String(text ?? "").trim())
		.filter((text) => text !== "");
}

function lowerCase(values: string[]): string[] {
	return values.map((text) => text.toLowerCase());
}

function positiveNumbers(value: unknown, fallback: number[]): number[] {
	return list(value, fallback)
		.map(Number)
		.filter((number) => Number.isFinite(number) && number > 0);
}
