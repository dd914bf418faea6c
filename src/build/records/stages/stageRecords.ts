/*
 * Translates the result of each stage into one common shape: files to write, checks to add and a
 * summary for the history. recordStage takes that shape, so nothing here touches the disk. Checks
 * come from two sources: checkMembers compares what a report says, while passed lists what holds
 * by the way the stage works. A null among the files is meaningful, as recordStage then files a
 * record that names the missing one.
 */
import { emptyAutomationPlan } from "../../../compiler/automation/automationPlan.ts";
import type { CompileReport } from "../../../compiler/compileReport.ts";
import { detectFakeTimeline } from "../../../compiler/fakeTimeline.ts";
import { nowIso } from "../../../core/ids.ts";
import type { PlannedShow } from "../../../planning/plannedShow.ts";
import type { LtcStageResult } from "../../../writers/timecode/ltcStage.ts";
import { filesOfAnalysis } from "../analysisFiles.ts";
import { check, checkMembers, passed, type StageCheck } from "./acceptanceMatrix.ts";

/** What a stage leaves for support. */
export interface StageRecords {
	/** Plans and reports by their file names; null for one that a failed stage could not make. */
	files: Record<string, object | null>;
	/**
	 * Left out by stages that have nothing to check; recordStage then takes an empty list.
	 */
	checks?: StageCheck[];
	/** For the stage history. */
	summary: { status?: string; [detail: string]: unknown };
}

export function describeAnalysis(show: PlannedShow): StageRecords {
	const { stemMixPlan, songDeepAnalysis, timelinePlan } = show;
	// A length of 0 fails, and so does NaN. A show without songs passes, since every holds for an
	// empty list.
	const hasLengths = songDeepAnalysis.songs.every(({ durationSeconds }) => durationSeconds > 0);
	// Without a mix plan its file name is left out altogether, so recordStage files nothing under
	// it. A null value would have made it file a record of something missing.
	return {
		files: {
			...(stemMixPlan && { "stem-auto-mix-plan.json": stemMixPlan }),
			...filesOfAnalysis(show),
		},
		checks: [
			check("everySongHasDurationSeconds", true, hasLengths, "failed_song_duration_missing"),
			...checkMembers(detectFakeTimeline(timelinePlan), false, {
				fake127TimelineDetected: "failed_fake_127_timeline_detected",
				fake128SpacingDetected: "failed_fake_128_spacing_detected",
			}),
		],
		summary: {},
	};
}

/**
 * Has no checks; the count goes into the stage's history entry.
 */
export function describeLocators(report: CompileReport): StageRecords {
	return {
		files: { "locator-write-report.json": report },
		summary: { insertedLocatorCount: report.insertedLocatorCount },
	};
}

export function describeAudioClips(report: CompileReport): StageRecords {
	// The members below must be exactly true. One that is undefined fails like a false one:
	// without noMissingSampleFiles in the report, the row fails with "failed_missing_sample_file".
	return {
		files: {
			"audio-clip-write-report.json": report,
			"audio-clip-target-validation.json": report.audioClipTargetValidation,
			"sample-ref-validation.json": report.sampleRefValidation,
		},
		checks: [
			...passed({
				noClipsOnGroupTracks: "failed_clip_target_grouptrack",
				noUnknownRoleToInst1: "failed_unknown_role_silent_inst1_write",
			}),
			...checkMembers(report, true, {
				noAsdFilesWritten: "failed_asd_reference_found",
				noStaleSampleRefs: "failed_stale_reference_sample_ref",
				noMissingSampleFiles: "failed_missing_sample_file",
				audioClipTargetsMatchLanePlan: "failed_clip_target_track_mismatch",
				audioClipTargetsAreGoldChildAudioTracks: "failed_clip_target_group_mismatch",
			}),
		],
		summary: { writtenAudioClipCount: report.writtenAudioClipCount },
	};
}

/** Null where the user has switched it off. */
export function describeTimecode(
	result: (LtcStageResult & { totalLengthBeats: number; bpm: number }) | null,
): StageRecords {
	const report = { stage: "ltc_timecode", completedAt: nowIso() };
	if (!result) {
		// A report is filed even for a stage that did not run, so the one from an earlier build
		// does not stay. The status "skipped" replaces "completed" in the history and keeps the
		// stage out of completedStages.
		return {
			files: { "ltc-stage-report.json": { ...report, requested: false, reason: "disabled_by_user_toggle" } },
			summary: { status: "skipped", reason: "ltc_disabled" },
		};
	}
	// A good result sets no status, so the one from recordStage stands. Otherwise
	// "skipped_or_failed" takes its place, and the stage does not count as completed.
	return {
		files: { "ltc-stage-report.json": { ...report, requested: true, ...result } },
		summary: result.ok ? { reason: null } : { status: "skipped_or_failed", reason: result.reason },
	};
}

export function describeMidiClips(report: CompileReport): StageRecords {
	// The write report is filed whole, and its plan and two validations again under names of their
	// own. Each of those three that is null gets a record such as
	// "midi_clip_schema_validation_missing".
	return {
		files: {
			"midi-clip-write-report.json": report,
			"midi-clip-plan.json": report.midiControlPlan,
			"midi-clip-target-validation.json": report.midiClipTargetValidation,
			"midi-clip-schema-validation.json": report.midiClipSchemaValidation,
		},
		checks: [
			...checkMembers(report, true, {
				noMidiClipsOnAudioTracks: "failed_midi_target_audiotrack",
				noMidiClipsOnGroupTracks: "failed_midi_target_grouptrack",
				noUnknownMidiTargets: "failed_unknown_midi_target",
				noStaleReferenceMidiClips: "failed_stale_reference_midi_clips",
				midiClipTargetsMatchPlan: "failed_midi_target_track_mismatch",
				midiClipTargetsAreGoldMidiTracks: "failed_midi_target_not_gold_midi_track",
				midiClipSchemaValid: "failed_midi_clip_schema_invalid",
			}),
			...passed({
				noDuplicateMidiClipIds: "failed_duplicate_midi_clip_ids",
				noDuplicateMidiEventIds: "failed_duplicate_midi_event_ids",
			}),
		],
		summary: { writtenMidiClipCount: report.writtenMidiClipCount },
	};
}

export function describeAutomation(report: CompileReport): StageRecords {
	// A report without a plan gets the empty one, so automation-plan.json is filed as a plan with
	// nothing in it, not as missing. The three validations have no such fallback: a null there
	// leads to a record with a blocker, such as "automation_schema_validation_missing". The checks
	// keep the order given here when they reach the matrix.
	return {
		files: {
			"automation-plan.json": report.automationPlan ?? emptyAutomationPlan,
			"automation-write-report.json": report,
			"automation-source-validation.json": report.automationSourceValidation,
			"automation-schema-validation.json": report.automationSchemaValidation,
			"tempo-meter-automation-validation.json": report.tempoMeterAutomationValidation,
		},
		checks: [
			...passed({
				noStaleReferenceAutomation: "failed_stale_reference_automation",
				noStaleTempoAutomation: "failed_stale_tempo_automation",
				noStaleTimeSignatureEvents: "failed_stale_time_signature_events",
				noUnplannedAutomation: "failed_unplanned_automation",
				deviceAutomationDisabledByDefault: "failed_device_automation_policy",
				noBlockedDeviceAutomationWritten: "failed_device_automation_written",
			}),
			...checkMembers(report, true, {
				tempoAutomationMatchesTempoPlan: "failed_tempo_automation_plan_mismatch",
				meterAutomationMatchesMeterPlan: "failed_meter_automation_plan_mismatch",
			}),
			...passed({
				automationSchemaValid: "failed_automation_schema_invalid",
				noDuplicateAutomationEventIds: "failed_duplicate_automation_event_ids",
			}),
		],
		summary: { automationWriteStatus: report.automationWriteStatus },
	};
}
