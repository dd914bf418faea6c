import type { AppSettings } from "../../core/appSettings.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import type { SettingsResult } from "../../main/bridge.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { ask } from "../question.ts";
import { update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";

type Patch = Partial<AppSettings>;

/** From the last change on, so that a burst of changes is stored once. */
const SAVE_DELAY_MS = 250;

/** As the main process told last. */
let stored: AppSettings | null = null;
/** Changes that it has not answered yet, the oldest first. No older answer takes them back. */
let unanswered: Patch[] = [];
/** The last of them, until it is sent. */
let waiting: Patch | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
let answered: Promise<unknown> = Promise.resolve();

/** The page works without them. */
export async function loadAppSettings(): Promise<void> {
	const answer = await gigLoom.getSettings?.().catch((error) => console.warn("[GigLoom]", error));
	if (!answer?.ok) return;
	stored = answer.settings;
	showSettings(null);
}

/** For every control of an application's setting. It shows at once, and goes back when it cannot be stored. */
export function patchAppSetting(patch: Patch): void {
	if (!waiting) {
		waiting = {};
		unanswered.push(waiting);
	}
	Object.assign(waiting, patch);
	showSettings("saving");
	clearTimeout(timer);
	timer = setTimeout(sendAppSettings, SAVE_DELAY_MS);
}

/** Without waiting for further changes. Done once the main process has answered all of them. */
export function sendAppSettings(): Promise<unknown> {
	const patch = waiting;
	if (patch) {
		clearTimeout(timer);
		waiting = null;
		answered = Promise.all([answered, send(patch)]);
	}
	return answered;
}

async function send(patch: Patch): Promise<void> {
	const answer = await gigLoom.setSettings?.(patch).catch(describeThrown);
	unanswered = unanswered.filter((other) => other !== patch);
	takeOver(answer);
}

export async function resetAllSettings(): Promise<void> {
	const title = t("settings.diag.reset");
	if (!(await ask(title, t("settings.diag.resetConfirm"), title))) return;
	await sendAppSettings();
	takeOver(await gigLoom.resetSettings?.().catch(describeThrown));
}

function describeThrown(error: unknown) {
	return { ok: false, error: errorMessage(error) } as const;
}

function takeOver(answer: SettingsResult | ReturnType<typeof describeThrown> | undefined): void {
	if (answer?.ok) stored = answer.settings;
	else showNotice("error", t("settings.notSaved"), errorText(answer?.error));
	showSettings(unanswered.length > 0 ? "saving" : answer?.ok ? "saved" : null);
}

function showSettings(settingsStatus: "saving" | "saved" | null): void {
	const appSettings: AppSettings | null = stored && Object.assign({ ...stored }, ...unanswered);
	update({ appSettings, settingsStatus });
}
