import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { pretendSystem } from "../../../test/pretendSystem.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { type ZipEntry, zipFile } from "../../../test/zipFile.ts";
import { cancelImportJob, getImportJobStatus, importZipToProject } from "./zipImporter.ts";
import type { ImportProgressEvent } from "./zipRecords.ts";

let folder = "";
let projectPath = "";
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	projectPath = join(folder, "Project");
	mkdirSync(projectPath);
});

const stem = Buffer.alloc(100_000, "stem");

async function importZip(contents: Uint8Array, onProgress?: (event: ImportProgressEvent) => void) {
	const zipPath = join(folder, "Stems.zip");
	writeFileSync(zipPath, contents);
	const result = await importZipToProject({ zipPath, projectPath, onProgress });
	const { report, extractRoot } = result;
	if (!report || !extractRoot) throw new Error("The import made no report.");
	const audio = result.audioFilePaths.map((path) => relative(extractRoot, path)).sort();
	return { ...result, report, extractRoot, audio };
}

test("the stems of an archive land in the project, with their names", async () => {
	const result = await importZip(
		zipFile([
			{ name: "Küche/" },
			{ name: "Küche/Drums.wav", data: stem },
			{ name: "Küche\\Bass.ogg", data: stem, stored: true },
		]),
	);
	expect(result).toMatchObject({ ok: true, status: "ok", message: "ZIP erfolgreich importiert." });
	expect(result.audio).toEqual([join("Küche", "Bass.ogg"), join("Küche", "Drums.wav")]);
	expect(readFileSync(join(result.extractRoot, "Küche", "Drums.wav")).equals(stem)).toBe(true);
	expect(result.report).toMatchObject({
		totalEntries: 3,
		totalFiles: 2,
		totalSizeBytes: 200_000,
		maxDepth: 2,
	});
	expect(result.report.extractedFiles.map((file) => file.reason)).toEqual([
		"supported_audio",
		"extracted_non_audio",
	]);
	expect(JSON.parse(readFileSync(join(projectPath, "GigLoom", "zip-import-report.json"), "utf8"))).toEqual(
		result.report,
	);
});

test("on Windows, names do without the signs that no file may have there, and still differ", async () => {
	pretendSystem("win32", onTestFinished);
	const names = ["What's Up?/Drums.wav", "What's Up*/Drums.wav", 'A: "Live"/Bass.wav', "../Evil?.wav"];
	const { audio } = await importZip(zipFile(names.map((name) => ({ name, data: stem }))));
	expect(audio).toEqual(["A_ _Live_/Bass.wav", "What's Up_/Drums.wav", "What's Up_/Drums__1.wav"]);
});

test("each unsafe or useless entry is left out by itself, and nothing lands outside", async () => {
	const entries: [entry: ZipEntry, reason: string][] = [
		[{ name: "../Evil.wav" }, "zip_slip_parent_path"],
		[{ name: "a/../../Evil.wav" }, "zip_slip_parent_path"],
		[{ name: ".." }, "zip_slip_outside_root"],
		[{ name: "/Evil.wav" }, "absolute_path_unix"],
		[{ name: "C:\\Evil.wav" }, "absolute_path_windows"],
		[{ name: "~/Evil.wav" }, "home_path_not_allowed"],
		[{ name: "Link.wav", data: Buffer.from("/etc/hosts"), unixMode: 0o120777 }, "symlink_not_allowed"],
		[{ name: "__MACOSX/._Drums.wav" }, "macos_metadata"],
		[{ name: "Song/._Drums.wav" }, "macos_metadata"],
		[{ name: "Song/.DS_Store" }, "system_file"],
	];
	const good = { name: "Drums.wav", data: stem };
	const result = await importZip(zipFile([...entries.map(([entry]) => ({ data: stem, ...entry })), good]));
	expect(result).toMatchObject({ ok: true, status: "warning", message: "ZIP importiert mit Warnungen." });
	const { blockedEntries, ignoredFiles } = result.report;
	expect([...blockedEntries, ...ignoredFiles].map((entry) => [entry.originalZipPath, entry.reason])).toEqual(
		entries.map(([entry, reason]) => [entry.name, reason]),
	);
	expect(readdirSync(result.extractRoot, { recursive: true })).toEqual(["Drums.wav"]);
	expect(readdirSync(folder).sort()).toEqual(["Project", "Stems.zip"]);
});

test("an entry that is not what the archive says is an error and leaves no file; the others arrive", async () => {
	const result = await importZip(
		zipFile([
			{ name: "Longer.wav", data: stem, declaredSize: 10 },
			{ name: "Longer stored.wav", data: stem, declaredSize: 10, stored: true },
			{ name: "Shorter.wav", data: stem, declaredSize: 200_000 },
			{ name: "Damaged.wav", data: stem, declaredChecksum: 1 },
			{ name: "Locked.wav", data: stem, encrypted: true },
			{ name: "Drums.wav", data: stem },
		]),
	);
	expect(result).toMatchObject({ ok: false, status: "failed", message: "ZIP-Import fehlgeschlagen." });
	expect(result.report.errors.map((error) => error.reason.split(":")[0])).toEqual([
		...Array(4).fill("extract_error"),
		"read_stream_error",
	]);
	expect(result.audio).toEqual(["Drums.wav"]);
	expect(readdirSync(result.extractRoot)).toEqual(["Drums.wav"]);
});

test("a full disk ends the import, and nothing of the archive stays", async () => {
	const large = { name: "Larger than the disk.wav", data: stem, declaredSize: 2 ** 50 };
	const result = await importZip(zipFile([{ name: "Drums.wav", data: stem }, large]));
	expect(result).toMatchObject({ ok: false, audio: [], error: expect.stringMatching(/^ENOSPC: /) });
	expect(existsSync(result.extractRoot)).toBe(false);
});

test("entries of one name are all kept, and none unpacks the data of another", async () => {
	const result = await importZip(
		zipFile([
			{ name: "Drums.wav", data: Buffer.from("first") },
			{ name: "drums.wav", data: Buffer.from("second") },
			{ name: "Drums.wav", data: Buffer.from("third") },
			{ name: "Bomb.wav", data: Buffer.from("third"), sharesData: true },
		]),
	);
	const contents = result.report.extractedFiles.map(({ extractedPath }) =>
		readFileSync(extractedPath ?? "", "utf8"),
	);
	expect(contents).toEqual(["first", "second", "third"]);
	expect(result.audio).toEqual(["Drums.wav", "Drums__2.wav", "drums__1.wav"]);
	expect(result.report.blockedEntries).toMatchObject([
		{ originalZipPath: "Bomb.wav", reason: "shared_data" },
	]);
});

test("a cancelled import leaves nothing behind", async () => {
	const entries = Array.from({ length: 250 }, (_, index) => ({
		name: `${index}.wav`,
		data: Buffer.from("RIFF"),
	}));
	const steps: string[] = [];
	const result = await importZip(zipFile(entries), ({ importId, currentStep, processedFiles }) => {
		steps.push(`${currentStep} ${processedFiles}`);
		if (processedFiles === 200) cancelImportJob(importId);
	});
	expect(steps).toEqual(["extracting 0", "extracting 100", "extracting 200", "canceled 200"]);
	expect(result).toMatchObject({ ok: false, canceled: true, status: "canceled", audioFilePaths: [] });
	expect(result.report).toMatchObject({
		processedBeforeCancel: 200,
		skippedAfterCancel: 1,
		partialResults: true,
		cleanupStatus: "best_effort_done",
	});
	expect(existsSync(result.extractRoot)).toBe(false);
	expect(getImportJobStatus(result.report.importId)).toBeNull();
	expect(cancelImportJob(result.report.importId)).toMatchObject({ ok: false, status: "not_found" });
});

test("whatever prevents the import as a whole is a record", async () => {
	const unreadable = { ok: false, status: "failed", message: "ZIP konnte nicht verarbeitet werden." };
	const noArchive = await importZip(Buffer.from("no archive"));
	expect(noArchive).toMatchObject({ ...unreadable, error: expect.any(String) });
	expect(noArchive.report.errors).toHaveLength(1);
	expect(existsSync(noArchive.extractRoot)).toBe(false);

	const noAudio = await importZip(zipFile([{ name: "Notes.txt", data: stem }]));
	expect(noAudio).toMatchObject({ ok: true, status: "warning" });
	expect(noAudio.report.warnings).toEqual(["Keine unterstützten Audio-Dateien im ZIP gefunden."]);

	rmSync(join(projectPath, "GigLoom"), { recursive: true });
	writeFileSync(join(projectPath, "GigLoom"), "a file where the folder belongs");
	expect(await importZip(zipFile([]))).toMatchObject(unreadable);

	const missing = await importZipToProject({ zipPath: "Stems.zip", projectPath: join(folder, "Missing") });
	expect(missing).toMatchObject({
		ok: false,
		message: "Projektpfad ungültig oder nicht vorhanden.",
		report: null,
	});
});
