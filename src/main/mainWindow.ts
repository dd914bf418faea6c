import { type ExternalProject, type PushChannel, pushes } from "./bridge.ts";
import type { Desktop, DesktopWindow, WindowLook } from "./desktop/desktop.ts";

/** The background is the page's own, so that nothing flashes before the page is there. */
const LOOK: WindowLook = {
	width: 1440,
	height: 920,
	minWidth: 1100,
	minHeight: 700,
	background: "#18181B",
};

let mainWindow: DesktopWindow | null = null;
let pageLoaded = false;
const waitingProjects: ExternalProject[] = [];

export function createMainWindow(desktop: Desktop): DesktopWindow {
	const window = desktop.openWindow(LOOK);
	mainWindow = window;
	pageLoaded = false;
	window.onLoaded(() => {
		if (window !== mainWindow) return;
		pageLoaded = true;
		flushPendingExternalOpens();
	});
	window.onClosed(() => {
		if (window === mainWindow) mainWindow = null;
	});
	return window;
}

/** Whether there is one. */
export function focusMainWindow(): boolean {
	mainWindow?.focus();
	return mainWindow !== null;
}

/** False when there is no window. */
export function pushToMainWindow<Payload>(push: PushChannel<Payload>, payload: Payload): boolean {
	return mainWindow?.push(push, payload) ?? false;
}

function flushPendingExternalOpens(): void {
	for (const project of waitingProjects.splice(0)) pushToMainWindow(pushes.onOpenExternalPath, project);
}

/** Opens a project in the page, as soon as there is a page that can take it. */
export function deliverExternalOpen(project: ExternalProject): void {
	const delivered = pageLoaded && pushToMainWindow(pushes.onOpenExternalPath, project);
	if (!delivered) waitingProjects.push(project);
}
