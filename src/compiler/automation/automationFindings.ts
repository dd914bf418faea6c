import type { TempoPlan } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import { tell } from "../../core/messages.ts";
import type { MessageCode } from "../../core/messageTexts.ts";
import type { AutomationReport } from "../report/automationReport.ts";
import type { MeterAutomation } from "./meterAutomation.ts";
import type { StemFaderMutePlan, TrackAutomation } from "./stemFaderMutePlan.ts";

/** Why all songs play at one tempo. Where they have tempos of their own, the set had no place for them. */
const REASONS_FOR_ONE_TEMPO = {
	single_bpm: "one_tempo_for_all",
	unknown_default_120: "one_tempo_unknown",
	per_song_bpm: "one_tempo_without_track",
} as const satisfies Record<TempoPlan["tempoPolicy"], MessageCode>;

export function describeTempo(
	{ tempoPolicy, songBpms }: TempoPlan,
	tempoAutomationWriteStatus: "initial_only" | "written" | "envelope_target_missing",
	songTempoCount: number,
) {
	const written = tempoAutomationWriteStatus === "written" ? songTempoCount : 0;
	const warning = tell(REASONS_FOR_ONE_TEMPO[tempoPolicy]);
	return {
		tempoAutomationWriteStatus,
		attemptedAutomationWriteCount: songTempoCount,
		writtenAutomationEventCount: written,
		insertedTempoAutomationEventCount: written,
		tempoAutomationFromPlanCount: written,
		tempoAutomationMatchesTempoPlan: tempoAutomationWriteStatus !== "envelope_target_missing",
		...(written === 0 && songBpms.length > 1 && { tempoCollapseWarning: warning }),
	} satisfies Partial<AutomationReport>;
}

export function describeMeter(
	{ insertedEventCount, perSongDecisions, skippedSongs }: MeterAutomation,
	isWritten: boolean,
) {
	const written = isWritten ? insertedEventCount : 0;
	const otherMeters = perSongDecisions.filter(({ effectiveMeter }) => effectiveMeter !== "4/4").length;
	const noChange =
		skippedSongs.length > 0
			? `skipped_low_confidence:${skippedSongs.length}`
			: "all_songs_4_4_no_automation_needed";
	const change = isWritten ? `written_${otherMeters}_non_default_songs` : "ts_block_not_found_on_master";
	return {
		meterAutomationWriteStatus: insertedEventCount > 0 ? change : noChange,
		insertedMeterAutomationEventCount: written,
		meterAutomationFromPlanCount: written,
		meterAutomationMatchesMeterPlan: isWritten,
		meterAutomationPerSongDecisions: perSongDecisions,
		meterAutomationSkippedSongs: skippedSongs,
	} satisfies Partial<AutomationReport>;
}

export function describeLanes(
	{ trackVolumeAutomation, trackMuteAutomation }: StemFaderMutePlan,
	missingLanes: ReadonlySet<string>,
) {
	const countWritten = (lanes: readonly TrackAutomation[]) =>
		lanes.filter(({ trackPath }) => !missingLanes.has(trackPath)).length;
	const faders = countWritten(trackVolumeAutomation);
	const switches = countWritten(trackMuteAutomation);
	return {
		insertedTrackVolumeAutomationEnvelopeCount: faders,
		insertedTrackMuteAutomationEnvelopeCount: switches,
		trackVolumeAutomationWriteStatus:
			trackVolumeAutomation.length === 0
				? "no_overrides"
				: faders > 0
					? `written:${faders}`
					: "envelope_target_missing",
		trackMuteAutomationWriteStatus:
			trackMuteAutomation.length === 0
				? "no_mutes"
				: switches > 0
					? `written:${switches}`
					: "speaker_target_missing",
	} satisfies Partial<AutomationReport>;
}

/** The records that a build files on their own. */
export function describeChecks(report: AutomationReport, requestedBuildMode: string | null) {
	const check = { requestedBuildMode, stage: "automation" as const, blockers: [], warnings: [] };
	const schema = {
		malformedAutomationEventCount: report.malformedAutomationEventCount,
		duplicateAutomationEventIdCount: report.duplicateAutomationEventIdCount,
	};
	const fakeTimeline = { fake127TimelineDetected: false, fake128SpacingDetected: false };
	return {
		automationSourceValidation: {
			...check,
			attemptedAutomationWriteCount: report.attemptedAutomationWriteCount,
			writtenAutomationEventCount: report.writtenAutomationEventCount,
			skippedLowConfidenceAutomationCount: report.skippedLowConfidenceAutomationCount,
			blockedAutomationEventCount: report.blockedAutomationEventCount,
			staleReferenceAutomationCount: report.staleReferenceAutomationCount,
			staleTempoAutomationCount: report.staleTempoAutomationCount,
			staleTimeSignatureEventCount: report.staleTimeSignatureEventCount,
			unplannedAutomationEnvelopeCount: report.unplannedAutomationEnvelopeCount,
			deviceAutomationEnvelopeCount: report.deviceAutomationEnvelopeCount,
			blockedDeviceAutomationCount: report.blockedDeviceAutomationCount,
			tempoAutomationFromPlanCount: report.tempoAutomationFromPlanCount,
			meterAutomationFromPlanCount: report.meterAutomationFromPlanCount,
			...schema,
			...fakeTimeline,
		},
		automationSchemaValidation: {
			...check,
			automationSchemaValid: report.automationSchemaValid,
			...schema,
		},
		tempoMeterAutomationValidation: {
			...check,
			tempoAutomationWriteStatus: report.tempoAutomationWriteStatus,
			meterAutomationWriteStatus: report.meterAutomationWriteStatus,
			tempoAutomationMatchesTempoPlan: report.tempoAutomationMatchesTempoPlan,
			meterAutomationMatchesMeterPlan: report.meterAutomationMatchesMeterPlan,
			...fakeTimeline,
		},
	} satisfies Partial<AutomationReport>;
}
