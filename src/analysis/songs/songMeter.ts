import type { SongModel } from "../../core/project/songModel.ts";
import { parseTimeSignature } from "../../live-set/timeSignature.ts";
import type { AudioEngineFileResult } from "../engine/engineRecords.ts";
import { STEM_ROLES, type StemRole } from "../stems/stemRoles.ts";
import { sameLevel } from "./tempoFusion.ts";

export interface MeterDecision {
	/** "6/8" */
	meter: string;
	meterConfidence: number;
	meterSource: string;
	meterWarnings: string[];
}

/** What a stem can tell about the meter of its song. */
export interface MeterWitness {
	role: StemRole;
	fileName: string;
	durationSeconds: number | null;
	audioAnalysis?: Pick<
		AudioEngineFileResult,
		| "durationSeconds"
		| "tempoBpm"
		| "timeSignatureNumerator"
		| "timeSignatureDenominator"
		| "timeSignatureConfidence"
		| "jointWarning"
	>;
}

interface MeterVote {
	meter: string;
	confidence: number;
	weight: number;
	isMaster: boolean;
}

/** Sources of a meter that somebody chose: it holds whatever it is. */
export const CHOSEN_METER_SOURCES: readonly string[] = ["user", "metadata"];

/** Meters that the analysis is trusted with; any other one it finds is more likely a mistake. */
export const DETECTABLE_METERS: readonly string[] = ["2/4", "3/4", "4/4", "6/8", "12/8"];

/** In the order in which they are tried. A date like "2024-3-4" names none. */
const METERS_IN_NAMES: readonly (readonly [meter: string, pattern: RegExp])[] = [
	...["3/4", "6/8", "12/8", "2/4", "5/4", "7/8"].map(
		(meter) =>
			[meter, new RegExp(`(?<!\\d[_-])\\b${meter.replace("/", "\\s*[/_-]\\s*")}\\b(?![_-]\\d)`)] as const,
	),
	["3/4", /\b(?:waltz|walzer)\b/i],
];

export function getMeter(
	song: Pick<SongModel, "name" | "timeSignature" | "timeSignatureSource" | "analysisSource">,
	rows: readonly MeterWitness[],
	bpm: number,
): MeterDecision {
	const chosen = chosenMeter(song);
	if (chosen) return chosen;
	const votes = rows.filter((row) => countsBeatsOf(bpm, row)).flatMap(voteOf);
	const decision = votes.length > 0 ? countVotes(votes) : meterFromNames(song, rows);
	const notes = rows.flatMap(({ role, audioAnalysis }) =>
		role === "master" && audioAnalysis?.jointWarning ? [`${role}:${audioAnalysis.jointWarning}`] : [],
	);
	if (notes.length > 0) decision.meterWarnings.push(`joint_estimator:${notes.join("|")}`);
	return decision;
}

function chosenMeter({
	timeSignature,
	timeSignatureSource,
	analysisSource,
}: Pick<SongModel, "timeSignature" | "timeSignatureSource" | "analysisSource">): MeterDecision | null {
	const signature = parseTimeSignature(timeSignature);
	if (!signature) return null;
	const meter = `${signature.numerator}/${signature.denominator}`;
	if (timeSignatureSource === "user") return decide(meter, 1, "user");
	if (timeSignatureSource === "audio" || analysisSource === "audio") {
		return decide(meter, 0.8, "earlier_analysis");
	}
	// 4/4 is also what a song has that nobody looked at, so alone it says nothing.
	return meter === "4/4" ? null : decide(meter, 0.8, "metadata");
}

/** A stem that was heard at another tempo counts other beats: three of them may be the song's four. */
function countsBeatsOf(bpm: number, { audioAnalysis }: MeterWitness): boolean {
	const { tempoBpm } = audioAnalysis ?? {};
	return !tempoBpm || sameLevel(tempoBpm, bpm);
}

function voteOf({ role, durationSeconds, audioAnalysis }: MeterWitness): MeterVote[] {
	const { timeSignatureNumerator, timeSignatureDenominator, timeSignatureConfidence } = audioAnalysis ?? {};
	const confidence = timeSignatureConfidence ?? 0;
	const trust = STEM_ROLES[role].meterTrust;
	if (!timeSignatureNumerator || !timeSignatureDenominator || confidence <= 0.4 || trust === 0) return [];
	const seconds = audioAnalysis?.durationSeconds ?? durationSeconds ?? 0;
	return [
		{
			meter: `${timeSignatureNumerator}/${timeSignatureDenominator}`,
			confidence,
			weight: confidence * trust * Math.max(1, seconds),
			isMaster: role === "master",
		},
	];
}

/** A full mix decides alone when it is sure enough. */
function countVotes(votes: readonly MeterVote[]): MeterDecision {
	const weights = new Map<string, number>();
	for (const { meter, weight } of votes) weights.set(meter, (weights.get(meter) ?? 0) + weight);
	const ranked = [...weights].sort(([, a], [, b]) => b - a);
	const list = ranked.map(([meter, weight]) => `${meter}=${weight.toFixed(1)}`).join(",");

	const master = votes.find(({ isMaster, confidence }) => isMaster && confidence >= 0.5);
	if (master) {
		const note = `meter_from_master_dominance:${master.meter}@conf${master.confidence.toFixed(2)}|votes:${list}`;
		const confidence = Math.min(0.95, 0.6 + 0.3 * master.confidence);
		return decide(master.meter, confidence, "audio_engine_master_dominant", note);
	}
	const [meter = "4/4", weight = 0] = ranked[0] ?? [];
	const total = votes.reduce((sum, vote) => sum + vote.weight, 0);
	return decide(meter, Math.min(0.95, weight / total), "audio_engine", `meter_from_audio_votes:${list}`);
}

function meterFromNames({ name }: Pick<SongModel, "name">, rows: readonly MeterWitness[]): MeterDecision {
	const fileNames = rows.map(({ fileName }) => fileName);
	const meter = meterInNames(name, fileNames);
	return meter
		? decide(meter, 0.85, "filename_pattern", `meter_detected_from_filename:${meter}`)
		: decide("4/4", 0.2, "default_4_4", "meter_defaulted_to_4_4");
}

/** The title's, or that of all files: "Bass 3-4" alone was recorded on the channels 3 and 4. */
export function meterInNames(title: string, fileNames: readonly string[]): string | undefined {
	const isIn = (names: readonly string[]) =>
		METERS_IN_NAMES.find(([, pattern]) => names.length > 0 && names.every((name) => pattern.test(name)))?.[0];
	return isIn([title]) ?? isIn(fileNames);
}

function decide(meter: string, meterConfidence: number, meterSource: string, ...meterWarnings: string[]) {
	return { meter, meterConfidence, meterSource, meterWarnings };
}
