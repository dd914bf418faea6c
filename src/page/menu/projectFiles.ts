import { errorMessage } from "../../core/errorMessage.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { flushSaveNow } from "../project/projectFile.ts";
import { showFile } from "../project/shownPlaces.ts";
import { state } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";

/** For developers and for support: the project's file, and its reports in one folder. */

const projectFile = () => resolveWritePath(state.project.path ?? "", "project.gigloom.json");

export async function devWriteManifest(): Promise<void> {
	if (await flushSaveNow()) showNotice("success", t("manifest.written"), projectFile());
	else showNotice("error", t("manifest.failed"));
}

export async function devReadManifest(): Promise<void> {
	const path = projectFile();
	try {
		const content = await gigLoom.readManifest?.({ path });
		showNotice("info", t("manifest.read"), path, { detail: JSON.stringify(content, null, 2) });
	} catch (error) {
		showNotice("error", t("manifest.failed"), errorText(errorMessage(error)));
	}
}

export async function devGenerateDiagnosticBundle(): Promise<void> {
	const { path: projectPath } = state.project;
	if (!projectPath) return showNotice("info", t("busy.title"), t("menu.needs.folder"));
	try {
		const answer = await gigLoom.generateDiagnosticBundle?.({ projectPath });
		if (answer) await showFile(answer.diagnosticsPath);
	} catch (error) {
		showNotice("error", t("diagnostics.failed"), errorText(errorMessage(error)));
	}
}
