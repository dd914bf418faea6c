import { safePathSegment } from "../../core/pathSegment.ts";
import { type PresetFileResult, type PresetImportResult, requests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { createPresetManager } from "../presets/presetStore.ts";
import { chooseFile } from "./choosePath.ts";

const canceled = (message: string) => ({ ok: false, canceled: true, message }) as const;

export function registerPresetRequests(desktop: Pick<Desktop, "answer" | "folders">): void {
	const presets = createPresetManager({ userDataPath: desktop.folders.userData });
	desktop.answer(requests.listPresets, presets.listPresets);
	desktop.answer(requests.savePreset, (given) =>
		presets.savePreset("preset" in given ? given.preset : given),
	);
	desktop.answer(requests.loadPreset, presets.loadPreset);
	desktop.answer(requests.deletePreset, presets.deletePreset);
	desktop.answer(requests.duplicatePreset, presets.duplicatePreset);
	desktop.answer(requests.exportPreset, async ({ presetId, targetPath }, page): Promise<PresetFileResult> => {
		if (!presetId) return { ok: false, canceled: false, message: "presetId fehlt." };
		const name = `${safePathSegment(presets.loadPreset(presetId)?.name ?? presetId)}.json`;
		const path = targetPath ?? (await page.chooseTarget(name));
		return path ? presets.exportPreset(presetId, path) : canceled("Preset-Export abgebrochen.");
	});
	desktop.answer(requests.importPreset, async ({ filePath }, page): Promise<PresetImportResult> => {
		const path = filePath ?? (await chooseFile(page, "projects", "Preset", "json"));
		return path ? { ok: true, preset: presets.importPreset(path) } : canceled("Preset-Import abgebrochen.");
	});
}
