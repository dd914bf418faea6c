import { groupBy } from "../../core/groupBy.ts";
import type { ValidationSettings } from "../../core/project/validationSettings.ts";
import { type ArrangementType, classifyArrangementType } from "../../import/songs/songArrangement.ts";
import type { StemFacts } from "./stemFileChecks.ts";
import {
	addIssue,
	type Findings,
	findingsAbout,
	note,
	report,
	type StemStatus,
	type StemValidationIssue,
	severityFromFindings,
} from "./stemFindings.ts";

export interface StemSongResult {
	songId: string | null;
	songName: string;
	status: StemStatus;
	stemCount: number;
	durationRange: { minSeconds: number | null; maxSeconds: number | null; deltaMs: number };
	sampleRates: number[];
	/** The channel counts that occur. */
	channelSummary: number[];
	songArrangementType: ArrangementType;
	missingRequiredStems: string[];
	missingRecommendedStems: string[];
	duplicateStemSlots: string[];
	lengthMismatches: { deltaMs: number; severity: "blocker" | "warning" }[];
	warnings: string[];
	blockers: string[];
}

/** Whether the stems of one song fit together. */
export function checkSongStems(
	stems: readonly StemFacts[],
	settings: ValidationSettings,
	issues: StemValidationIssue[],
): StemSongResult {
	const songName = stems[0]?.songName ?? "";
	const findings = findingsAbout("song", songName, issues);
	const songArrangementType = inferArrangementTypeForSong(stems);
	const durations = distinct(stems.map(({ durationSeconds }) => durationSeconds));
	const minSeconds = durations.length > 0 ? Math.min(...durations) : null;
	const maxSeconds = durations.length > 0 ? Math.max(...durations) : null;
	const deltaMs = Math.round(((maxSeconds ?? 0) - (minSeconds ?? 0)) * 1000);
	const lengthSeverity = checkLengths(stems, deltaMs, songArrangementType, settings, findings);

	const sampleRates = distinct(stems.map(({ sampleRate }) => sampleRate));
	if (sampleRates.length > 1 && !settings.allowMixedSampleRates) {
		note(findings, "warning", `Mehrere Sample Rates in Song ${songName}: ${sampleRates.join(", ")}`);
	}
	const channelCounts = distinct(stems.map(({ channels }) => channels));
	const oddCounts = channelCounts.filter((count) => count > 2);
	if (oddCounts.length > 0) {
		note(findings, "warning", `Ungewöhnliche Kanalanzahl in Song ${songName}: ${oddCounts.join(", ")}`);
	}
	const slots = checkSlots(stems, songArrangementType, settings, findings);
	return {
		songId: stems[0]?.stem.songId ?? null,
		songName,
		status: severityFromFindings(findings),
		stemCount: stems.length,
		durationRange: { minSeconds, maxSeconds, deltaMs },
		sampleRates: sampleRates.toSorted((a, b) => a - b),
		channelSummary: channelCounts.toSorted((a, b) => a - b),
		songArrangementType,
		...slots,
		lengthMismatches: lengthSeverity ? [{ deltaMs, severity: lengthSeverity }] : [],
		warnings: findings.warnings,
		blockers: findings.blockers,
	};
}

/** Here only its review status takes a stem out of a song; its slot does not. */
function inferArrangementTypeForSong(stems: readonly StemFacts[]): ArrangementType {
	return classifyArrangementType(
		stems.map(({ stem, slot, isTechnical }) => ({
			stemCategory: isTechnical ? "technical" : "song",
			assignedStemSlot: slot === "Ignore" ? "Misc" : slot,
			reviewStatus: stem.reviewStatus ?? "",
		})),
	);
}

/** Only the stems of a stemmed song must be equally long. Gives the mismatch's severity. */
function checkLengths(
	stems: readonly StemFacts[],
	deltaMs: number,
	arrangement: ArrangementType,
	settings: ValidationSettings,
	findings: Findings,
): "blocker" | "warning" | null {
	if (deltaMs <= settings.durationToleranceMs) return null;
	const synced = stems.filter(
		({ stem, slot, isTechnical }) => !isTechnical && stem.reviewStatus !== "ignored" && slot !== "Misc",
	);
	const mustMatch = arrangement === "stemmed" && synced.length >= 2;
	const isHard = mustMatch && deltaMs > settings.hardDurationMismatchMs;
	if (isHard && settings.treatLengthMismatchAsBlocker) {
		const text = `Starke Längenabweichung (${deltaMs}ms) in Song ${findings.entityName}.`;
		const suggestedAction = "Stems neu ausrichten oder korrekt exportieren.";
		report(findings, "stem_hard_duration_mismatch", "blocker", text, { suggestedAction });
		return "blocker";
	}
	if (isHard) {
		const seconds = (deltaMs / 1000).toFixed(1);
		const text = `Längenabweichung von ${seconds}s in Song ${findings.entityName} (längster vs. kürzester Stem).`;
		report(findings, "stem_hard_duration_mismatch", "warning", `${text} Normal bei Stem-Exporten.`);
	} else {
		const remark = mustMatch ? "" : `; für Arrangement ${arrangement} nicht blockierend`;
		const text = `Längenabweichung (${deltaMs}ms) in Song ${findings.entityName}${remark}.`;
		report(findings, "stem_duration_mismatch", "warning", text);
	}
	return "warning";
}

function checkSlots(
	stems: readonly StemFacts[],
	arrangement: ArrangementType,
	{ requiredStemSlots, recommendedStemSlots }: ValidationSettings,
	findings: Findings,
) {
	const slots = stems.map(({ slot }) => slot);
	const duplicateStemSlots = repeated(slots);
	if (duplicateStemSlots.length > 0) {
		const text = `Doppelte StemSlots in Song ${findings.entityName}: ${duplicateStemSlots.join(", ")}`;
		note(findings, "warning", text);
		addIssue(findings, "stem_duplicate_slot", "review_required", text);
	}
	if (repeated(stems.map(({ stem }) => stem.fileHash).filter(Boolean)).length > 0) {
		note(findings, "warning", `Mögliche Duplikate per Hash in Song ${findings.entityName}.`);
	}
	const missingRequiredStems = requiredStemSlots.filter((slot) => !slots.includes(slot));
	if (missingRequiredStems.length > 0) {
		const text = `Pflicht-StemSlots fehlen in Song ${findings.entityName}: ${missingRequiredStems.join(", ")}`;
		report(findings, "stem_missing_required_slot", "blocker", text);
	}
	const recommended = arrangement === "stemmed" ? recommendedStemSlots : [];
	const missingRecommendedStems = recommended.filter((slot) => !slots.includes(slot));
	if (missingRecommendedStems.length > 0) {
		const text = `Empfohlene StemSlots fehlen in Song ${findings.entityName}: ${missingRecommendedStems.join(", ")}`;
		report(findings, "stem_missing_recommended_slot", "warning", text);
	}
	return { missingRequiredStems, missingRecommendedStems, duplicateStemSlots };
}

/** Every known value once. */
function distinct(values: readonly number[]): number[] {
	return [...new Set(values.filter((value) => value > 0))];
}

function repeated<Value>(values: readonly Value[]): Value[] {
	const groups = groupBy(values, (value) => value);
	return [...groups].filter(([, group]) => group.length > 1).map(([value]) => value);
}
