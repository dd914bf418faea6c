import { groupBy } from "../../core/groupBy.ts";
import { numberOr } from "../../core/numbers.ts";
import { createStemMeasurement, type StemMeasurement } from "../../core/project/songModel.ts";
import { fillRecord } from "../../core/records.ts";
import type { AudioEngineFileResult, AudioOut, EngineSection } from "../engine/engineRecords.ts";
import type { StemDeepAnalysis, StemDeepRow } from "./stemDeepAnalyzer.ts";
import { orderStemsByTempoRelevance } from "./stemTempoOrder.ts";

/** What the engine measured in a stem, as the stem's row carries it. */
export interface StemAudioAnalysis extends StemMeasurement {
	tempoMethodsAgreed: boolean | null;
	clickDetected: boolean | null;
	songIntegratedLufs: number | null;
	beatThisBpm: number | null;
	beatThisIbiCv: number | null;
	keyDebug: unknown;
	sections: EngineSection[];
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

/** One run for each song: the engine hears the stems of a run together. */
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

export function withResult(row: StemDeepRow, result: AudioEngineFileResult): StemDeepRow {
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
	...createStemMeasurement(),
	tempoMethodsAgreed: null,
	clickDetected: null,
	songIntegratedLufs: null,
	beatThisBpm: null,
	beatThisIbiCv: null,
	keyDebug: null,
	sections: [],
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
