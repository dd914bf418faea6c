import { numberOr } from "../../core/numbers.ts";
import { fillRecord } from "../../core/records.ts";
import { groupBy } from "../../import/groupBy.ts";
import type { AudioEngineFileResult, AudioOut, EngineSection } from "../engine/engineRecords.ts";
import type { StemDeepAnalysis, StemDeepRow } from "./stemDeepAnalyzer.ts";
import { orderStemsByTempoRelevance } from "./stemTempoOrder.ts";

/** What the engine measured in a stem, as the stem's row carries it. */
export interface StemAudioAnalysis {
	tempoBpm: number | null;
	tempoConfidence: number | null;
	tempoSource: string | null;
	percussiveRatio: number | null;
	keyEstimate: string | null;
	keyMode: string | null;
	keyConfidence: number | null;
	keyWithParallel: string | null;
	keyDebug: unknown;
	sections: EngineSection[];
	durationSeconds: number | null;
	timeSignatureNumerator: number | null;
	timeSignatureDenominator: number | null;
	timeSignatureConfidence: number | null;
	timeSignatureDebug: unknown;
	jointConfidence: number | null;
	jointWarning: string | null;
	source: "librosa_subprocess";
}

/** The stems of one song, as one deep run of the engine gets them. */
export interface DeepAnalysisGroup {
	songId: string;
	paths: string[];
	/** One for each path. */
	roles: string[];
}

/** One run for each song: the engine looks closely only at the first stem of a run that carries music. */
export function planDeepAnalysisGroups(
	stems: readonly Pick<StemDeepRow, "songId" | "filePath" | "role">[],
): DeepAnalysisGroup[] {
	return Array.from(
		groupBy(stems, ({ songId }) => songId),
		([songId, songStems]) => {
			const ordered = orderStemsByTempoRelevance(songStems);
			return {
				songId,
				paths: ordered.map(({ filePath }) => filePath),
				roles: ordered.map(({ role }) => role),
			};
		},
	);
}

/** Writes what the engine measured into the rows of the stems; a missing value keeps what a row knows. */
export function applyAudioAnalysisToStemDeep(
	stemDeepAnalysis: StemDeepAnalysis,
	{ results, version = 1 }: AudioOut,
): StemDeepAnalysis {
	if (!results) return stemDeepAnalysis;
	const resultByPath = new Map(Object.entries(results));
	return {
		...stemDeepAnalysis,
		stems: stemDeepAnalysis.stems.map((row) => {
			const result = resultByPath.get(row.filePath);
			return result && result.ok !== false ? withResult(row, result) : row;
		}),
		audioAnalysisVersion: version,
	};
}

function withResult(row: StemDeepRow, result: AudioEngineFileResult): StemDeepRow {
	return {
		...row,
		bpmHint: positive(result.tempoBpm) ?? row.bpmHint,
		keyHint: keyName(result) ?? row.keyHint,
		durationSeconds: positive(result.durationSeconds) ?? row.durationSeconds,
		loudness: {
			...row.loudness,
			peakDb: result.peakDbfs ?? row.loudness.peakDb,
			integratedLufs: result.integratedLufs ?? row.loudness.integratedLufs,
		},
		audioAnalysis: {
			...fillRecord<Omit<StemAudioAnalysis, "source">>(
				{ ...NOTHING_MEASURED, durationSeconds: row.durationSeconds },
				result,
			),
			source: "librosa_subprocess",
		},
	};
}

const NOTHING_MEASURED: Omit<StemAudioAnalysis, "source"> = {
	tempoBpm: null,
	tempoConfidence: null,
	tempoSource: null,
	percussiveRatio: null,
	keyEstimate: null,
	keyMode: null,
	keyConfidence: null,
	keyWithParallel: null,
	keyDebug: null,
	sections: [],
	durationSeconds: null,
	timeSignatureNumerator: null,
	timeSignatureDenominator: null,
	timeSignatureConfidence: null,
	timeSignatureDebug: null,
	jointConfidence: null,
	jointWarning: null,
};

function positive(value: number | null | undefined): number | null {
	const number = numberOr(value, 0);
	return number > 0 ? number : null;
}

function keyName({ keyEstimate, keyMode, keyWithParallel }: AudioEngineFileResult): string | null {
	const key = keyEstimate?.trim();
	if (!key || key.toLowerCase() === "unknown") return null;
	return keyWithParallel?.trim() || `${key} ${keyMode ?? ""}`.trim();
}
