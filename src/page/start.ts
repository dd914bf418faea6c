import "@fontsource-variable/inter/wght.css";
import { gigLoom } from "./bridge.ts";
import { followLanguage, initConsentOverlay } from "./consent/consent.ts";
import { applyStoredTheme, initLanguage } from "./helpers/preferences.ts";
import { handleMenuAction } from "./menu/menuActions.ts";
import { hideOutdatedNotice, showUncaughtErrors } from "./notices.ts";
import { bindPage, renderAll } from "./page.ts";
import { autoSaveTrigger, openProjectFromExternalPath, saveBeforeUnload } from "./project/projectFile.ts";
import { loadAppSettings, sendAppSettings } from "./settings/appSettings.ts";
import { subscribe, update } from "./store.ts";
import { followUpdates } from "./updates/updates.ts";

const accepted = initConsentOverlay();
showUncaughtErrors();
applyStoredTheme();
bindPage();
gigLoom.onMenuAction?.(handleMenuAction);
gigLoom.onOpenExternalPath?.((project) => accepted.then(() => openProjectFromExternalPath(project)));
subscribe(renderAll);
subscribe(hideOutdatedNotice);
subscribe(autoSaveTrigger);
subscribe(followLanguage);
addEventListener("beforeunload", saveBeforeUnload);
addEventListener("beforeunload", sendAppSettings);
renderAll();
initLanguage();
loadAppSettings();
loadVersion();
followUpdates();

async function loadVersion(): Promise<void> {
	const appVersion = await gigLoom.getAppVersion?.().catch(() => null);
	if (appVersion) update({ appVersion });
}
