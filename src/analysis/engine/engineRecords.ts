import type { EvenRun } from "../../core/project/songModel.ts";

/**
 * What the audio engine answers. The records stand apart from the bridge that makes them, because the page
 * knows no Node module.
 */
export interface AudioOut {
	/** Missing when the engine answered nothing at all. */
	ok?: boolean;
	version?: number;
	/** The generation of the engine's script. */
	engineMarker?: string;
	errorCode?: string;
	errorMessage?: string;
	/** By file path, as it was given. */
	results?: Record<string, AudioEngineFileResult>;
	/** Of a file that was unpacked: its copy was broken off. */
	cut_off?: boolean;
	/** Of a file that was unpacked. The new one has two at most. */
	channels?: number;
	/** The end of what the engine wrote to its error output. */
	stderr?: string;
	/** Why a deep analysis that was asked for became a standard one. */
	deepSkipped?: DeepRefusal;
	partialStdoutLength?: number;
	exitCode?: number | null;
	signal?: string | null;
}

export type DeepRefusal = "file_too_large" | "insufficient_memory";

/**
 * What the engine measured in one file; it leaves out what it could not measure. Key, meter and sections are
 * those of all stems together, the last two in bars of the tempo at which it heard this one.
 */
export interface AudioEngineFileResult {
	/** False for a file that could not be analysed. */
	ok?: boolean;
	durationSeconds?: number | null;
	/** Files are often longer than what is heard in them. */
	firstSoundSeconds?: number | null;
	lastSoundSeconds?: number | null;
	tempoBpm?: number | null;
	/** Confidences and shares run from 0 to 1. */
	tempoConfidence?: number | null;
	/** "click_onset_regression" for a tempo measured from the pulses of a click. */
	tempoSource?: string | null;
	tempoMethodsAgreed?: boolean | null;
	clickDetected?: boolean | null;
	/** How far a click's beats lie after those that are counted from the start of the file; negative before them. */
	clickOffsetSeconds?: number | null;
	/** The same of music, to half a beat; missing where it is not sure. */
	beatOffsetSeconds?: number | null;
	/** When a click sounds on a beat, and on the first of a bar, if that sounds different. */
	clickBeats?: EvenRun[] | null;
	clickAccents?: EvenRun[] | null;
	/** False for a click beside music that it does not count. */
	clickFits?: boolean | null;
	/** True for one that counts for the music, but lies beside its beats; the set's click would not fit better. */
	clickLiesBeside?: boolean | null;
	/** Whether a click of one tempo stays with all stems to their end. Missing where that is not sure. */
	keepsTempo?: boolean | null;
	/** One channel is a click, beside music. Only looked for in a file that is heard alone. */
	clickOnOneSide?: boolean | null;
	percussiveRatio?: number | null;
	/** The tempo of a beat-tracking model, and how much its beat intervals vary: 0 is perfectly steady. */
	beatThisBpm?: number | null;
	beatThisIbiCv?: number | null;
	keyEstimate?: string | null;
	keyMode?: string | null;
	keyConfidence?: number | null;
	/** The key together with its relative major or minor. */
	keyWithParallel?: string | null;
	keyDebug?: unknown;
	timeSignatureNumerator?: number | null;
	timeSignatureDenominator?: number | null;
	timeSignatureConfidence?: number | null;
	timeSignatureDebug?: unknown;
	/** Of meter and tempo together. */
	jointConfidence?: number | null;
	jointWarning?: string | null;
	sections?: EngineSection[] | null;
	integratedLufs?: number | null;
	/** Of all stems that were heard together. Full mixes count only in the results of full mixes. */
	songIntegratedLufs?: number | null;
	peakDbfs?: number | null;
}

export interface EngineSection {
	name: string;
	startSeconds: number;
	endSeconds: number;
	confidence: number;
}

export interface AudioEngineProbe {
	available: boolean;
	reason?: string;
	pythonExecutable?: string;
}
