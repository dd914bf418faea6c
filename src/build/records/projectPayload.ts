/*
 * Assembles the contents of the project file from a finished build: the project, references to the
 * plan and sync state beside it, and how the set was written.
 */
import type { FinishedBuild } from "./buildFiles.ts";

/** The project file as a build leaves it. */
export function createProjectPayload(build: FinishedBuild) {
	const { project, buildPlan, projectPath, targetAlsPath, buildMode, buildStatus, alsWriteReport } = build;
	// Mappings become one flat list in song order: two songs with 3 and 4 stem assignments give 7
	// entries.
	const { songs } = project.setlist;
	return {
		project,
		setlist: project.setlist,
		songs,
		mappings: songs.flatMap(({ stemAssignments }) => stemAssignments),
		buildPlanReference: { buildId: buildPlan.buildId, path: "GigLoom/build-plan.json" },
		syncStateReference: { path: "GigLoom/sync-state.json" },
		currentWorkflowState: "project_generated",
		generation: {
			buildMode,
			buildStatus,
			targetProjectFolder: projectPath,
			targetAlsPath,
			alsWriteStatus: alsWriteReport.status,
		},
	};
}
