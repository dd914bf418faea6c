/*
 * Exports a small show into a temporary folder, moves parts of the project to a folder beside it,
 * leaves symbolic links in their place and exports again over the result. The first test then
 * compares the files in the other folder with those from before the second export; the other test
 * looks for two files of the user's there. Both need the first export, since it makes what they
 * move.
 */
import {
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	symlinkSync,
	writeFileSync,
} from "node:fs";
import { dirname, join, relative } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { readExportedFiles, writeExportedFiles } from "../src/build/project/exportedFiles.ts";
import { exportShow, importFolder, readFileNames } from "../tools/show/show.ts";
import { wavFile } from "./audioFiles.ts";
import { findMissingSamples } from "./readShow.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** With their contents. */
function filesIn(folder: string): Map<string, string> {
	const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
	// A link does not count as a file here, so a file is listed only where it really lies.
	const files = entries
		.filter((entry) => entry.isFile())
		.map(({ parentPath, name }) => join(parentPath, name));
	// In latin1 each byte becomes one character, so equal strings mean equal bytes, also for
	// audio.
	return new Map(files.map((path) => [relative(folder, path), readFileSync(path, "latin1")]));
}

function exportTour(folder: string) {
	const stem = join(folder, "Stems", "Home", "Drums_120bpm.wav");
	mkdirSync(dirname(stem), { recursive: true });
	writeFileSync(stem, wavFile({ sampleRate: 8000, data: new Uint8Array(64_000) }));
	const songs = importFolder(join(folder, "Stems"));
	songs.forEach(readFileNames);
	return exportShow({ parentFolder: folder, name: "Tour", songs, useAudioEngine: false });
}

test.each([
	["file", (projectPath: string) => Array.from(filesIn(projectPath).keys())],
	["folder", () => ["GigLoom/.build", "GigLoom/plans", "Samples/Imported/Stems"]],
])("an export changes nothing outside of a project in which every %s of ours is a link", (_, findPlaces) => {
	const folder = temporaryFolder(onTestFinished);
	exportTour(folder);

	const [projectPath, elsewhere] = [join(folder, "Tour"), join(folder, "Elsewhere")];
	// Written before the places are listed, so the case of linked files moves this leftover and
	// links it, too.
	writeFileSync(join(projectPath, ".export.als"), "left by an export that was killed");
	for (const place of findPlaces(projectPath)) {
		const target = join(elsewhere, place);
		mkdirSync(dirname(target), { recursive: true });
		renameSync(join(projectPath, place), target);
		symlinkSync(target, join(projectPath, place));
	}
	const before = filesIn(elsewhere);
	expect(exportTour(folder)).toMatchObject({ buildStatus: "generated_with_real_als", blockers: [] });
	expect(filesIn(elsewhere)).toEqual(before);
	expect(findMissingSamples(join(projectPath, "Tour.als"))).toEqual([]);
});

test("an export removes nothing of the user's where \"Samples\" lies elsewhere, whatever the project's record says", () => {
	const folder = temporaryFolder(onTestFinished);
	exportTour(folder);
	const [projectPath, elsewhere] = [join(folder, "Tour"), join(folder, "Elsewhere")];
	const own = ["Imported/Stems/Own.wav", "Imported/Stems/Link.wav"].map((place) => join(elsewhere, place));
	renameSync(join(projectPath, "Samples"), elsewhere);
	symlinkSync(elsewhere, join(projectPath, "Samples"));
	writeFileSync(own[0] ?? "", "");
	symlinkSync(own[0] ?? "", own[1] ?? "");
	const files = readExportedFiles(projectPath);
	// The record now names the user's file as if an export had left it half done.
	writeExportedFiles(projectPath, { ...files, unfinished: ["Samples/Imported/Stems/Own.wav"] });
	expect(exportTour(folder)).toMatchObject({ buildStatus: "generated_with_real_als", blockers: [] });
	// The check follows links: Link.wav is also reported when only its target, Own.wav, is gone.
	expect(own.filter((path) => !existsSync(path))).toEqual([]);
});
