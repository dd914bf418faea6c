import { errorMessage } from "../../core/errorMessage.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { flushSaveNow } from "./projectFile.ts";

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

/** The project goes on in its new folder; the old one keeps what was saved before. */
export async function saveProjectAs(): Promise<void> {
	hideNotice();
	try {
		if (await makeProjectFolder()) await flushSaveNow();
	} catch (error) {
		showNotice("error", t("export.error.createFailed"), errorText(errorMessage(error)));
	}
}
