import type { ProjectSettings } from "../../core/project/projectModel.ts";
import { enteredWhole } from "../helpers/numbers.ts";
import { noteChange } from "../notices.ts";
import { state, update } from "../store.ts";

const LONGEST_GAP_BARS = 64;

export function setProjectSetting<Key extends keyof ProjectSettings>(key: Key, value: ProjectSettings[Key]) {
	noteChange();
	update({ project: { ...state.project, settings: { ...state.project.settings, [key]: value } } });
}

export function toggleProjectSetting(
	key: "warp" | "ableSet" | "deepSections" | "autoMixStems" | "midiEnabled",
): void {
	setProjectSetting(key, !state.project.settings[key]);
}

export function setSongGapBars(entry: string): void {
	const { songGapBars } = state.project.settings;
	setProjectSetting("songGapBars", enteredWhole(entry, 0, LONGEST_GAP_BARS) ?? songGapBars);
}
