import { tellOfQuietSongs } from "../../../compiler/automation/songGains.ts";
import type { CompileReport } from "../../../compiler/compileReport.ts";
import { type Message, tell } from "../../../core/messages.ts";
import { describeAutomation } from "../../records/stages/stageRecords.ts";
import { compileStage, type StagedBuild, type StageOutcome } from "../buildStage.ts";

/** Moves tempo, time signature, faders and mutes from song to song. */
export function buildAutomation(build: StagedBuild): StageOutcome {
	const { report } = compileStage("automation", build);
	return {
		records: describeAutomation(report),
		warnings: [...warnOfTempo(report), ...warnOfFaders(report), ...warnOfLoudness(report, build)],
		failureCode: report.failureCode,
	};
}

/** One tempo for all songs can be what the user wants: the report says so, and nobody else. */
function warnOfTempo({ tempoCollapseWarning }: CompileReport): Message[] {
	return tempoCollapseWarning && tempoCollapseWarning.code !== "one_tempo_for_all"
		? [tempoCollapseWarning]
		: [];
}

function warnOfFaders({ automationPlan, warnings = [] }: CompileReport): Message[] {
	if (!automationPlan) return [];
	const { trackVolumeAutomation, trackMuteAutomation } = automationPlan;
	const moved = new Set([...trackVolumeAutomation, ...trackMuteAutomation].map(({ trackPath }) => trackPath));
	return Array.from(moved)
		.filter((lane) => warnings.includes(`lane_track_missing:${lane}`))
		.map((lane) => tell("faders_missing", { lane }));
}

function warnOfLoudness({ automationPlan }: CompileReport, { show }: StagedBuild): Message[] {
	return automationPlan ? tellOfQuietSongs(automationPlan.quietSongs, show.timelinePlan.songs) : [];
}
