import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { copyStemsToFolder, createProjectFolder, readJson, writeJson } from "./projectFs.ts";

let folder = "";
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
});

test("a new project is a folder that Live takes for a project; made again, it keeps its files", () => {
	const { root, gigLoomPath } = createProjectFolder(folder, "Tour 2027");
	expect([root, gigLoomPath]).toEqual([join(folder, "Tour 2027"), join(folder, "Tour 2027", "GigLoom")]);
	const mark = join(root, "Ableton Project Info", "Project6_0.cfg");
	expect(readFileSync(mark, "utf8")).toBe("");
	writeFileSync(mark, "Live's own");
	createProjectFolder(folder, "Tour 2027");
	expect(readFileSync(mark, "utf8")).toBe("Live's own");
	expect(readdirSync(root).sort()).toEqual([
		"Ableton Project Info",
		"Backups",
		"Exports",
		"GigLoom",
		"Samples",
	]);
});

test.each(["AC/DC Tour", "../x", "..", "", "C:\\Tour"])(
	"the project name %j is a name, not a path",
	(name) => {
		const { root } = createProjectFolder(folder, name);
		expect(dirname(root)).toBe(folder);
		expect(readdirSync(folder)).toEqual([basename(root)]);
	},
);

test("JSON files are written whole and read back; a damaged one is no missing one", () => {
	const path = join(folder, "plans", "plan.json");
	expect(readJson(path)).toBeNull();
	expect(writeJson(path, { songs: ["Home"], empty: [] })).toEqual({ ok: true, path });
	expect(readFileSync(path, "utf8")).toBe('{\n  "songs": [\n    "Home"\n  ],\n  "empty": []\n}');
	expect(readJson(path)).toEqual({ songs: ["Home"], empty: [] });
	expect(readdirSync(dirname(path))).toEqual(["plan.json"]);
	writeFileSync(path, "{");
	expect(() => readJson(path)).toThrow();
	expect(() => writeJson("/", {})).toThrow("Invalid path.");
});

test("stems are copied under their own names", () => {
	writeFileSync(join(folder, "Kick.wav"), "kick");
	const target = join(folder, "Stems");
	expect(copyStemsToFolder([join(folder, "Kick.wav")], target)).toEqual([join(target, "Kick.wav")]);
	expect(readFileSync(join(target, "Kick.wav"), "utf8")).toBe("kick");
	expect(() => copyStemsToFolder([join(folder, "Missing.wav")], target)).toThrow("ENOENT");
});
