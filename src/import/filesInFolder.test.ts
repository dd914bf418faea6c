import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { listFilesInFolder } from "./filesInFolder.ts";
import { createProjectFolder, writeJson } from "./projectFs.ts";

let folder = "";
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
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
