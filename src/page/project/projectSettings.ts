import type { ProjectSettings } from "../../core/project/projectModel.ts";
import { enteredWhole } from "../helpers/numbers.ts";
import { state, update } from "../store.ts";

const DEFAULT_GAP_BARS = 16;
const LONGEST_GAP_BARS = 64;

export function setProjectSetting<Key extends keyof ProjectSettings>(key: Key, value: ProjectSettings[Key]) {
	update({ project: { ...state.project, settings: { ...state.project.settings, [key]: value } } });
}

export function toggleProjectSetting(key: "warp" | "ableSet" | "deepSections" | "autoMixStems"): void {
	setProjectSetting(key, !state.project.settings[key]);
}

export function setSongGapBars(entry: string): void {
	setProjectSetting("songGapBars", enteredWhole(entry, 0, LONGEST_GAP_BARS) ?? DEFAULT_GAP_BARS);
}
