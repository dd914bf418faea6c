import { gigLoom } from "../bridge.ts";
import { state, update } from "../store.ts";
import { t } from "../texts/texts.ts";

/** A folder of its own for the project as the page has it. Null when the user chose no place for it. */
export async function makeProjectFolder(): Promise<string | null> {
	const { name: projectName, path: oldPath } = state.project;
	const location = await gigLoom.selectProjectLocation?.();
	if (!location?.ok) return null;
	const answer = await gigLoom.createNewProject?.({ projectName, parentFolder: location.path });
	if (!answer?.ok) {
		if (answer?.existingProjectPath) throw new Error(t("export.folderTaken", { name: projectName }));
		throw new Error(t("export.error.createFailed"));
	}
	// Another project was opened meanwhile, and the folder is not for that one.
	if (state.project.path !== oldPath) return null;
	update({ project: { ...state.project, id: answer.project.id, path: answer.projectPath } });
	return answer.projectPath;
}
