import { median, numberOr, roundTo } from "../../core/numbers.ts";
import type { EngineSection } from "../engine/engineRecords.ts";
import { isReferenceRole } from "../stems/stemTempoOrder.ts";
import { aggregateKey } from "./keyVote.ts";
import { lengthOfSong } from "./songLength.ts";
import {
	type FusedTempo,
	fuseTempo,
	type StemResult,
	type TempoAggregate,
	tempoRoleOf,
} from "./tempoFusion.ts";

export interface AggregatorOptions {
	/** Weighs all estimates of all stems, where the older rules trust one stem. */
	tempoFusion?: boolean;
}

/** What the engine's results for all stems say of the song. */
export interface SongAnalysisVerdict {
	bpm: number | null;
	bpmConfidence: number;
	bpmAgreementCount: number;
	bpmSamples: number[];
	bpmSource: string | null;
	tempoAlternatives: number[];
	key: string | null;
	keyMode: string | null;
	keyConfidence: number;
	keyVotes: number;
	durationSeconds: number | null;
	sections: EngineSection[];
	integratedLufs: number | null;
	loudnessStemCount: number;
	loudnessSource: LoudnessAggregate["source"];
	stemCountAnalyzed: number;
}

export function aggregateSong(
	stemResults: readonly StemResult[],
	options: AggregatorOptions = {},
): SongAnalysisVerdict {
	const results = stemResults.filter(isAnalysed);
	// A click tells the tempo, and nothing else.
	const music = results.filter((result) => !isReferenceRole(tempoRoleOf(result)));
	const tempo = aggregateBpm(results, options);
	const key = aggregateKey(music);
	const loudness = aggregateSongLoudness(music);
	return {
		bpm: tempo.bpm,
		bpmConfidence: tempo.confidence,
		bpmAgreementCount: tempo.agreementCount,
		bpmSamples: tempo.samples,
		bpmSource: tempo.source,
		tempoAlternatives: "alternatives" in tempo ? tempo.alternatives : [],
		key: key.keyEstimate,
		keyMode: key.keyMode,
		keyConfidence: key.confidence,
		keyVotes: key.votes,
		durationSeconds: pickSongDuration(results),
		sections: pickSongSections(music, tempo.bpm),
		integratedLufs: loudness.integratedLufs,
		loudnessStemCount: loudness.stemCount,
		loudnessSource: loudness.source,
		stemCountAnalyzed: results.length,
	};
}

function isAnalysed({ ok }: StemResult): boolean {
	return ok !== false;
}

export function aggregateBpm(
	stemResults: readonly StemResult[],
	{ tempoFusion = false }: AggregatorOptions = {},
): TempoAggregate | FusedTempo {
	if (tempoFusion) return fuseTempo(stemResults);
	const results = stemResults.filter(isAnalysed);
	return clickTempo(results) ?? rhythmStemTempo(results) ?? medianTempo(results);
}

/** A click that was measured pulse by pulse. */
function clickTempo(results: readonly StemResult[]): TempoAggregate | null {
	const click = results.find(
		(result) =>
			result.tempoSource === "click_onset_regression" &&
			tempoRoleOf(result).includes("click") &&
			hasTempo(result),
	);
	return click ? tempoOfStem(click, 0.95, "click_onset_regression") : null;
}

/** The tempo of the drums, else of the most rhythmic stem. */
function rhythmStemTempo(results: readonly StemResult[]): TempoAggregate | null {
	const tellsRhythm = results.some((result) => isDrums(result) || rhythmOf(result) >= 0);
	const musical = results.filter((result) => !isReferenceRole(tempoRoleOf(result)) && hasTempo(result));
	const [mostRhythmic] = musical.toSorted((a, b) => rhythmOf(b) - rhythmOf(a));
	if (!tellsRhythm || !mostRhythmic) return null;
	const drums = musical.find(isDrums);
	if (drums) return tempoOfStem(drums, 0.7, "audio_engine:drums");
	const reason = musical.length === 1 ? "single" : "highest_percussive_ratio";
	return tempoOfStem(mostRhythmic, 0.7, `audio_engine:${reason}`);
}

function tempoOfStem(stem: StemResult, defaultConfidence: number, source: string): TempoAggregate {
	const bpm = roundTo(2, Number(stem.tempoBpm));
	const confidence = numberOr(stem.tempoConfidence, defaultConfidence);
	return { bpm, confidence, source, agreementCount: 1, samples: [bpm] };
}

function hasTempo({ tempoBpm }: StemResult): boolean {
	return numberOr(tempoBpm, 0) > 0;
}

function isDrums(result: StemResult): boolean {
	return tempoRoleOf(result).includes("drum");
}

/** The share of percussive content, or -1 where it is not known. */
function rhythmOf({ percussiveRatio }: StemResult): number {
	return numberOr(percussiveRatio, -1);
}

const PLAUSIBLE_BPM = { min: 60, max: 200 };
const OUTLIER_BPM = 5;
const AGREEMENT_BPM = 0.5;

/** The middle of all stems without the outliers; stems on which both of the engine's methods agree go first. */
function medianTempo(results: readonly StemResult[]): TempoAggregate {
	const samples = results.flatMap((result) => {
		const bpm = snapBpmToHalfStep(result.tempoBpm);
		if (bpm === null || bpm < PLAUSIBLE_BPM.min || bpm > PLAUSIBLE_BPM.max) return [];
		return [
			{ bpm, confidence: numberOr(result.tempoConfidence, 0.5), sure: Boolean(result.tempoMethodsAgreed) },
		];
	});
	const middle = median(samples.map(({ bpm }) => bpm));
	const inliers = samples.filter(({ bpm }) => Math.abs(bpm - middle) <= OUTLIER_BPM);
	const plausible = inliers.length > 0 ? inliers : samples;
	const sure = plausible.filter((sample) => sample.sure);
	const trusted = sure.length > 0 ? sure : plausible;

	const bpm = snapBpmToHalfStep(median(trusted.map((sample) => sample.bpm)));
	if (bpm === null) return { bpm, confidence: 0, source: "none", agreementCount: 0, samples: [] };
	const agreementCount = trusted.filter((sample) => Math.abs(sample.bpm - bpm) <= AGREEMENT_BPM).length;
	return {
		bpm,
		confidence: confidenceOf(median(trusted.map(({ confidence }) => confidence)), {
			stemsAgree: agreementCount >= 2,
			methodsAgree: sure.length > 0,
		}),
		source: "audio_engine_aggregated",
		agreementCount,
		samples: trusted.map((sample) => sample.bpm),
	};
}

function confidenceOf(
	confidence: number,
	{ stemsAgree, methodsAgree }: { stemsAgree: boolean; methodsAgree: boolean },
): number {
	if (stemsAgree) return Math.max(methodsAgree ? 0.92 : 0.78, confidence);
	return methodsAgree ? Math.max(0.7, confidence) : Math.min(0.55, confidence);
}

/** A tempo in the octave in which musicians count, on the half beat where it is almost there. */
export function snapBpmToHalfStep(rawBpm: unknown): number | null {
	const raw = numberOr(rawBpm, 0);
	if (raw <= 0) return null;
	const bpm = inCountingOctave(raw);
	const halfStep = Math.round(bpm * 2) / 2;
	return Math.abs(halfStep - bpm) <= 0.06 ? halfStep : roundTo(2, bpm);
}

function inCountingOctave(bpm: number): number {
	if (bpm >= 40 && bpm < 70) return bpm * 2;
	return bpm > 180 && bpm <= 260 ? bpm / 2 : bpm;
}

export function pickSongDuration(results: readonly StemResult[]): number | null {
	return lengthOfSong(results.map((result) => ({ ...result, role: tempoRoleOf(result) }))) || null;
}

/** Bars are those of a tempo, so the stem that was heard nearest to the song's has its sections. */
export function pickSongSections(
	results: readonly StemResult[],
	songBpm: number | null = null,
): EngineSection[] {
	const distanceOf = ({ tempoBpm }: StemResult) =>
		songBpm && tempoBpm ? Math.abs(Math.log(tempoBpm / songBpm)) : Number.MAX_VALUE;
	const [best] = results
		.filter((result) => isAnalysed(result) && result.sections)
		.sort(
			(a, b) => distanceOf(a) - distanceOf(b) || countOf(b) - countOf(a) || durationOf(b) - durationOf(a),
		);
	return best?.sections ?? [];
}

function countOf({ sections }: StemResult): number {
	return sections?.length ?? 0;
}

function durationOf({ durationSeconds }: StemResult): number {
	return numberOr(durationSeconds, 0);
}

export interface LoudnessAggregate {
	integratedLufs: number | null;
	stemCount: number;
	source: "stems_together" | "power_sum_approximation" | "none";
}

/**
 * What the stems are together, as the engine measured it; of a full mix that sounds beside them, its own result
 * tells. The sum of what each is alone is too much where they take turns, so it only stands in.
 */
export function aggregateSongLoudness(stemResults: readonly StemResult[]): LoudnessAggregate {
	const results = stemResults.filter(isAnalysed);
	const levels = knownLevels(results.map(({ integratedLufs }) => integratedLufs));
	const together = knownLevels(results.map(({ songIntegratedLufs }) => songIntegratedLufs));
	const stemCount = levels.length;
	if (together.length > 0) {
		return { integratedLufs: roundTo(2, Math.max(...together)), stemCount, source: "stems_together" };
	}
	if (stemCount === 0) return { integratedLufs: null, stemCount, source: "none" };
	const power = levels.reduce((total, level) => total + 10 ** (level / 10), 0);
	return {
		integratedLufs: Number((10 * Math.log10(power)).toFixed(2)),
		stemCount,
		source: "power_sum_approximation",
	};
}

/** A silent stem has no loudness. */
function knownLevels(levels: readonly (number | null | undefined)[]): number[] {
	return levels.map((level) => level ?? Number.NaN).filter(Number.isFinite);
}
