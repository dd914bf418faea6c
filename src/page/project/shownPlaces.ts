import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { t } from "../texts/texts.ts";

/** Files and folders that the system shows to the user, outside of this window. */

export async function showProjectFolder(projectPath: string): Promise<void> {
	const answer = await gigLoom.revealProjectFolder?.({ projectPath });
	if (!answer?.ok) tellPlace(projectPath);
}

/** Where no program opens the set, the main process shows its folder. */
export async function openSet(alsPath: string, projectPath: string): Promise<void> {
	const answer = await gigLoom.openAbletonSet?.({ projectAlsPath: alsPath, projectPath });
	if (!answer?.ok && !answer?.folderOpened) tellPlace(alsPath);
}

export async function showFile(path: string, whenMissing = path): Promise<void> {
	const answer = await gigLoom.revealFileInFinder?.({ path });
	if (answer?.ok) return;
	if (answer?.reason === "no_file") showNotice("info", t("busy.title"), whenMissing);
	else tellPlace(path);
}

/** For the user to go there. */
function tellPlace(path: string): void {
	const { status } = state.export;
	showNotice("info", t("reveal.failed"), path, { holds: () => state.export.status === status });
}
