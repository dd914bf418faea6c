import { spawnSync } from "node:child_process";
import {
	copyFileSync,
	cpSync,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	statSync,
	truncateSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { runLocalVerifyScan } from "../src/build/records/verifyScan.ts";
import { type Message, tell } from "../src/core/messages.ts";
import { listFilesInFolder } from "../src/import/filesInFolder.ts";
import { detectAlsVersion } from "../src/live-set/live11.ts";
import { readAlsXml } from "../src/live-set/setFile.ts";
import { applySongAnalysis } from "../src/planning/setlist/analysedSong.ts";
import { readSavedProject } from "../src/planning/setlist/savedProject.ts";
import { createSetlistSong, type SetlistSong } from "../src/planning/setlist/setlistSong.ts";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { sha256 } from "../src/services/digest.ts";
import { readJsonFromGigLoom } from "../src/services/projectFiles.ts";
import { bundleForNode } from "../tools/bundle.mjs";
import { exportShow, importFolder, readFileNames, type ShowOptions } from "../tools/show/show.ts";
import { wavFile } from "./audioFiles.ts";
import { findMissingSamples, readShow } from "./readShow.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const NAME = "Tournee Süd";
let folder: string;
let projectPath: string;
let alsPath: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	projectPath = join(folder, NAME);
	alsPath = join(projectPath, `${NAME}.als`);
});

/** Writes silent stems of these lengths, and gives the songs that the import makes of them. */
function importStems(secondsByFile: Record<string, number>): SetlistSong[] {
	const sampleRate = 8000;
	for (const [name, seconds] of Object.entries(secondsByFile)) {
		const path = join(folder, "Stems", name);
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, wavFile({ sampleRate, data: new Uint8Array(sampleRate * 2 * seconds) }));
	}
	const songs = importFolder(join(folder, "Stems"));
	songs.forEach(readFileNames);
	return songs;
}

function exportSongs(songs: SetlistSong[], settings: ShowOptions["settings"] = {}) {
	return exportShow({ parentFolder: folder, name: NAME, songs, settings, useAudioEngine: false });
}

function listCopies(): string[] {
	const files = listFilesInFolder(join(projectPath, "Samples/Imported/Stems"));
	return files.filter(({ isDirectory }) => !isDirectory).map(({ path }) => path);
}

function expectTrueRecords(buildStatus: string, scanBlockers: string[] = []) {
	const finalAlsSha256 = sha256(readFileSync(alsPath));
	expect(runLocalVerifyScan({ projectPath }).blockers).toEqual(scanBlockers);
	expect(readJsonFromGigLoom(projectPath, "build-manifest.json")).toMatchObject({
		buildStatus,
		targetAlsPath: alsPath,
	});
	expect(readJsonFromGigLoom(projectPath, "als-write-report.json")).toMatchObject({
		finalAlsIntegrity: { finalFileHash: finalAlsSha256, ok: true },
	});
	expect(readJsonFromGigLoom(projectPath, "acceptance-matrix.json")).toMatchObject({ finalAlsSha256 });
	const proof = join(projectPath, "GigLoom/.build/proof/artifact-consistency-report.json");
	expect(JSON.parse(readFileSync(proof, "utf8"))).toMatchObject({
		copiedProofAlsSha256: finalAlsSha256,
		forbiddenDeviceCount: 0,
	});
	expect(findMissingSamples(alsPath)).toEqual([]);
}

test("a folder of stems becomes a show with its songs, sections, loops, cues, clicks and timecode", () => {
	const [wolken, groesser, fussweg] = importStems({
		"01 Über den Wolken/Drums_120bpm.wav": 16,
		"01 Über den Wolken/Bass_120bpm.wav": 16,
		"02 Größer als wir/Drums_90bpm.wav": 12,
		"02 Größer als wir/Lead Vocals_90bpm.wav": 12,
		"03 Fußweg/Gitarre_60bpm.wav": 12,
	});
	if (!wolken || !groesser || !fussweg) throw new Error("The import lost a song.");
	const section = { confidence: 1, source: "user" };
	wolken.sections = [
		{ ...section, name: "Verse", startSeconds: 0, endSeconds: 8 },
		{ ...section, name: "Chorus", startSeconds: 8, endSeconds: 16 },
	];
	wolken.sectionCues = { "8.0": "chorus" };
	wolken.sectionLoops = { "0.0": 2 };
	Object.assign(groesser, { timeSignature: "3/4", timeSignatureSource: "user", placementGapBars: 2 });
	groesser.click = { countIn: "2" };
	Object.assign(fussweg, { timeSignature: "6/8", timeSignatureSource: "user" });

	const result = exportSongs([wolken, groesser, fussweg], { songGapBars: 4, ableSet: true });
	expect(result).toMatchObject({ buildStatus: "generated_with_real_als", blockers: [], warnings: [] });
	expect(readShow(alsPath)).toEqual({
		"SECTIONS +CC": ["8–24 Verse: 1", "24–40 Chorus: 1", "54–72 SONG: 1", "91–103 SONG: 1"],
		CLICK: [
			"8–40 CLICK — Über den Wolken: 32",
			"54–72 CLICK — Größer als wir: 18",
			"91–103 CLICK — Fußweg: 8",
		],
		"Guide +GUIDE": [
			"4–40 Cues — Über den Wolken: 4",
			"48–72 Cues — Größer als wir: 2",
			"88–103 Cues — Fußweg: 2",
		],
		"Guide +LOOPGUIDE": ["20–23.5 Count-in — Über den Wolken: 4"],
		"8 LTC TIMECODE": [
			"4–40 LTC 01h — Über den Wolken",
			"48–72 LTC 02h — Größer als wir",
			"88–103 LTC 03h — Fußweg",
		],
		"Drums 1": ["8–40 Drums_120bpm", "54–72 Drums_90bpm"],
		"Inst 1": ["91–103 Gitarre_60bpm"],
		"Bass 1": ["8–40 Bass_120bpm"],
		"LV 1": ["54–72 Lead Vocals_90bpm"],
		locators: [
			"4 Über den Wolken",
			"8 > Verse +LOOP:2",
			"40 SONG END",
			"48 Größer als wir",
			"72 SONG END",
			"88 Fußweg",
			"103 SONG END",
		],
		tempo: ["-63072000:120", "4:120", "47.999:120", "48:90", "87.999:90", "88:60"],
		// As Live numbers 4/4, 3/4 and 6/8; between songs it counts in 4/4.
		timeSignature: ["-63072000:201", "48:200", "72:201", "88:302", "103:201"],
	});
	const at = (targetTimeBeat: number, duration: number | null = null) => ({ targetTimeBeat, duration });
	expect(readJsonFromGigLoom(projectPath, "build-operations.json")).toMatchObject([
		...[at(8, 32), at(8, 32), at(54, 18), at(54, 18), at(91, 12)],
		...[4, 40, 8, 24, 48, 72, 88, 103].map((beat) => at(beat)),
	]);
	expectTrueRecords("generated_with_real_als");
	const projectFile = readSavedProject(readJsonFromGigLoom(projectPath, "project.gigloom.json"));
	expect(projectFile).toMatchObject({ name: NAME, settings: { songGapBars: 4 }, phase: "ready" });
	expect(projectFile?.songs).toMatchObject([wolken, groesser, fussweg]);
});

test("page, project file, records and set agree on an analysed show, whose export starts no engine", () => {
	const interpreter = join(folder, "interpreter");
	writeFileSync(interpreter, `#!/bin/sh\ntouch "${folder}/started"`, { mode: 0o755 });
	vi.stubEnv("GIGLOOM_PYTHON", interpreter);
	onTestFinished(() => void vi.unstubAllEnvs());

	const songs = importStems({ "1 Wolken/Keys.wav": 32, "2 Fluss/Keys.wav": 32 });
	const heard = [
		{ tempoBpm: 120, keyEstimate: "A", timeSignatureNumerator: 4, starts: [0, 8.1, 15.8] },
		{ tempoBpm: 90, keyEstimate: "F#", timeSignatureNumerator: 3, starts: [0, 12] },
	];
	for (const [index, { starts, ...measured }] of heard.entries()) {
		const song = songs[index] ?? createSetlistSong();
		const sections = starts.map((startSeconds, part) => {
			return { name: "Section", startSeconds, endSeconds: starts[part + 1] ?? 32, confidence: 0.44 };
		});
		const unsure = { keyMode: "minor", timeSignatureDenominator: 4, timeSignatureConfidence: 0.5, sections };
		applySongAnalysis(song, song.stems, { [song.stems[0]?.path ?? ""]: { ...measured, ...unsure } });
	}
	exportShow({ parentFolder: folder, name: NAME, songs, useAudioEngine: true });
	expect(existsSync(join(folder, "started"))).toBe(false);

	const show = (song: SetlistSong) => {
		const barSeconds = (Number.parseInt(song.timeSignature, 10) * 60) / (song.bpm ?? 0);
		const bars = song.sections?.map(({ startSeconds }) => Math.round(startSeconds / barSeconds));
		return `${song.bpm} BPM, ${song.timeSignature}, ${song.key}, sections at ${bars}`;
	};
	const shown = ["120 BPM, 4/4, A Min, sections at 0,4,8", "90 BPM, 3/4, F# Min, sections at 0,6"];
	expect(songs.map(show)).toEqual(shown);
	const projectFile = readSavedProject(readJsonFromGigLoom(projectPath, "project.gigloom.json"));
	expect(projectFile?.songs.map(show)).toEqual(shown);
	const startingAt = (...beats: number[]) => beats.map((startBeat) => ({ startBeat }));
	expect(readJsonFromGigLoom(projectPath, "song-deep-analysis.json")).toMatchObject({
		songs: [
			{ bpm: 120, meter: "4/4", key: "A minor", sections: startingAt(0, 16, 32) },
			{ bpm: 90, meter: "3/4", key: "F# minor", sections: startingAt(0, 18) },
		],
	});
	expect(readShow(alsPath)).toMatchObject({
		"SECTIONS +CC": [
			"8–24 Section 1: 1",
			"24–40 Section 2: 1",
			"40–72 Section 3: 1",
			"139–157 Section 1: 1",
			"157–187 Section 2: 1",
		],
		tempo: ["-63072000:120", "4:120", "135.999:120", "136:90"],
		timeSignature: ["-63072000:201", "136:200", "187:201"],
	});
});

test("a second export keeps the first set, and names what is missing or damaged", () => {
	const songs = importStems({
		"Feuer/Drums_120bpm.wav": 4,
		"Feuer/Bass.wav": 4,
		"Feuer/Keys.wav": 4,
		"Eis/Drums_90bpm.wav": 4,
	});
	exportSongs(songs);
	const firstSet = readFileSync(alsPath);

	for (const name of ["Eis/Drums_90bpm.wav", "Feuer/Keys.wav"]) rmSync(join(folder, "Stems", name));
	for (const copy of listCopies()) if (copy.endsWith("Keys.wav")) rmSync(copy);
	truncateSync(join(folder, "Stems/Feuer/Bass.wav"), 20_000);
	const { blockers, warnings, ...result } = exportSongs(songs, { abletonVersion: "Live 11" });
	expect(result).toMatchObject({ buildStatus: "generated_with_real_als", live11Downgrade: { ok: true } });
	expect(blockers).toEqual([tell("source_missing", { song: "Feuer", file: "Keys.wav" })]);
	expect(warnings).toEqual([
		...blockers,
		tell("source_missing_copy_plays", { song: "Eis", file: "Drums_90bpm.wav" }),
		tell("stem_truncated", { song: "Feuer", file: "Bass.wav" }),
	]);
	expect(readJsonFromGigLoom(projectPath, "validation-report.json")).toMatchObject({
		blockers: ["Song „Feuer“: Quelldatei fehlt: Keys.wav"],
	});
	expect(detectAlsVersion(readAlsXml(alsPath)).family).toBe("11");
	expectTrueRecords("generated_with_real_als", ["1 kopierte Stem-Dateien fehlen."]);
	const [backup = ""] = readdirSync(join(projectPath, "Backups"));
	expect(readFileSync(join(projectPath, "Backups", backup)).equals(firstSet)).toBe(true);
});

test("an export without changes copies no stem, also after the project was copied without its times", () => {
	const songs = importStems({ "Feuer/Drums_120bpm.wav": 4, "Feuer/Bass.wav": 4, "Eis/Keys_90bpm.wav": 4 });
	exportSongs(songs);
	const datedCopies = () => listCopies().map((path) => [path, statSync(path).mtimeMs]);
	const exportAgain = () => {
		const copies = datedCopies();
		exportSongs(songs);
		expect(datedCopies()).toEqual(copies);
	};
	exportAgain();
	const backup = join(folder, "Backup");
	cpSync(projectPath, backup, { recursive: true });
	rmSync(projectPath, { recursive: true });
	renameSync(backup, projectPath);
	exportAgain();
});

test("on another computer, a project plays the copies that came with it", () => {
	const stems = ["Drums", "Bass", "Keys", "Guitar", "Lead Vocals", "Strings"];
	const songs = importStems(Object.fromEntries(stems.map((stem) => [`Feuer/${stem}_120bpm.wav`, 4])));
	exportSongs(songs);
	const parentFolder = join(folder, "Other computer");
	mkdirSync(parentFolder);
	renameSync(projectPath, join(parentFolder, NAME));
	rmSync(join(folder, "Stems"), { recursive: true });
	const { blockers, warnings } = exportShow({ parentFolder, name: NAME, songs, useAudioEngine: false });
	expect([blockers, warnings]).toEqual([[], [tell("sources_missing_copies_play")]]);
	expect(findMissingSamples(join(parentFolder, NAME, `${NAME}.als`))).toEqual([]);
});

test.each([
	["in place of", "_v2", renameSync],
	["beside", "_v2", copyFileSync],
	["beside", "_2027-01-02", copyFileSync],
	["beside", " 30.12", copyFileSync],
	["beside", " (1)", copyFileSync],
])("a song is named when its new mix lies %s the old one, which still plays, as %s", (_, version, put) => {
	const stems = ["Drums", "Bass"].flatMap((stem) => [`Feuer/${stem}_120bpm.wav`, `Eis/${stem}_90bpm.wav`]);
	const songs = importStems(Object.fromEntries(stems.map((stem) => [stem, 4])));
	exportSongs(songs);
	const eis = join(folder, "Stems", "Eis");
	for (const name of readdirSync(eis)) {
		const newMix = join(eis, name.replace(".wav", `${version}.wav`));
		put(join(eis, name), newMix);
		const time = Date.now() / 1000 + 60;
		utimesSync(newMix, time, time);
	}
	expect(exportSongs(songs).warnings).toEqual([tell("stems_renamed_old_play", { song: "Eis" })]);
});

test("a click, compressed files and old versions beside the stems are no new mix of them", () => {
	const songs = importStems({ "Feuer/Drums_120bpm.wav": 4, "Feuer/Bass_120bpm.wav": 4 });
	const feuer = join(folder, "Stems", "Feuer");
	for (const name of ["Drums_120bpm.mp3", "Click.wav", "Drums_120bpm old.wav"]) {
		writeFileSync(join(feuer, name), "");
		const time = Date.now() / 1000 + 60;
		utimesSync(join(feuer, name), time, time);
	}
	expect(exportSongs(songs).warnings).toEqual([]);
	for (const name of ["Drums_120bpm old.wav", "Bass_120bpm.wav"]) rmSync(join(feuer, name));
	const missing = tell("source_missing_copy_plays", { song: "Feuer", file: "Bass_120bpm.wav" });
	expect(exportSongs(songs).warnings).toEqual([missing]);
});

test("songs from an archive go where their project's folder goes, and are not copied again", () => {
	importStems({ "Feuer/Drums_120bpm.wav": 4, "Eis/Drums_90bpm.wav": 4 });
	const archives = join(projectPath, "GigLoom/tmp/zip-imports");
	mkdirSync(archives, { recursive: true });
	renameSync(join(folder, "Stems"), join(archives, "zip_1"));
	const songs = importFolder(archives);
	songs.forEach(readFileNames);
	exportSongs(songs);
	const copiesOf = (path: string) => listFilesInFolder(join(path, "Samples/Imported/Stems")).length;
	const before = copiesOf(projectPath);
	const parentFolder = join(folder, "Archive");
	mkdirSync(parentFolder);
	renameSync(projectPath, join(parentFolder, NAME));
	const { blockers, warnings } = exportShow({ parentFolder, name: NAME, songs, useAudioEngine: false });
	expect([blockers, warnings, copiesOf(join(parentFolder, NAME))]).toEqual([[], [], before]);
});

test.each<[string, Partial<Message>, string[], (songs: SetlistSong[]) => SetlistSong[]]>([
	[
		"a song has no length",
		{
			code: "set_length_unknown",
			values: { failure: "failed_low_confidence_timeline", songs: '"Stille"' },
		},
		[],
		(songs) => {
			importStems({ "Feuer/Drums_120bpm.wav": 5 });
			return [...songs, createSetlistSong({ name: "Stille" })];
		},
	],
	[
		"every stem is gone",
		{ code: "set_without_stems" },
		["1 kopierte Stem-Dateien fehlen."],
		() => {
			const songs = importStems({ "Neu/Drums_120bpm.wav": 4 });
			rmSync(join(folder, "Stems"), { recursive: true });
			return songs.filter(({ name }) => name === "Neu");
		},
	],
])(
	"when %s, the export fails, leaves the last set, and says so everywhere",
	(_, reason, scanBlockers, change) => {
		const songs = importStems({ "Eis/Drums_120bpm.wav": 4, "Feuer/Drums_120bpm.wav": 4 });
		exportSongs(songs);
		const lastSet = readFileSync(alsPath);

		const changedSongs = change(songs);
		const copies = listCopies();
		const { blockers, ...result } = exportSongs(changedSongs);
		expect(result).toMatchObject({ buildStatus: "failed", targetAlsPath: alsPath });
		expect(result.cueClick).toBeUndefined();
		expect(blockers[0]).toMatchObject(reason);
		expect(readFileSync(alsPath).equals(lastSet)).toBe(true);
		expect(listCopies()).toEqual(copies);
		expect(readdirSync(projectPath).filter((name) => name.startsWith("."))).toEqual([]);
		expect(readJsonFromGigLoom(projectPath, "gold-timeline.json")).toMatchObject({
			songs: songs.map(({ name }) => ({ title: name })),
		});
		expectTrueRecords("failed", scanBlockers);
	},
);

test("a plan with blockers is not begun", () => {
	expect(exportSongs([])).toMatchObject({ projectPath: null, buildStatus: "failed" });
	expect(readdirSync(folder)).toEqual([]);
});

test("the command ends with the path of the set, or with the reason why there is none", async () => {
	await bundleForNode({ "tools/buildShow": "tools/buildShow.ts" });
	const run = (stems: string) => {
		const args = [stems, "--out", folder, "--name", NAME, "--no-engine"];
		const program = join(applicationRoot, "dist/tools/buildShow.js");
		return spawnSync(process.execPath, [program, ...args], { encoding: "utf8" });
	};
	importStems({ "Feuer/Drums_120bpm.wav": 4 });
	const { status, stdout } = run(join(folder, "Stems"));
	expect([status, stdout.trimEnd().split("\n").at(-1)]).toEqual([0, alsPath]);
	const nowhere = join(folder, "nowhere");
	expect(run(nowhere)).toMatchObject({ status: 1, stderr: `There are no stems in ${nowhere}.\n` });
});
