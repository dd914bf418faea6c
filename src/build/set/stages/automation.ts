import { emptyAutomationPlan } from "../../../compiler/automation/automationPlan.ts";
import type { CompileReport } from "../../../compiler/compileReport.ts";
import { checkMembers } from "../../records/stages/acceptanceMatrix.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Moves tempo, time signature, faders and mutes from song to song. */
export function buildAutomation(build: StagedBuild): StageOutcome {
	const { report } = compileStage("automation", build);
	return {
		files: {
			"automation-plan.json": report.automationPlan ?? emptyAutomationPlan,
			"automation-write-report.json": report,
			"automation-source-validation.json": report.automationSourceValidation,
			"automation-schema-validation.json": report.automationSchemaValidation,
			"tempo-meter-automation-validation.json": report.tempoMeterAutomationValidation,
		},
		checks: checkMembers(report, true, {
			noStaleReferenceAutomation: "failed_stale_reference_automation",
			noStaleTempoAutomation: "failed_stale_tempo_automation",
			noStaleTimeSignatureEvents: "failed_stale_time_signature_events",
			noUnplannedAutomation: "failed_unplanned_automation",
			deviceAutomationDisabledByDefault: "failed_device_automation_policy",
			noBlockedDeviceAutomationWritten: "failed_device_automation_written",
			tempoAutomationMatchesTempoPlan: "failed_tempo_automation_plan_mismatch",
			meterAutomationMatchesMeterPlan: "failed_meter_automation_plan_mismatch",
			automationSchemaValid: "failed_automation_schema_invalid",
			noDuplicateAutomationEventIds: "failed_duplicate_automation_event_ids",
		}),
		summary: { automationWriteStatus: report.automationWriteStatus },
		warnings: [...warnOfTempo(report), ...warnOfFaders(report)],
		failureCode: report.failureCode,
	};
}

function warnOfTempo({ tempoCollapseWarning }: CompileReport): string[] {
	return tempoCollapseWarning ? [tempoCollapseWarning] : [];
}

function warnOfFaders({ automationPlan, warnings = [] }: CompileReport): string[] {
	if (!automationPlan) return [];
	const { trackVolumeAutomation, trackMuteAutomation } = automationPlan;
	const moved = new Set([...trackVolumeAutomation, ...trackMuteAutomation].map(({ trackPath }) => trackPath));
	return Array.from(moved)
		.filter((lane) => warnings.includes(`lane_track_missing:${lane}`))
		.map(
			(lane) =>
				`Lautstärken und Stummschaltungen von "${lane}" fehlen im Set, weil das Template dafür keinen Regler hat. In Live von Hand einstellen.`,
		);
}
