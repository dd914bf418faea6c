import { isRecord } from "../../core/isRecord.ts";
import { recall, remember } from "../../page/helpers/storage.ts";

// Settings in this browser's own storage, one tree, for controls that name their setting: `data-setting`. Waits for a
// page that runs without the application, whose settings are `AppSettings` in core/appSettings.ts.

type Tree = Record<string, unknown>;
type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const KEY = "gigloom.settings.v1";

export const DEFAULT_SETTINGS = {
	analysis: {
		bpm: { enabled: true, mode: "balanced", halftimeCorrection: true },
		key: { enabled: true },
		sections: { enabled: true, count: "auto" },
	},
	mapping: {
		stripArtistMarker: true,
		artistMarkers: "tirmo, qx",
		multiLane: true,
		maxLanesPerRole: 5,
		stripVariants: true,
	},
	validation: {
		durationToleranceSeconds: 120,
		lengthMismatchBlocker: false,
		sampleRate: "44100",
		warnMp3: true,
		warnM4a: true,
		warnMonoMusic: true,
		peakWarningDb: -0.5,
		clippingBlocker: false,
	},
	build: {
		template: "bundled_default",
		customTemplatePath: "",
		writeMasterBpmAutomation: true,
		writeSectionLocators: true,
		clickMidiFallback: true,
		writeLaneVolumeAutomation: false,
		gapBars: 16,
		writeAbletonProjectInfo: true,
	},
	ableton: { bridgePort: 9000, ltcInput: "none", ltcOffsetMs: 0, autoOpenAfterBuild: true },
	appearance: { darkTheme: true, rowHeight: 36 },
};

export function loadSettings(): Tree {
	try {
		const stored: unknown = JSON.parse(recall(KEY) ?? "{}");
		return isRecord(stored) ? deepMerge(DEFAULT_SETTINGS, stored) : structuredClone(DEFAULT_SETTINGS);
	} catch {
		return structuredClone(DEFAULT_SETTINGS);
	}
}

/** A new tree; where both have a record, those are merged too. */
function deepMerge(target: Tree, source: Tree): Tree {
	const merged = Object.entries(source).map(([key, value]) => {
		const below = Object.hasOwn(target, key) ? target[key] : null;
		return [key, isRecord(value) ? deepMerge(isRecord(below) ? below : {}, value) : value];
	});
	return { ...structuredClone(target), ...Object.fromEntries(merged) };
}

export function saveSettings(settings: Tree = {}): void {
	remember(KEY, JSON.stringify(settings));
}

export function resetSettings(): Tree {
	try {
		localStorage.removeItem(KEY);
	} catch {
		// There is nothing to forget.
	}
	return structuredClone(DEFAULT_SETTINGS);
}

export function getSetting(settings: Tree, key: string): unknown {
	return key
		.split(".")
		.reduce<unknown>(
			(found, name) => (isRecord(found) && Object.hasOwn(found, name) ? found[name] : undefined),
			settings,
		);
}

/** Also stores the whole tree. */
export function setSetting(settings: Tree, key: string, value: unknown): Tree {
	const names = key.split(".");
	const last = names.pop() ?? "";
	let place = settings;
	for (const name of names) {
		const below = Object.hasOwn(place, name) ? place[name] : null;
		const next = isRecord(below) ? below : {};
		define(place, name, next);
		place = next;
	}
	define(place, last, value);
	saveSettings(settings);
	return settings;
}

/** A plain assignment to "__proto__" would change what all records have. */
function define(record: Tree, name: string, value: unknown): void {
	Object.defineProperty(record, name, { value, writable: true, enumerable: true, configurable: true });
}

/** A control's value in the type of its setting. */
export function coerceSettingValue(
	key: string,
	raw: unknown,
	fallback: unknown = getSetting(DEFAULT_SETTINGS, key),
): unknown {
	if (typeof fallback === "boolean") return Boolean(raw);
	if (typeof fallback === "number") {
		const number = Number(raw ?? Number.NaN);
		return Number.isFinite(number) ? number : fallback;
	}
	if (Array.isArray(fallback)) {
		if (typeof raw !== "string") return Array.isArray(raw) ? raw : fallback;
		const parts = raw.split(",").map((part) => part.trim());
		return parts.filter(Boolean);
	}
	return String(raw ?? "");
}

export function readControlValue(control: Control | null): unknown {
	if (!(control instanceof HTMLInputElement)) return control?.value ?? null;
	if (control.type === "checkbox") return control.checked;
	if (control.type !== "number") return control.value;
	return Number.isFinite(control.valueAsNumber) ? control.valueAsNumber : null;
}

export function applySettingsToDom(settings: Tree, root: ParentNode = document): void {
	for (const control of controlsIn(root)) {
		const value = getSetting(settings, control.dataset.setting ?? "");
		if (value == null) continue;
		if (control instanceof HTMLInputElement && control.type === "checkbox") control.checked = value === true;
		else control.value = Array.isArray(value) ? value.join(", ") : String(value);
	}
}

/** Gives the function that undoes it. */
export function bindSettingsControls(
	settings: Tree,
	{
		root = document,
		onChange,
	}: { root?: ParentNode; onChange?: (key: string, value: unknown, settings: Tree) => void } = {},
): () => void {
	const store = ({ currentTarget }: Event) => {
		const control = controlsIn(root).find((candidate) => candidate === currentTarget);
		const key = control?.dataset.setting;
		if (!control || !key) return;
		const value = coerceSettingValue(key, readControlValue(control));
		setSetting(settings, key, value);
		try {
			onChange?.(key, value, settings);
		} catch {
			// The setting is stored all the same.
		}
	};
	const controls = controlsIn(root);
	const isTyped = ({ type }: Control) => type === "number" || type === "text";
	for (const control of controls) {
		control.addEventListener("change", store);
		if (isTyped(control)) control.addEventListener("input", store);
	}
	return () => {
		for (const control of controls) {
			control.removeEventListener("change", store);
			control.removeEventListener("input", store);
		}
	};
}

function controlsIn(root: ParentNode): Control[] {
	return [...root.querySelectorAll<Control>("[data-setting]")];
}
