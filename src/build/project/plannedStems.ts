import type { ProjectModel } from "../../core/project/projectModel.ts";
import type { BuildPlan } from "../../planning/buildPlan/buildPlan.ts";
import type { StemCopy } from "./stemAssetManager.ts";

/** Tells every stem of the project where the plan puts it. */
export function attachPlacementTargetsToSongs(
	project: ProjectModel,
	{ stemPlacements }: Pick<BuildPlan, "stemPlacements">,
): ProjectModel {
	const placements = new Map(stemPlacements.map((placement) => [placement.stemFileId, placement]));
	const songs = project.setlist.songs.map((song) => ({
		...song,
		stemAssignments: song.stemAssignments.map((stem) => {
			const {
				targetGroupName = null,
				targetTrackName = null,
				targetFilePath = null,
			} = placements.get(stem.id) ?? {};
			return { ...stem, targetGroupName, targetTrackName, targetFilePath };
		}),
	}));
	return { ...project, setlist: { ...project.setlist, songs } };
}

/** Names the copies in the plan: a stem whose planned name was taken has got another. */
export function nameCopiesInPlan(plan: BuildPlan, copies: ReadonlyMap<string, StemCopy>): BuildPlan {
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
