import { beforeEach, expect, test, vi } from "vitest";
import { coerceSettingValue, loadSettings, resetSettings, setSetting } from "./gigLoomSettings.ts";
import {
	clearAllSnapshots,
	deleteProjectSnapshot,
	loadMostRecentSnapshot,
	loadProjectLocal,
	loadProjectSnapshot,
	readProjectIndex,
	saveProjectLocal,
	saveProjectSnapshot,
} from "./projectSnapshots.ts";

const entries = new Map<string, string>();
let room = Number.POSITIVE_INFINITY;

beforeEach(() => {
	entries.clear();
	room = Number.POSITIVE_INFINITY;
	vi.stubGlobal("localStorage", {
		getItem: (key: string) => entries.get(key) ?? null,
		setItem(key: string, value: string) {
			if (value.length > room) throw Object.assign(new Error("full"), { name: "QuotaExceededError" });
			entries.set(key, value);
		},
		removeItem: (key: string) => entries.delete(key),
		key: (index: number) => [...entries.keys()][index] ?? null,
		get length() {
			return entries.size;
		},
	});
});

test("projects are found again, the last one first", () => {
	for (let number = 1; number <= 26; number += 1) {
		expect(saveProjectSnapshot({ project: { id: `p${number}` }, view: number }).ok).toBe(true);
	}
	saveProjectSnapshot({ project: { id: "p5", name: "Tour" }, view: "new" });
	expect(readProjectIndex().slice(0, 2)).toMatchObject([{ id: "p5", name: "Tour" }, { id: "p26" }]);
	expect(readProjectIndex()).toHaveLength(25);
	expect(loadProjectSnapshot("p1")).toEqual({ project: { id: "p1" }, view: 1 });
	expect(loadMostRecentSnapshot()).toMatchObject({ view: "new" });

	expect(deleteProjectSnapshot("p5")).toBe(true);
	expect(loadProjectSnapshot("p5")).toEqual({ project: { id: "p5", name: "Tour" } });
	expect(loadProjectSnapshot("unknown")).toBeNull();
	clearAllSnapshots();
	expect(clearAllSnapshots()).toBe(2);
	expect(loadProjectLocal()).toBeNull();
	expect(saveProjectLocal({ id: "alone" })).toBe(true);
	expect(loadProjectLocal()).toEqual({ id: "alone" });
});

test("a snapshot that cannot be stored says why", () => {
	const project: Record<string, unknown> = { id: "p" };
	expect(saveProjectSnapshot({ project: {} }).reason).toBe("no-project-id");
	room = 10;
	expect(saveProjectSnapshot({ project })).toMatchObject({ reason: "quota", key: "gigloom.project.v2.p" });
	project.self = project;
	expect(saveProjectSnapshot({ project }).reason).toBe("serialize");
	vi.stubGlobal("localStorage", undefined);
	expect(saveProjectSnapshot({ project }).reason).toBe("no-storage");
});

test("settings keep their defaults where nothing else is stored", () => {
	entries.set("gigloom.settings.v1", '{"build":{"gapBars":8},"analysis":1,"__proto__":{"evil":true}}');
	const settings = loadSettings();
	expect(settings).toMatchObject({ build: { gapBars: 8, template: "bundled_default" }, analysis: 1 });
	expect(setSetting(settings, "analysis.bpm.mode", "fast")).toMatchObject({
		analysis: { bpm: { mode: "fast" } },
	});
	expect(loadSettings()).toMatchObject({ analysis: { bpm: { mode: "fast" } } });
	setSetting(settings, "__proto__.evil", true);
	expect({}).not.toHaveProperty("evil");
	expect(resetSettings()).toMatchObject({ build: { gapBars: 16 } });
	expect(entries.size).toBe(0);
});

test.each([
	["build.gapBars", "12", undefined, 12],
	["build.gapBars", "many", undefined, 16],
	["appearance.darkTheme", "", undefined, false],
	["mapping.artistMarkers", null, undefined, ""],
	["any", "a, b,, c", [], ["a", "b", "c"]],
])("%s takes %j", (key, raw, fallback, value) => {
	expect(coerceSettingValue(key, raw, fallback)).toEqual(value);
});
