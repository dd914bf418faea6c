/*
 * Makes stem rows, analyses and projects for tests, which then state only the values they care
 * about. A row can also be sent through the code that merges the audio engine's results, so a test
 * sees measured values as the program would apply them.
 */
import type { AudioEngineFileResult } from "../src/analysis/engine/engineRecords.ts";
import { applyAudioAnalysisToStemDeep } from "../src/analysis/stems/engineResults.ts";
import type { StemDeepAnalysis, StemDeepRow } from "../src/analysis/stems/stemDeepAnalyzer.ts";
import { createProjectModel, type ProjectModel } from "../src/core/project/projectModel.ts";
import type { SongModel } from "../src/core/project/songModel.ts";

/**
 * Counts through all calls, so rows get different ids and paths unless a test sets them itself.
 */
let rowCount = 0;

/** A drum stem of 200 s in the song "song1", unless the row says otherwise; with what the engine measured. */
export function stemRow(row: Partial<StemDeepRow> = {}, measured?: AudioEngineFileResult): StemDeepRow {
	rowCount += 1;
	// The defaults agree with each other: 200 s at 120 BPM are 400 beats, and 200 × 48,000 × 2
	// channels × 3 bytes plus a header of 44 give the file size. Values from the row replace whole
	// blocks and adjust nothing else, so a new duration leaves the beats at 400.
	const stem: StemDeepRow = {
		stemId: `stem${rowCount}`,
		songId: "song1",
		filePath: `/stems/${rowCount}.wav`,
		relativePath: null,
		fileName: `${rowCount}.wav`,
		role: "drums",
		roleConfidence: 0.99,
		roleSource: "slot_mapping",
		roleWarnings: [],
		groupTarget: "DRUMS",
		laneTarget: "Drums 1",
		laneAssignmentConfidence: 0.99,
		durationSeconds: 200,
		durationBeats: 400,
		bpmHint: null,
		keyHint: null,
		metadataBpm: null,
		metadataBpmSource: null,
		volumeDb: 0,
		volumeDbSource: null,
		muted: false,
		coveredByStems: false,
		isSpare: false,
		fileInfo: {
			sampleRate: 48000,
			channels: 2,
			bitDepth: 24,
			format: "WAV",
			sizeBytes: 57_600_044,
			isReadable: true,
		},
		loudness: {
			peakDb: null,
			rmsDb: null,
			truePeakDb: null,
			integratedLufs: null,
			source: "unavailable",
		},
		silence: {
			leadingSilenceMs: null,
			trailingSilenceMs: null,
			firstAudioMs: null,
			lastAudioMs: null,
			thresholdDb: -60,
		},
		sync: {
			startOffsetMs: 0,
			estimatedDownbeatMs: null,
			needsWarp: false,
			warpConfidence: 0,
			syncWarnings: [],
		},
		quality: {
			hasClipping: false,
			clippingSampleCount: 0,
			hasDigitalSilence: false,
			hasUnexpectedLength: false,
			lengthMismatchMs: 0,
			isReadable: true,
			warnings: [],
		},
		...row,
	};
	if (!measured) return stem;
	// Results are looked up by file path, so the key is taken from the finished row, which may
	// have a path of its own.
	const { stems } = applyAudioAnalysisToStemDeep(stemAnalysis([stem]), {
		results: { [stem.filePath]: measured },
	});
	return stems[0] ?? stem;
}

export function stemAnalysis(stems: StemDeepRow[]): StemDeepAnalysis {
	return { generatedAt: "", stemCount: stems.length, stems, skippedStems: [] };
}

export function projectOf(songs: SongModel[]): ProjectModel {
	return createProjectModel({ setlist: { id: "setlist", name: "Setlist", songs, order: [] } });
}
