import {
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	statSync,
	symlinkSync,
	writeFileSync,
} from "node:fs";
import { dirname, join, relative } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { sine, Tape } from "../../../test/makeAudio.ts";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { zipFile } from "../../../test/zipFile.ts";
import { writeExportedFiles } from "../../build/project/exportedFiles.ts";
import { setApplicationFolders } from "../../services/applicationPaths.ts";
import { setUserDataDir } from "../../services/settings.ts";
import { appRequests, cuePointsRequests, lightshowRequests, pushes, requests } from "../bridge.ts";
import { startNodeProcess } from "../desktop/browserHost/childProcess.ts";
import { registerCuePointsIpc, registerLightshowIpc } from "./deskExports.ts";
import { registerDeviceLink } from "./deviceLink.ts";
import { registerIpcHandlers } from "./requests.ts";
import { registerMediaProtocol } from "./stemMedia.ts";

const folder = temporaryFolder(afterAll);
setApplicationFolders({ userData: folder, documents: folder });
setUserDataDir(folder);

const desk = createRequestDesk();
registerMediaProtocol({ ...desk, serveMedia() {} });
registerLightshowIpc({ ...desk, version: "1.0.0" });
registerCuePointsIpc({ ...desk, version: "1.0.0" });
registerDeviceLink({ ...desk, pushToAll() {}, onBeforeQuit() {} });
registerIpcHandlers({
	...desk,
	version: "1.0.0",
	quit() {},
	revealFile: async () => "",
	setMenu() {},
	pushToAll() {},
	openPath: async () => "",
	startProcess: startNodeProcess,
	folders: { userData: folder, documents: folder, resources: folder },
});

test("every operation of the page has its answer", () => {
	const operations = [requests, appRequests, lightshowRequests, cuePointsRequests].flatMap(Object.values);
	expect(operations.filter((request) => !desk.answers(request))).toEqual([]);
});

test.each([{ preset: { name: "Club" } }, { name: "Club" }])(
	"a preset is stored as it comes: %j",
	async (given) => {
		expect(await desk.ask(requests.savePreset, given)).toMatchObject({ name: "Club" });
	},
);

test("manifests are JSON files with a full path", async () => {
	const path = join(folder, "plans", "manifest.json");
	expect(await desk.ask(requests.readManifest, { path })).toBeNull();
	expect(await desk.ask(requests.writeManifest, { path, data: { songs: 3 } })).toEqual({ ok: true, path });
	expect(await desk.ask(requests.readManifest, { path })).toEqual({ songs: 3 });

	vi.spyOn(console, "warn").mockReturnValue();
	for (const other of [join(folder, "profile.sh"), relative("", join(folder, "other.json")), ""]) {
		expect(await desk.ask(requests.writeManifest, { path: other, data: {} })).toMatchObject({ ok: false });
		await expect(desk.ask(requests.readManifest, { path: other })).rejects.toThrow("full path");
		expect(existsSync(other)).toBe(false);
	}
	expect(await desk.ask(requests.writeManifest, { path, data: undefined })).toMatchObject({ ok: false });
	expect(JSON.parse(readFileSync(path, "utf8"))).toEqual({ songs: 3 });
});

test("an archive is unpacked into a project alone", async () => {
	const zipPath = join(folder, "Stems.zip");
	writeFileSync(zipPath, zipFile([{ name: "Intro/Drums.wav", data: wavFile() }]));
	const project = { projectName: "Tour", parentFolder: folder };
	const created = await desk.ask(requests.createNewProject, project);
	const tour = created.ok ? created.projectPath : expect.fail(created.message);
	const elsewhere = join(folder, "Elsewhere");
	mkdirSync(elsewhere);
	symlinkSync(elsewhere, join(tour, "GigLoom", "tmp"));
	for (const [projectPath, ok] of [
		["", false],
		[folder, false],
		[tour, true],
	] as const) {
		expect(await desk.ask(requests.importZip, { projectPath, zipPath })).toMatchObject({
			ok,
			canceled: false,
		});
	}
	expect(desk.pushed(pushes.onImportProgress)).toBeGreaterThan(0);
	expect(readdirSync(folder)).not.toContain("GigLoom");
	expect(readdirSync(elsewhere)).toEqual([]);
});

test("stems are heard where they are today, under the names that the project has for them", async () => {
	const created = await desk.ask(requests.createNewProject, { projectName: "Winter", parentFolder: folder });
	const projectPath = created.ok ? created.projectPath : expect.fail(created.message);
	const older = join(folder, "Drums.wav");
	writeFileSync(older, "");
	const places = ["Samples/Imported/Stems/01_Home/Drums.wav", "GigLoom/tmp/zip-imports/zip_1/Bass.wav"];
	for (const place of places) {
		mkdirSync(dirname(join(projectPath, place)), { recursive: true });
		writeFileSync(join(projectPath, place), new Tape(2).add(sine(440, 0.3)).toWav());
	}
	const [path = ""] = places;
	const { size } = statSync(join(projectPath, path));
	const version = { size, modifiedMs: 1, changedMs: 1, fileNumber: "1" };
	const copy = { path, version, sourcePath: "/unplugged/Drums.wav", sourceVersion: version, audio: null };
	writeExportedFiles(projectPath, { set: null, setDigest: null, copies: [copy], unfinished: [] });

	const paths = [copy.sourcePath, "C:\\Old name\\GigLoom\\tmp\\zip-imports\\zip_1\\Bass.wav"];
	for (const path of paths) {
		expect(await desk.ask(requests.getWaveform, { path, projectPath })).not.toBeNull();
	}
	const later = { ...version, modifiedMs: Date.now() * 2, changedMs: Date.now() * 2 };
	const newer = { path, version: later, sourcePath: older, sourceVersion: later, audio: null };
	writeExportedFiles(projectPath, { set: null, setDigest: null, copies: [copy, newer], unfinished: [] });
	const own = { paths: [older, ...places.slice(1).map((place) => join(projectPath, place))], projectPath };
	expect(await desk.ask(requests.lookAtFiles, own)).toEqual(["copied", "copied"]);
	expect(await desk.ask(requests.getWaveform, { path: older, projectPath })).not.toBeNull();

	const registered = { paths: [...paths, "/unplugged/Keys.wav"], projectPath };
	expect(await desk.ask(requests.registerMediaPaths, registered)).toMatchObject({ ok: true, count: 2 });
	expect(await desk.ask(requests.lookAtFiles, registered)).toEqual(["copied", "copied", null]);
	const { results } = await desk.ask(requests.runAudioEngine, { filePaths: paths, projectPath });
	expect(paths.map((path) => results?.[path]?.durationSeconds)).toEqual([2, 2]);
	expect(await desk.ask(requests.premixMaster, { stemPaths: paths, projectPath })).toMatchObject({
		ok: true,
	});
	const stems = paths.map((path) => ({ path, category: "song" as const }));
	const song = { id: "1", name: "Home", durationSeconds: 2, stems, sections: [], hasOwnTimecode: false };
	const request = { project: { songs: [song] }, projectPath, outputDir: folder, options: {} };
	expect(await desk.ask(lightshowRequests.exportBundle, request)).toMatchObject({ ok: true });
	expect(await desk.ask(cuePointsRequests.exportBundle, request)).toMatchObject({
		cuepoints: { songs: [{ songWav: expect.any(String) }] },
	});

	// A new bounce over the copy
	const bounce = new Tape(3).add(sine(440, 0.3)).toWav();
	writeFileSync(join(projectPath, path), bounce);
	const look = { paths: [copy.sourcePath], projectPath };
	expect(await desk.ask(requests.lookAtFiles, look)).toMatchObject([{ fileSizeBytes: bounce.length }]);
	expect(await desk.ask(requests.analyzeAudioHeadersFast, look)).toMatchObject([
		{ path: copy.sourcePath, durationSeconds: 3 },
	]);
});
