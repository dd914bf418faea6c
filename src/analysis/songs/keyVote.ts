import { clamp } from "../../core/clamp.ts";
import { numberOr } from "../../core/numbers.ts";
import type { StemResult } from "./tempoFusion.ts";

export interface KeyAggregate {
	keyEstimate: string | null;
	keyMode: string | null;
	confidence: number;
	votes: number;
	source: "audio_engine_aggregated" | "none";
}

/** The whole mix carries the harmony and a lead vocal the melody; drums and effects say nothing about the key. */
const KEY_VOTE_WEIGHT_BY_ROLE = new Map([
	["Master", 4],
	["Full Mix", 4],
	["Backing Track", 3.5],
	["MidHighs", 2.5],
	["Main Vocals", 2],
	["Backing Vocals", 1.2],
	["Keys", 2],
	["Guitars", 2],
	["Bass", 1],
	["Drums", 0],
	["Drums 2", 0],
	["Click", 0],
	["LTC", 0],
	["FX", 0.1],
	["Misc", 0.5],
]);

const LOWEST_VOTING_CONFIDENCE = 0.2;
const CLEAR_MARGIN = 1.5;

interface KeyCandidate {
	pitch: string;
	mode: string;
	votes: number;
	weight: number;
	confidence: number;
}

/** The stems vote on the song's key, each by how much harmony it carries and how sure the engine is of it. */
export function aggregateKey(results: readonly StemResult[]): KeyAggregate {
	const [winner, runnerUp] = countVotes(results).sort(
		(a, b) => b.weight - a.weight || b.votes - a.votes || b.confidence - a.confidence,
	);
	if (!winner) return { keyEstimate: null, keyMode: null, confidence: 0, votes: 0, source: "none" };
	const confidence = winner.confidence / winner.votes;
	const isClear = !runnerUp || winner.weight >= CLEAR_MARGIN * runnerUp.weight;
	// The engine gives stems that it heard together one answer: that they agree makes it no surer.
	const isOneAnswer = results.some(({ songIntegratedLufs }) => songIntegratedLufs);
	return {
		keyEstimate: winner.pitch,
		keyMode: winner.mode || null,
		confidence: isOneAnswer ? confidence : confidenceOf(confidence, winner.votes > 1, isClear),
		votes: winner.votes,
		source: "audio_engine_aggregated",
	};
}

function countVotes(results: readonly StemResult[]): KeyCandidate[] {
	const candidates: KeyCandidate[] = [];
	for (const { ok, assignedStemSlot, role, keyEstimate, keyMode, keyConfidence } of results) {
		const pitch = (keyEstimate ?? "").trim();
		const mode = (keyMode ?? "").trim().toLowerCase();
		const confidence = numberOr(keyConfidence, 0.5);
		const weight = KEY_VOTE_WEIGHT_BY_ROLE.get(assignedStemSlot ?? role ?? "Misc") ?? 1;
		if (ok === false || !pitch || confidence < LOWEST_VOTING_CONFIDENCE || weight === 0) continue;
		let candidate = candidates.find((other) => other.pitch === pitch && other.mode === mode);
		if (!candidate) {
			candidate = { pitch, mode, votes: 0, weight: 0, confidence: 0 };
			candidates.push(candidate);
		}
		candidate.votes += 1;
		candidate.weight += weight * confidence;
		candidate.confidence += confidence;
	}
	return candidates;
}

function confidenceOf(confidence: number, isConfirmed: boolean, isClear: boolean): number {
	if (isConfirmed && isClear) return clamp(confidence, 0.85, 0.95);
	if (isConfirmed) return Math.max(0.7, confidence);
	return isClear ? Math.max(0.6, confidence) : Math.min(0.5, confidence);
}
