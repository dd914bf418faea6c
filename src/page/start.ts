import "@fontsource-variable/inter/wght.css";
import { gigLoom } from "./bridge.ts";
import { applyStoredTheme, initLanguage } from "./helpers/preferences.ts";
import { hideOutdatedNotice, showUncaughtErrors } from "./notices.ts";
import { bindPage, renderAll } from "./page.ts";
import { autoSaveTrigger, openProjectFromExternalPath, saveBeforeUnload } from "./project/projectFile.ts";
import { subscribe, update } from "./store.ts";

showUncaughtErrors();
applyStoredTheme();
bindPage();
gigLoom.onOpenExternalPath?.(openProjectFromExternalPath);
subscribe(renderAll);
subscribe(hideOutdatedNotice);
subscribe(autoSaveTrigger);
addEventListener("beforeunload", saveBeforeUnload);
renderAll();
initLanguage();
loadSettings();
loadVersion();

/** The page works without them. */
async function loadSettings(): Promise<void> {
	const answer = await gigLoom.getSettings?.().catch((error) => console.warn("[GigLoom]", error));
	if (answer?.ok) update({ appSettings: answer.settings });
}

async function loadVersion(): Promise<void> {
	const appVersion = await gigLoom.getAppVersion?.().catch(() => null);
	if (appVersion) update({ appVersion });
}
