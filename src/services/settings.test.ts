import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { DEFAULT_SETTINGS } from "../core/appSettings.ts";
import { loadSettings, resetSettings, saveSettings, setUserDataDir, validate } from "./settings.ts";

let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	setUserDataDir(folder);
});

const file = () => join(folder, "settings.json");

test("settings survive a restart, and a reset stores the defaults", () => {
	expect(loadSettings()).toEqual(DEFAULT_SETTINGS);
	expect(readdirSync(folder)).toEqual([]);
	saveSettings({ theme: "light", selectedGenreId: "edm", unknown: 1 });
	setUserDataDir(folder);
	expect(loadSettings()).toEqual({ ...DEFAULT_SETTINGS, theme: "light", selectedGenreId: "edm" });
	expect(resetSettings()).toEqual({ settings: DEFAULT_SETTINGS, warnings: [] });
	expect(readFileSync(file(), "utf8")).toBe(JSON.stringify(DEFAULT_SETTINGS, null, 2));
});

test.each([
	['{"schemaVersion":"1","theme":"light"}', /^settings\.json\.bak\.\d+$/],
	['{"schemaVersion":1,"theme":"li', /^settings\.json\.corrupt\.\d+$/],
])("a file that cannot serve is set aside: %s", (text, name) => {
	writeFileSync(file(), text);
	expect(loadSettings()).toEqual(DEFAULT_SETTINGS);
	expect(readdirSync(folder)).toEqual([expect.stringMatching(name)]);
});

test("a save that fails keeps the settings that apply", () => {
	saveSettings({ theme: "light" });
	setUserDataDir(file());
	expect(() => saveSettings({ songGapBars: 8 })).toThrow();
	expect(loadSettings().songGapBars).toBe(16);
	setUserDataDir("");
	expect(loadSettings).toThrow("Benutzerdaten");
});

test.each([
	[{ songGapBars: 12.5 }, { songGapBars: 13 }, []],
	[{ songGapBars: 129 }, { songGapBars: 16 }, ["songGapBars_invalid"]],
	[{ songGapBars: "" }, { songGapBars: 16 }, ["songGapBars_invalid"]],
	[{ loudnessTargetLufs: -18.25 }, { loudnessTargetLufs: -18.2 }, []],
	[{ loudnessTargetLufs: -24.04 }, { loudnessTargetLufs: -18 }, ["loudnessTargetLufs_invalid"]],
	[{ sampleRate: 44100, ltcFps: "24" }, { sampleRate: "44100", ltcFps: 24 }, []],
	[{ ltcFps: 29.97, theme: "pink" }, { ltcFps: 30, theme: "dark" }, ["theme_invalid", "ltcFps_invalid"]],
	[{ abletonVersion: "Live 12 Suite" }, { abletonVersion: "Live 12" }, []],
	[{ autoCheckUpdates: null, deepSections: "yes" }, { autoCheckUpdates: true, deepSections: false }, []],
	[{ selectedGenreId: "polka" }, { selectedGenreId: null }, ["selectedGenreId_invalid"]],
	[[], {}, ["input_not_object"]],
])("%j is read as %j", (input, expected, warnings) => {
	expect(validate(input)).toEqual({ settings: { ...DEFAULT_SETTINGS, ...expected }, warnings });
});
