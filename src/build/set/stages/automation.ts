import type { CompileReport } from "../../../compiler/compileReport.ts";
import { describeAutomation } from "../../records/stages/stageRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Moves tempo, time signature, faders and mutes from song to song. */
export function buildAutomation(build: StagedBuild): StageOutcome {
	const { report } = compileStage("automation", build);
	return {
		records: describeAutomation(report),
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
