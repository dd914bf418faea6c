/*
 * Declares what is reported about automation: tempo, meter, track volume and devices each have a
 * status and counts, followed by the results of the checks on the set. The three validation types
 * pick their members from the report, so names and types cannot drift apart. There is no logic
 * besides a constant that gives each required member its value for when nothing was attempted.
 */
import type { Message } from "../../core/messages.ts";
import type { AutomationPlan } from "../automation/automationPlan.ts";
import type { PerSongDecision, SkippedMeter } from "../automation/meterAutomation.ts";

/** What the automation stage says of its work. */
export interface AutomationReport {
	/**
	 * "skipped_no_source_data" stands apart from "not_attempted", so that a run without anything
	 * to write can be told from no run at all.
	 */
	automationWriteStatus: "not_attempted" | "written_experimental" | "skipped_no_source_data";
	automationPlan: AutomationPlan | null;

	attemptedAutomationWriteCount: number;
	writtenAutomationEventCount: number;
	skippedLowConfidenceAutomationCount: number;
	blockedAutomationEventCount: number;
	/**
	 * The first two count what was taken out of the reference set, envelopes and events
	 * separately, and the third what is left of its events.
	 */
	removedReferenceAutomationEnvelopeCount: number;
	removedReferenceAutomationEventCount: number;
	remainingReferenceAutomationEventCount: number;

	tempoAutomationWriteStatus: "not_attempted" | "initial_only" | "written" | "envelope_target_missing";
	insertedTempoAutomationEventCount: number;
	tempoAutomationFromPlanCount: number;
	/**
	 * Keeps position, tempo and confidence of each event that was left out, so the choice can be
	 * followed from the report alone.
	 */
	skippedTempoAutomationEvents: { beat: number; bpm: number; confidence: number }[];
	tempoAutomationMatchesTempoPlan: boolean;

	/** Holds counts too: "written_2_non_default_songs". */
	meterAutomationWriteStatus: string;
	insertedMeterAutomationEventCount: number;
	meterAutomationFromPlanCount: number;
	/**
	 * The type `never[]` allows only an empty list, so a reader need not handle entries.
	 * `plannedDeviceAutomation` below is the same.
	 */
	skippedMeterEvents: never[];
	meterAutomationMatchesMeterPlan: boolean;

	/** Holds a count too: "written:12". */
	trackVolumeAutomationWriteStatus: string;
	insertedTrackVolumeAutomationEventCount: number;

	/**
	 * Neither value stands for written device automation.
	 */
	deviceAutomationWriteStatus: "disabled" | "planned_not_written";
	plannedDeviceAutomation: never[];
	/**
	 * Entries are `unknown`, so they have to be narrowed before a member can be read.
	 */
	skippedDeviceAutomation: unknown[];
	deviceAutomationEnvelopeCount: number;
	blockedDeviceAutomationCount: number;
	deviceAutomationDisabledByDefault: boolean;
	noBlockedDeviceAutomationWritten: boolean;

	/**
	 * From here on most counts come with a flag that states the same as a yes or no: 0 goes with
	 * true. The types do not enforce this, so set both at once.
	 */
	staleReferenceAutomationCount: number;
	noStaleReferenceAutomation: boolean;
	staleTempoAutomationCount: number;
	noStaleTempoAutomation: boolean;
	staleTimeSignatureEventCount: number;
	noStaleTimeSignatureEvents: boolean;
	unplannedAutomationEnvelopeCount: number;
	noUnplannedAutomation: boolean;
	malformedAutomationEventCount: number;
	automationSchemaValid: boolean;
	duplicateAutomationEventIdCount: number;
	noDuplicateAutomationEventIds: boolean;

	/**
	 * These three stay null until the checks were made. Null is not the same as a validation
	 * without blockers.
	 */
	automationSourceValidation: AutomationSourceValidation | null;
	automationSchemaValidation: AutomationSchemaValidation | null;
	tempoMeterAutomationValidation: TempoMeterAutomationValidation | null;

	/** Members from here on are there only when the stage wrote automation. */
	tempoCollapseWarning?: Message;
	meterAutomationPerSongDecisions?: PerSongDecision[];
	meterAutomationSkippedSongs?: SkippedMeter[];
	/**
	 * Counts envelopes, unlike `insertedTrackVolumeAutomationEventCount`, which counts the events.
	 * One envelope can hold many events.
	 */
	insertedTrackVolumeAutomationEnvelopeCount?: number;
	insertedTrackMuteAutomationEnvelopeCount?: number;
	trackMuteAutomationWriteStatus?: string;
}

/**
 * The common part of the three validations below. The literal `stage` keeps them apart from those
 * of the audio clips stage.
 */
interface AutomationValidation {
	requestedBuildMode: string | null;
	stage: "automation";
	blockers: string[];
	warnings: string[];
}

/**
 * `Pick` ties each member to the report: renaming one there makes this list fail to compile until
 * it is changed too. The two flags about the timeline are added by hand, because the report has no
 * such members.
 */
export type AutomationSourceValidation = AutomationValidation &
	Pick<
		AutomationReport,
		| "attemptedAutomationWriteCount"
		| "writtenAutomationEventCount"
		| "skippedLowConfidenceAutomationCount"
		| "blockedAutomationEventCount"
		| "staleReferenceAutomationCount"
		| "staleTempoAutomationCount"
		| "staleTimeSignatureEventCount"
		| "unplannedAutomationEnvelopeCount"
		| "deviceAutomationEnvelopeCount"
		| "blockedDeviceAutomationCount"
		| "tempoAutomationFromPlanCount"
		| "meterAutomationFromPlanCount"
		| "malformedAutomationEventCount"
		| "duplicateAutomationEventIdCount"
	> & { fake127TimelineDetected: boolean; fake128SpacingDetected: boolean };

export type AutomationSchemaValidation = AutomationValidation &
	Pick<
		AutomationReport,
		"automationSchemaValid" | "malformedAutomationEventCount" | "duplicateAutomationEventIdCount"
	>;

/**
 * Holds statuses and not counts. The meter status is free text that may contain a number, so
 * comparing it with one fixed word is not enough to tell whether meters were written.
 */
export type TempoMeterAutomationValidation = AutomationValidation &
	Pick<
		AutomationReport,
		| "tempoAutomationWriteStatus"
		| "meterAutomationWriteStatus"
		| "tempoAutomationMatchesTempoPlan"
		| "meterAutomationMatchesMeterPlan"
	> & { fake127TimelineDetected: boolean; fake128SpacingDetected: boolean };

/**
 * The flags are true because nothing was written that could break a rule. Track volume and devices
 * start as "disabled", whereas tempo and meter start as "not_attempted". `Readonly` does not reach
 * into the lists, so a spread copy shares them with this constant: replace a list, do not push to
 * it. The optional members are absent, which is how a reader can tell that no automation was
 * written.
 */
export const noAutomation: Readonly<AutomationReport> = {
	automationWriteStatus: "not_attempted",
	automationPlan: null,
	attemptedAutomationWriteCount: 0,
	writtenAutomationEventCount: 0,
	skippedLowConfidenceAutomationCount: 0,
	blockedAutomationEventCount: 0,
	removedReferenceAutomationEnvelopeCount: 0,
	removedReferenceAutomationEventCount: 0,
	remainingReferenceAutomationEventCount: 0,
	tempoAutomationWriteStatus: "not_attempted",
	insertedTempoAutomationEventCount: 0,
	tempoAutomationFromPlanCount: 0,
	skippedTempoAutomationEvents: [],
	tempoAutomationMatchesTempoPlan: true,
	meterAutomationWriteStatus: "not_attempted",
	insertedMeterAutomationEventCount: 0,
	meterAutomationFromPlanCount: 0,
	skippedMeterEvents: [],
	meterAutomationMatchesMeterPlan: true,
	trackVolumeAutomationWriteStatus: "disabled",
	insertedTrackVolumeAutomationEventCount: 0,
	deviceAutomationWriteStatus: "disabled",
	plannedDeviceAutomation: [],
	skippedDeviceAutomation: [],
	deviceAutomationEnvelopeCount: 0,
	blockedDeviceAutomationCount: 0,
	deviceAutomationDisabledByDefault: true,
	noBlockedDeviceAutomationWritten: true,
	staleReferenceAutomationCount: 0,
	noStaleReferenceAutomation: true,
	staleTempoAutomationCount: 0,
	noStaleTempoAutomation: true,
	staleTimeSignatureEventCount: 0,
	noStaleTimeSignatureEvents: true,
	unplannedAutomationEnvelopeCount: 0,
	noUnplannedAutomation: true,
	malformedAutomationEventCount: 0,
	automationSchemaValid: true,
	duplicateAutomationEventIdCount: 0,
	noDuplicateAutomationEventIds: true,
	automationSourceValidation: null,
	automationSchemaValidation: null,
	tempoMeterAutomationValidation: null,
};
