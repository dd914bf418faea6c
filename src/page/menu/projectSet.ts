import { wordNotes } from "../../core/messages.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import type { EmbeddedCues } from "../../main/bridge.ts";
import { buildProjectModel } from "../../planning/setlist/exportModel.ts";
import { tellOfEmptyTracks } from "../../writers/clips/emptyTracks.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { savedProject } from "../project/projectFile.ts";
import { openSet, showFile } from "../project/shownPlaces.ts";
import { state } from "../store.ts";
import { errorText, getLang, t } from "../texts/texts.ts";

/** What the menu does with the set that the last export left in the project's folder. */

async function withLatestSet(use: (alsPath: string, projectPath: string) => unknown): Promise<void> {
	const projectPath = state.project.path ?? "";
	const alsPath = await gigLoom.findProjectSet?.({ projectPath });
	if (alsPath) await use(alsPath, projectPath);
	else showNotice("info", t("busy.title"), t("menu.needs.set"));
}

export const openExistingAlsInAbleton = () => withLatestSet(openSet);

export const showLatestSet = () => withLatestSet(showFile);

export function showTimecodeMap(): Promise<void> {
	return showFile(resolveWritePath(state.project.path ?? "", "ltc-song-map.csv"), t("menu.needs.map"));
}

/** Writes click and cues into the set anew, whatever the user has done to them in Live. */
export const rerunCueClickOnCurrentAls = () =>
	withLatestSet(async (alsPath, projectPath) => {
		const project = buildProjectModel(savedProject());
		const answer = await gigLoom.rerunCueClick?.({ projectPath, alsPath, project });
		if (!answer?.ok) showNotice("error", t("cues.notEmbedded"), errorText(answer?.error ?? answer?.reason));
		else if (answer.reason === "cueclick_off") showNotice("info", t("cues.notEmbedded"), t("cues.off"));
		else tellOfCues(answer, alsPath);
	});

function tellOfCues({ clipsWritten = {} }: EmbeddedCues, alsPath: string): void {
	const missing = wordNotes(tellOfEmptyTracks(clipsWritten), getLang()).join(" ");
	if (missing) showNotice("error", t("cues.incomplete"), missing);
	else showNotice("success", t("cues.embedded"), alsPath);
}
