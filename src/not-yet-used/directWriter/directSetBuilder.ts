import { existsSync, rmSync } from "node:fs";
import { copyTemplateAlsIntoProject, putExportInPlace } from "../../build/project/abletonProjectWriter.ts";
import { filesOfAnalysis } from "../../build/records/analysisFiles.ts";
import { finishPlan } from "../../build/records/finishedPlan.ts";
import { writeBoth } from "../../build/records/projectRecords.ts";
import { describeMissingSet, type SetBuilder } from "../../build/set/projectSet.ts";
import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { type Message, tell } from "../../core/messages.ts";
import { GOLD_PLAYBACK_PROFILE_ID } from "../../live-set/goldPlaybackProfile.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { type DirectWriteReport, writeBuildPlanToAls } from "./alsProjectWriter.ts";
import { isWrittenOutcome } from "./setEdits.ts";

// Waits for a choice of how an export makes its set.

/** Makes an export's set with the direct writer. It has no more than tracks and clips, and the result says so. */
export const buildSetDirectly: SetBuilder = (request) => {
	const { projectPath, project, template, show } = request;
	const copy = copyTemplateAlsIntoProject(projectPath, project.name, template.path);
	const { workingAlsPath, targetAlsPath, warning } = copy;
	if (!workingAlsPath || !targetAlsPath) return describeMissingSet(warning ? [warning] : []);
	const records = Object.entries(filesOfAnalysis(show));
	for (const [name, record] of records) writeBoth(projectPath, name, record);
	const buildPlan = finishPlan(request);
	const { playbackProfileId, alsWriteStage, referenceAlsPath } = project.buildSettings;
	try {
		const alsWriteReport = writeBuildPlanToAls({
			alsPath: workingAlsPath,
			buildPlan,
			templateContract: buildPlan.templateContract ?? null,
			executionPlan: buildPlan.buildExecutionPlan ?? null,
			options: {
				experimentalAlsWriteEnabled: true,
				projectPath,
				playbackProfileId: playbackProfileId ?? GOLD_PLAYBACK_PROFILE_ID,
				alsWriteStage: alsWriteStage ?? null,
				referenceAlsPath: referenceAlsPath ?? null,
				clipFixtureAlsPath: null,
				defaultTemplatePath: getBundledDefaultTemplateAssetPath(),
				isFreshCopy: true,
			},
		});
		const { status } = alsWriteReport;
		const isMade = status === "written_structure_only" || status === "copy_only";
		const notes = isMade
			? putExportInPlace(projectPath, workingAlsPath, targetAlsPath, show.timelinePlan)
			: [];
		const hasAls = existsSync(targetAlsPath);
		return {
			alsWriteReport: { ...alsWriteReport, outputAlsPath: targetAlsPath },
			targetAlsPath: hasAls ? targetAlsPath : null,
			hasAls,
			buildMode: "experimental_als_write",
			buildStatus: isMade ? "assisted_only" : "failed",
			blockers: [isMade ? tell("set_without_automation") : tell("set_failed", { failure: status })],
			warnings: [...nameMissingStems(buildPlan, alsWriteReport), ...notes],
		};
	} finally {
		rmSync(workingAlsPath, { force: true });
	}
};

function nameMissingStems({ buildExecutionPlan, songs }: BuildPlan, report: DirectWriteReport): Message[] {
	const written = new Set(report.executionPlan?.commands.filter(isWrittenOutcome).map(({ id }) => id));
	const titles = new Map(songs.map(({ songId, songName }) => [songId, songName]));
	return (buildExecutionPlan?.commands ?? []).flatMap((command) => {
		if (command.type !== "place_audio_clip" || written.has(command.id)) return [];
		const { sourceFile, songId, trackName: track } = command;
		return tell("stem_to_place", { song: titles.get(songId ?? ""), file: sourceFile ?? "", track });
	});
}
