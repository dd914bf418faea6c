/*
 * Describes what came of locators, time signature and tempo in one flat report, with a constant
 * for the case where nothing was done to them. The policy types are taken from the meter and tempo
 * plans, so a policy added there is accepted here without an edit. The constant fills the required
 * members and leaves the optional ones out.
 */
import type { MeterPlan, TempoPlan } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import type { GeneratedLocator } from "../arrangementLocators.ts";

/** What was done to locators, tempo and time signature. */
export interface LocatorReport {
	locatorWriteStatus: "planned_not_written" | "written_experimental";
	insertedLocatorCount: number;
	generatedLocators: GeneratedLocator[];
	songStartLocatorCount: number;
	stopLocatorCount: number;
	sectionLocatorCount: number;
	songsWithoutReliableSections: string[];
	transplantedLocatorCount: number;
	donorDerivedLocatorCount: number;
	usedSyntheticLocatorPath: boolean;
	timelineFallbackUsed: boolean;
	/**
	 * Null in the starting value, where timelineFallbackUsed is false.
	 */
	fallbackReason: "timeline_plan_has_fallback" | "timeline_fallback_low_confidence" | null;

	timeSignaturePolicy: MeterPlan["timeSignaturePolicy"];
	removedReferenceTimeSignatureCount: number;
	insertedProjectTimeSignatureCount: number;
	meterDefaultedToFourFour: boolean;
	/**
	 * The never type admits no entry, so this can hold nothing but an empty list.
	 */
	songMeters: never[];

	tempoPolicy: TempoPlan["tempoPolicy"];
	projectDefaultBpm: number;
	removedReferenceTempoAutomationEventCount: number;
	songBpms: TempoPlan["songBpms"];

	/** Members from here on are there only when a set was written. */
	removedReferenceLocatorCount?: number;
	locatorTemplateSource?: "reference";
	meterWriteStatus?: "not_attempted" | "written_experimental" | "skipped_low_confidence";
	skippedLowConfidenceMeterChanges?: { songId: string; meter: string; confidence: number }[];
	tempoWriteStatus?: "not_attempted" | "written_initial_tempo" | "deferred_per_song_tempo";
	tempoAutomationDeferred?: boolean;
}

/**
 * The defaults agree with each other: "default_4_4" goes with meterDefaultedToFourFour being true,
 * and "unknown_default_120" with a projectDefaultBpm of 120. Change them in pairs.
 */
export const noLocators: Readonly<LocatorReport> = {
	locatorWriteStatus: "planned_not_written",
	insertedLocatorCount: 0,
	generatedLocators: [],
	songStartLocatorCount: 0,
	stopLocatorCount: 0,
	sectionLocatorCount: 0,
	songsWithoutReliableSections: [],
	transplantedLocatorCount: 0,
	donorDerivedLocatorCount: 0,
	usedSyntheticLocatorPath: false,
	timelineFallbackUsed: false,
	fallbackReason: null,
	timeSignaturePolicy: "default_4_4",
	removedReferenceTimeSignatureCount: 0,
	insertedProjectTimeSignatureCount: 0,
	meterDefaultedToFourFour: true,
	songMeters: [],
	tempoPolicy: "unknown_default_120",
	projectDefaultBpm: 120,
	removedReferenceTempoAutomationEventCount: 0,
	songBpms: [],
};
