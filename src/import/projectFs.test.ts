import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import {
	copyStemsToFolder,
	createProjectFolder,
	listFilesInFolder,
	readJson,
	writeJson,
} from "./projectFs.ts";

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

test("a listing holds everything below a folder and says what is audio", () => {
	const song = join(folder, "Song A");
	mkdirSync(song);
	for (const name of ["Drums.WAV", "._Drums.WAV", "README"]) writeFileSync(join(song, name), "1234");
	symlinkSync(folder, join(song, "Loop"));
	const entries = listFilesInFolder(folder).map((entry) => ({ ...entry, path: undefined }));
	const file = { isDirectory: false, depth: 1, sizeBytes: 4, isAudio: false };
	expect(entries).toHaveLength(5);
	expect(entries[0]).toMatchObject({
		name: "Song A",
		isDirectory: true,
		depth: 1,
		sizeBytes: 0,
		isAudio: false,
	});
	expect(entries).toEqual(
		expect.arrayContaining([
			{ ...file, name: "Drums.WAV", relativePath: join("Song A", "Drums.WAV"), isAudio: true },
			{ ...file, name: "._Drums.WAV", relativePath: join("Song A", "._Drums.WAV") },
			{ ...file, name: "README", relativePath: join("Song A", "README") },
			expect.objectContaining({ name: "Loop", isDirectory: false }),
		]),
	);
	expect(listFilesInFolder(join(folder, "missing"))).toEqual([]);
});

test("what the system hides or keeps in a package brings no stems", () => {
	const folders = [
		"...And You",
		"Home",
		"Song.Live",
		".Trashes",
		"$RECYCLE.BIN",
		"Demo.logicx/Media",
		"Demo.band",
		"Live.app",
	];
	for (const name of folders) {
		mkdirSync(join(folder, name), { recursive: true });
		writeFileSync(join(folder, name, "Take 1.wav"), "");
	}
	const audioIn = (path: string) =>
		listFilesInFolder(path)
			.filter(({ isAudio }) => isAudio)
			.map(({ relativePath }) => relativePath);
	const songs = ["...And You", "Home", "Song.Live"];
	expect(audioIn(folder).sort()).toEqual(songs.map((song) => join(song, "Take 1.wav")));
	expect(audioIn(join(folder, "Demo.logicx"))).toEqual([]);
	expect(audioIn(join(folder, ".Trashes"))).toEqual(["Take 1.wav"]);
});

test("what an export made is no stem, though a project may lie in the stems' own folder", () => {
	const { gigLoomPath } = createProjectFolder(folder, "Tour");
	writeJson(join(gigLoomPath, "project.gigloom.json"), {});
	const unpacked = join(gigLoomPath, "tmp", "zip-imports", "zip_1");
	const copies = join(folder, "Tour", "Samples", "Imported", "Stems");
	const mixes = join(folder, "Lightshow", "Songs");
	writeJson(join(folder, "Lightshow", "info.json"), {});
	const places = [unpacked, copies, mixes, join(folder, "Tour"), join(folder, "Samples", "Imported")];
	for (const place of places) {
		mkdirSync(place, { recursive: true });
		writeFileSync(join(place, "Kick.wav"), "");
	}
	const stemsIn = (path: string) =>
		listFilesInFolder(path)
			.filter(({ isAudio }) => isAudio)
			.map((entry) => dirname(entry.path));
	expect(stemsIn(folder).sort()).toEqual([join(folder, "Samples", "Imported"), join(folder, "Tour")]);
	expect(stemsIn(unpacked)).toEqual([unpacked]);
});

test("stems are copied under their own names", () => {
	writeFileSync(join(folder, "Kick.wav"), "kick");
	const target = join(folder, "Stems");
	expect(copyStemsToFolder([join(folder, "Kick.wav")], target)).toEqual([join(target, "Kick.wav")]);
	expect(readFileSync(join(target, "Kick.wav"), "utf8")).toBe("kick");
	expect(() => copyStemsToFolder([join(folder, "Missing.wav")], target)).toThrow("ENOENT");
});
