import type { BpmHint, KeyHint } from "../core/nameHints.ts";

/**
 * What the main process tells the page about files. The records stand apart from the readers that make
 * them, because the page knows no Node module.
 */

/** One entry of a listed folder, or one picked or dropped file. */
export interface FolderEntry {
	name: string;
	path: string;
	relativePath: string;
	isAudio: boolean;
	isDirectory: boolean;
	/** A folder's own level below the listed folder; a file has the level of its folder. */
	depth: number;
	sizeBytes: number;
}

/** The tempo that the authoring application stored in a WAV file. */
export interface EmbeddedTempo {
	bpm: number;
	source: "wav_acid";
	beats: number | null;
	/** "6/8" */
	meter: string | null;
}

export interface AudioFileFacts {
	path: string;
	/** The file name's extension in upper case, or "UNKNOWN". */
	format: string;
	durationSeconds: number | null;
	sampleRate: number | null;
	channels: number | null;
	bitDepth: number | null;
	fileSizeBytes: number | null;
	readable: boolean;
}

export interface HeaderMetadata extends AudioFileFacts {
	embeddedTempo: EmbeddedTempo | null;
	source: "header_fast";
	bytesRead: number;
	/** "truncated" comes with the duration of what is there; the other reasons with none. */
	reason?: "format_no_header_duration" | "too_small" | "header_parse_failed" | "truncated";
	/** Why the file could not be read. */
	error?: string;
}

export interface AudioMetadata extends AudioFileFacts {
	analysisStatus: "ok" | "unsupported" | "failed";
	warnings: string[];
	errors: string[];
	/** The hints come from the whole path; they are missing where the file itself is. */
	bpmHint?: BpmHint | null;
	keyHint?: KeyHint | null;
	embeddedTempo?: EmbeddedTempo | null;
	audioQuality: AudioQuality;
}

/** Only a completed scan has levels. */
export interface AudioQuality extends Partial<SampleLevels> {
	analyzedSamples?: number;
	analysisWindow?: "full" | "strided" | "disabled_by_settings";
	qualityStatus: "ok" | "warning" | "blocker" | "unknown" | "unsupported" | "failed";
	warnings: string[];
	errors: string[];
}

export interface SampleLevels {
	/** Null for silence, like `rmsDb`. */
	peakDb: number | null;
	peakLinear: number;
	rmsDb: number | null;
	hasClipping: boolean;
	clippingSampleCount: number;
	leadingSilenceMs: number;
	trailingSilenceMs: number;
	/** Every how many frames the scan looked at one. */
	analysisStride: number;
}
