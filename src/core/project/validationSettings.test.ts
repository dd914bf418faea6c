import { expect, test } from "vitest";
import { createDefaultValidationSettings, normalizeValidationSettings } from "./validationSettings.ts";

test("validation settings of any kind become complete ones", () => {
	const settings = normalizeValidationSettings({
		durationToleranceMs: "250.5",
		hardDurationMismatchMs: "long",
		maxAnalysisFrames: 0,
		requireReadableFiles: null,
		preferredFormats: [" WAV ", "", null, "Flac"],
		allowedFormats: "wav",
		preferredSampleRates: ["48000", 0, -1, "x", 44100.5],
		peakWarningDb: "-1.25",
	});
	expect(settings).toEqual({
		...createDefaultValidationSettings(),
		durationToleranceMs: 251,
		maxAnalysisFrames: 1,
		requireReadableFiles: false,
		preferredFormats: ["wav", "flac"],
		allowedFormats: [],
		preferredSampleRates: [48000, 44100.5],
		peakWarningDb: -1.25,
	});
});
