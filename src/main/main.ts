/*
 * Brings the program up on the shell it is given, in two stages. Before the shell is ready, it
 * claims the single instance and hooks up opened paths, uncaught errors and quitting. Once it is
 * ready, `run` sets up permissions, the menu and the request handlers, then opens the window. When
 * no window is left, a second start or an activation opens one through `showMainWindow`.
 */
import { resolve } from "node:path";
import { setApplicationFolders } from "../services/applicationPaths.ts";
import { writeMainLog } from "../services/log.ts";
import { setUserDataDir } from "../services/settings.ts";
import { configurePackagedAudioEngine } from "./audioEngineEnvironment.ts";
import { pushes } from "./bridge.ts";
import { registerConsentIpc } from "./consent/consentRequests.ts";
import type { Desktop } from "./desktop/desktop.ts";
import { installGlobalErrorBoundary } from "./errorBoundary.ts";
import { createMainWindow, focusMainWindow } from "./mainWindow.ts";
import { buildAppMenu } from "./menu/applicationMenu.ts";
import { extractPathsFromArgv, routeExternalOpenPath } from "./openedPaths.ts";
import { ABOUT } from "./provider.ts";
import { registerCuePointsIpc, registerLightshowIpc } from "./requests/deskExports.ts";
import { registerDeviceLink } from "./requests/deviceLink.ts";
import { registerIpcHandlers } from "./requests/requests.ts";
import { registerMediaProtocol } from "./requests/stemMedia.ts";
import { closeSplashWhenReady, openSplash } from "./splash.ts";
import { unfinishedWork } from "./unfinishedWork.ts";
import { registerUpdaterIpc } from "./updates/updateManager.ts";

/** Everything up to `whenReady` has to be in place before the shell is, or a handed-over path is lost. */
export async function startApplication(desktop: Desktop): Promise<void> {
	setApplicationFolders(desktop.folders);
	const isFirst = await desktop.takeSingleInstance(async (commandLine, workingFolder) => {
		// The second start may come while this one is still starting, when no window can be opened
		// yet.
		await desktop.whenReady();
		if (!focusMainWindow()) showMainWindow(desktop);
		for (const path of extractPathsFromArgv(commandLine)) {
			// The path counts from the other start's folder, not this one's: "a.wav" from /shows
			// becomes /shows/a.wav, and an absolute path stays as it is.
			routeExternalOpenPath(desktop, resolve(workingFolder, path));
		}
	});
	// Nothing below is registered in a second instance, so it ends without a window.
	if (!isFirst) return desktop.quit();

	desktop.onOpenPath((path) => routeExternalOpenPath(desktop, path));
	installGlobalErrorBoundary(
		({ kind, message, stack }) => writeMainLog("error", `[uncaught:${kind}] ${message}`, { stack }),
		(summary) => desktop.pushToAll(pushes.onMainProcessError, summary),
	);
	desktop.onActivatedWithoutWindow(() => showMainWindow(desktop));
	desktop.onLastWindowClosed(() => {
		if (!desktop.staysWithoutWindows) desktop.quit();
	});
	desktop.onBeforeQuit(unfinishedWork);
	// Not awaited, so `startApplication` can resolve before there is a window.
	desktop.whenReady().then(() => run(desktop));
}

function run(desktop: Desktop): void {
	const splash = openSplash(desktop);
	// For the list of the system's MIDI outputs, which Chromium gives only to pages that may do both.
	desktop.allowPermission("midi");
	desktop.allowPermission("midiSysex");
	configurePackagedAudioEngine(desktop);
	setUserDataDir(desktop.folders.userData);
	desktop.setAbout({ ...ABOUT, version: desktop.version });
	buildAppMenu(desktop);
	registerIpcHandlers(desktop);
	registerMediaProtocol(desktop);
	registerConsentIpc(desktop);
	registerUpdaterIpc(desktop);
	registerLightshowIpc(desktop);
	registerCuePointsIpc(desktop);
	registerDeviceLink(desktop);
	// Comes after the handlers, so that the page's first requests find them registered; passing
	// the splash keeps the default from opening a second one.
	showMainWindow(desktop, splash);
	writeMainLog("info", "GIG LOOM started");
}

function showMainWindow(desktop: Desktop, splash = openSplash(desktop)): void {
	closeSplashWhenReady(desktop, splash, createMainWindow(desktop));
}
