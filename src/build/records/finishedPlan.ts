import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import { placePlanOnTimeline } from "../../build-plan/planOnTimeline.ts";
import type { StemCopy } from "../project/stemAssetManager.ts";
import type { FinishedBuild } from "./buildFiles.ts";

/** The plan as its build took it: on the timeline of the set, with the copies that the set plays. */
export function finishPlan({
	buildPlan,
	project,
	show,
	placement,
}: Pick<FinishedBuild, "buildPlan" | "project" | "show" | "placement">): BuildPlan {
	return nameCopiesInPlan(placePlanOnTimeline(buildPlan, project, show), placement.copies);
}

/** Names the copies in the plan: a stem whose planned name was taken has got another. */
function nameCopiesInPlan(plan: BuildPlan, copies: ReadonlyMap<string, StemCopy>): BuildPlan {
	const { buildExecutionPlan, stemPlacements } = plan;
	return {
		...plan,
		stemPlacements: stemPlacements.map((placement) => {
			const { relativePath = placement.targetFilePath } = copies.get(placement.stemFileId) ?? {};
			return { ...placement, targetFilePath: relativePath };
		}),
		buildExecutionPlan: buildExecutionPlan && {
			...buildExecutionPlan,
			commands: buildExecutionPlan.commands.map((command) => {
				if (command.type !== "place_audio_clip") return command;
				const { path: filePath = null, relativePath = null } = copies.get(command.stemFileId) ?? {};
				return { ...command, filePath, relativePath };
			}),
		},
	};
}
