import { beforeEach, expect, test, vi } from "vitest";
import { type AppSettings, DEFAULT_SETTINGS } from "../../core/appSettings.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { state } from "../store.ts";
import { loadAppSettings, patchAppSetting, sendAppSettings } from "./appSettings.ts";

vi.mock("../notices.ts", () => ({ showNotice: vi.fn() }));

let file: AppSettings;
const requests: object[] = [];

beforeEach(async () => {
	file = { ...DEFAULT_SETTINGS };
	requests.length = 0;
	gigLoom.getSettings = async () => ({ ok: true, settings: file }) as never;
	gigLoom.setSettings = async (patch) => {
		requests.push({ ...patch });
		file = { ...file, ...patch };
		return { ok: true, settings: file, warnings: [] };
	};
	await loadAppSettings();
});

test("an answer never takes back a change that came after its question", async () => {
	patchAppSetting({ bitDepth: "16" });
	patchAppSetting({ deepSections: true });
	const first = sendAppSettings();
	patchAppSetting({ songGapBars: 8 });
	await first;
	expect(state).toMatchObject({ appSettings: { bitDepth: "16", songGapBars: 8 }, settingsStatus: "saving" });
	await sendAppSettings();
	expect(state).toMatchObject({ appSettings: file, settingsStatus: "saved" });
	expect(requests).toEqual([{ bitDepth: "16", deepSections: true }, { songGapBars: 8 }]);
});

test("what could not be stored goes back, and the reason is told", async () => {
	gigLoom.setSettings = async () => ({ ok: false, reason: "save_failed", error: "ENOSPC: no space left" });
	patchAppSetting({ ltcFps: 25 });
	expect(state.appSettings?.ltcFps).toBe(25);
	await sendAppSettings();
	expect(state).toMatchObject({ appSettings: file, settingsStatus: null });
	expect(showNotice).toHaveBeenCalledWith("error", expect.any(String), expect.stringContaining("ENOSPC"));
});
