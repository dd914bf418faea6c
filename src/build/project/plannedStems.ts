import type { BuildPlan } from "../../build-plan/buildPlan.ts";
import type { ProjectModel } from "../../core/project/projectModel.ts";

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
