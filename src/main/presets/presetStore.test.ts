import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { createPresetManager, type PresetManager } from "./presetStore.ts";

const SMALL = "preset_small_playback_setup";

let folder: string;
let presets: PresetManager;
beforeEach(() => {
	const userDataPath = temporaryFolder(onTestFinished);
	folder = join(userDataPath, "gig-loom", "presets");
	presets = createPresetManager({ userDataPath });
});

const names = () => presets.listPresets().map(({ name }) => name);

test("a new folder has four presets, and later only what the user keeps", () => {
	const small = presets.loadPreset(SMALL);
	expect(names()).toHaveLength(4);
	expect(small).toMatchObject({
		type: "template_routing",
		validationSettings: null,
		templateRoutingConfig: {
			stemGroups: [{ laneNames: ["Drums 1", "Drums 2"] }, { laneCount: 3 }, {}, {}, {}, {}],
		},
	});
	expect(presets.duplicatePreset(SMALL)?.id).toMatch(/^preset_small-playback-setup-copy_\d+$/);
	presets.savePreset({ ...small, name: "Mein Set" });
	presets.deletePreset("preset_tv_broadcast_playback");
	const kept = [
		"GIG LOOM Touring Standard",
		"InEar / Band Rehearsal",
		"Mein Set",
		"Small Playback Setup (Copy)",
	];
	expect(names()).toEqual(kept);

	for (const damage of [
		() => rmSync(join(folder, "index.json")),
		() => writeFileSync(join(folder, "index.json"), "{"),
	]) {
		damage();
		expect(names()).toEqual(kept);
	}
});

test("an id names a preset's own file and no other", () => {
	presets.listPresets();
	const index = readFileSync(join(folder, "index.json"), "utf8");
	for (const id of ["index", "Index", "../settings", "a/b", "CON", ".."]) {
		expect(() => presets.savePreset({ id, name: "Evil" }), id).toThrow("Not a preset's id");
		expect(presets.loadPreset(id), id).toBeNull();
		expect(() => presets.exportPreset(id, join(folder, "copy")), id).toThrow();
	}
	expect(readFileSync(join(folder, "index.json"), "utf8")).toBe(index);
	expect(readdirSync(folder)).toHaveLength(5);
});

test("a preset crosses to another computer, and no other file passes for one", () => {
	const file = join(folder, "..", "shared.json");
	presets.savePreset({
		id: "mine",
		name: "Mine",
		validationSettings: { peakWarningDb: -1 },
		extra: 1,
	} as never);
	presets.exportPreset("mine", file);
	presets.deletePreset("mine");
	expect(presets.importPreset(file)).toMatchObject({ id: "mine", validationSettings: { peakWarningDb: -1 } });
	for (const content of ["null", "{", "[]", '{"name":"gigloom","version":"1.0.0"}']) {
		writeFileSync(file, content);
		expect(() => presets.importPreset(file), content).toThrow("invalid preset json");
	}
});
