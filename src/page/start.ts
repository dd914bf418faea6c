import "@fontsource-variable/inter/wght.css";
import { gigLoom } from "./bridge.ts";
import { followLanguage, initConsentOverlay } from "./consent/consent.ts";
import { applyStoredTheme, initLanguage } from "./helpers/preferences.ts";
import { handleMenuAction } from "./menu/menuActions.ts";
import { hideOutdatedNotice, showUncaughtErrors } from "./notices.ts";
import { bindPage, renderAll } from "./page.ts";
import { autoSaveTrigger, openProjectFromExternalPath, saveBeforeUnload } from "./project/projectFile.ts";
import { rememberOpenProject, reopenProject } from "./project/reopenedProject.ts";
import { noticeNewBounces } from "./setlist/newBounces.ts";
import { loadAppSettings, sendAppSettings } from "./settings/appSettings.ts";
import { followChangedFiles } from "./song/sections/openEditor.ts";
import { state, subscribe, update } from "./store.ts";
import { shouldStartTutorial, startTutorial } from "./tutorial/tutorial.ts";
import { initUpdateBanner } from "./updates/updates.ts";

/** So that the page is seen before something lies over it. */
const TUTORIAL_DELAY_MS = 400;

const accepted = initConsentOverlay();
showUncaughtErrors();
applyStoredTheme();
bindPage();
gigLoom.onMenuAction?.(handleMenuAction);
gigLoom.onOpenExternalPath?.((project) => accepted.then(() => openProjectFromExternalPath(project)));
subscribe(renderAll);
subscribe(hideOutdatedNotice);
subscribe(autoSaveTrigger);
subscribe(rememberOpenProject);
accepted.then(reopenProject);
subscribe(followLanguage);
addEventListener("focus", lookAtFiles);
addEventListener("beforeunload", saveBeforeUnload);
addEventListener("beforeunload", sendAppSettings);
renderAll();
initLanguage();
const settingsLoaded = loadAppSettings();
loadVersion();
initUpdateBanner();
welcome();

/** Somebody new reads and accepts the legal texts first, and then gets to know the program. */
async function welcome(): Promise<void> {
	await Promise.all([accepted, settingsLoaded]);
	if (shouldStartTutorial(state)) setTimeout(() => startTutorial("short"), TUTORIAL_DELAY_MS);
}

let isLooking = false;
let mayHaveChanged = false;

/**
 * Stems are bounced in other windows. What the analysis hears meanwhile is looked at later. On a slow drive a look takes
 * its time, and whoever goes to and fro between windows needs one after the other.
 */
async function lookAtFiles(): Promise<void> {
	followChangedFiles();
	mayHaveChanged = true;
	if (isLooking) return;
	isLooking = true;
	try {
		while (mayHaveChanged && state.phase !== "analyzing") {
			mayHaveChanged = false;
			await noticeNewBounces();
		}
	} finally {
		isLooking = false;
	}
}

async function loadVersion(): Promise<void> {
	const appVersion = await gigLoom.getAppVersion?.().catch(() => null);
	if (appVersion) update({ appVersion });
}
