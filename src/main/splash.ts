import type { Language } from "../core/language.ts";
import { getLanguage } from "../services/language.ts";
import { getLogFile } from "../services/log.ts";
import type { Desktop, DesktopWindow, Splash } from "./desktop/desktop.ts";

/** A fast start must not flash the splash. */
const MIN_VISIBLE_MS = 2000;
/** A page that never reports is shown all the same, as it then stands. */
const SAFETY_TIMEOUT_MS = 30_000;

export interface OpenSplash {
	/** Null on a desktop that shows the main window from the start. */
	splash: Splash | null;
	openedAtMs: number;
}

export function openSplash(desktop: Desktop): OpenSplash {
	return { splash: desktop.openSplash(), openedAtMs: Date.now() };
}

/** Shows the hidden main window once its page has been drawn, or says why that will not happen. */
export function closeSplashWhenReady(
	desktop: Desktop,
	{ splash, openedAtMs }: OpenSplash,
	window: DesktopWindow,
): void {
	let ready = false;
	const show = () => {
		window.show();
		splash?.close();
	};
	let timer = setTimeout(show, SAFETY_TIMEOUT_MS);
	window.onReady(() => {
		if (ready) return;
		ready = true;
		clearTimeout(timer);
		timer = setTimeout(show, splash ? remainingSplashWait(openedAtMs, Date.now()) : 0);
	});
	window.onPageDied(async (reason) => {
		if (ready) return;
		clearTimeout(timer);
		splash?.close();
		await desktop.showMessage({
			kind: "error",
			...buildSplashFailureText(getLanguage(), reason, getLogFile()),
			detail: "",
		});
		window.close();
	});
	window.onClosed(() => clearTimeout(timer));
}

function remainingSplashWait(openedAtMs: number, nowMs: number): number {
	return Math.max(0, MIN_VISIBLE_MS - Math.max(0, nowMs - openedAtMs));
}

function buildSplashFailureText(language: Language, reason: string, logPath: string) {
	return language === "de"
		? {
				title: "GIG LOOM konnte nicht starten",
				message: `Die Oberfläche konnte nicht geladen werden (${reason}).\n\nBitte die App neu starten. Falls das Problem bleibt, hilft die Log-Datei weiter:\n${logPath}`,
			}
		: {
				title: "GIG LOOM could not start",
				message: `The interface failed to load (${reason}).\n\nPlease restart the app. If the problem persists, the log file has details:\n${logPath}`,
			};
}
