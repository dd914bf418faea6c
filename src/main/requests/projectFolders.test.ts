import {
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	symlinkSync,
	writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { writeExportedFiles } from "../../build/project/exportedFiles.ts";
import { findStemPaths } from "../../build/project/keptCopies.ts";
import { requests } from "../bridge.ts";
import { buildInProject, registerProjectFolderRequests } from "./projectFolders.ts";

const desk = createRequestDesk();
registerProjectFolderRequests(desk);

let shows: string;
let project: string;
let file: string;
beforeEach(() => {
	shows = temporaryFolder(onTestFinished);
	project = join(shows, "Tour");
	file = join(project, "GigLoom", "project.gigloom.json");
});

const create = (projectName: string, parentFolder = shows) =>
	desk.ask(requests.createNewProject, { projectName, parentFolder });
const save = (content: object) => desk.ask(requests.saveProject, { projectPath: project, project: content });
const open = (path: string) => desk.ask(requests.openProjectAtPath, path);
const snapshot = (name: string) => ({ kind: "gigloom-project", name, songs: [] });

function writeProjectFile(text: string): void {
	mkdirSync(join(project, "GigLoom"), { recursive: true });
	writeFileSync(file, text);
}

describe("a new project", () => {
	test("gets a folder that reopens as the same project", async () => {
		const created = await create(" Tour ");
		expect(created).toMatchObject({ ok: true, projectPath: project, project: { name: "Tour" } });
		expect(readdirSync(project)).toEqual([
			"Ableton Project Info",
			"Backups",
			"Exports",
			"GigLoom",
			"Samples",
		]);
		const opened = await open(project);
		expect(opened).toMatchObject({ ok: true, path: file, raw: created.ok && created.project });
		expect(await open(file)).toEqual(opened);
	});

	test("never takes the place of another one", async () => {
		await create("Tour");
		await save(snapshot("Tour"));
		const before = readFileSync(file);
		expect(await create("Tour")).toMatchObject({ ok: false, existingProjectPath: project });
		expect(readFileSync(file)).toEqual(before);
	});

	test.each([
		["../../AC/DC", "_.._AC_DC"],
		["..", "Untitled"],
		["CON", "_CON"],
	])("called %s stays in its parent folder", async (name, folder) => {
		expect(await create(name)).toMatchObject({ ok: true, projectPath: join(shows, folder) });
	});

	test.each([
		["  ", undefined, "Projektname fehlt."],
		["Tour", "", "Speicherort fehlt."],
		["Tour", "shows", "Speicherort fehlt."],
		["Tour", "/", "Projekt konnte nicht erstellt werden."],
	])('called "%s" in %s is refused', async (name, parent, message) => {
		expect(await create(name, parent)).toMatchObject({ ok: false, message });
	});
});

describe("a project that goes on in another folder", () => {
	const UNPACKED = "GigLoom/tmp/zip-imports/zip_1/Bass.wav";
	const COPY = "Samples/Imported/Stems/01_Home/Drums.wav";
	const from = () => ({
		projectPath: project,
		stemPaths: [join(project, UNPACKED), "/unplugged/Drums.wav", join(shows, "Keys.wav")],
	});
	beforeEach(async () => {
		await create("Tour");
		for (const path of [join(project, UNPACKED), join(project, COPY), join(shows, "Keys.wav")]) {
			mkdirSync(dirname(path), { recursive: true });
			writeFileSync(path, basename(path));
		}
		const version = { size: 1, modifiedMs: 1, changedMs: 1, fileNumber: "1" };
		const copy = {
			path: COPY,
			version,
			sourcePath: "/unplugged/Drums.wav",
			sourceVersion: version,
			audio: null,
		};
		writeExportedFiles(project, { set: "Tour.als", setDigest: null, copies: [copy], unfinished: [] });
	});
	const audioIn = (path: string) =>
		readdirSync(path, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".wav"));

	test("takes along what lies in the old one alone, also when that was chosen as its place", async () => {
		const request = { projectName: "Winter", parentFolder: join(project, "Exports"), from: from() };
		const created = await desk.ask(requests.createNewProject, request);
		const winter = join(shows, "Winter");
		expect(created).toMatchObject({ ok: true, projectPath: winter });
		expect(audioIn(winter).sort()).toEqual([UNPACKED, COPY]);
		rmSync(project, { recursive: true });
		const places = await findStemPaths(winter, from().stemPaths);
		expect(places.map((path) => readFileSync(path, "utf8"))).toEqual(["Bass.wav", "Drums.wav", "Keys.wav"]);
	});

	test("replaces no stem that its new folder holds", async () => {
		const copy = join(shows, "Winter", COPY);
		mkdirSync(dirname(copy), { recursive: true });
		writeFileSync(copy, "of last winter");
		await desk.ask(requests.createNewProject, { projectName: "Winter", parentFolder: shows, from: from() });
		expect(readFileSync(copy, "utf8")).toBe("of last winter");
		const [path = ""] = await findStemPaths(join(shows, "Winter"), ["/unplugged/Drums.wav"]);
		expect(readFileSync(path, "utf8")).toBe("Drums.wav");
	});

	test("leaves a folder behind that nobody can read any more", async () => {
		rmSync(project, { recursive: true });
		writeFileSync(project, "no folder");
		const request = { projectName: "Winter", parentFolder: shows, from: from() };
		expect(await desk.ask(requests.createNewProject, request)).toMatchObject({ ok: true });
	});

	test("is not made when something of it cannot be copied", async () => {
		const winter = join(shows, "Winter");
		mkdirSync(join(winter, "GigLoom"), { recursive: true });
		writeFileSync(join(winter, "GigLoom", "tmp"), "no folder");
		const request = { projectName: "Winter", parentFolder: shows, from: from() };
		expect(await desk.ask(requests.createNewProject, request)).toMatchObject({
			ok: false,
			error: expect.stringContaining("tmp"),
		});
		expect(audioIn(winter)).toEqual([]);
		expect(await open(winter)).toMatchObject({ ok: false });
	});
});

test.each([
	["a new project", () => create("Tour")],
	["a save", () => save(snapshot("Tour"))],
])("%s keeps a damaged project file under another name", async (_, write) => {
	const damaged = '{"kind":"gigloom-project","songs":[{"na';
	writeProjectFile(damaged);
	expect(await open(project)).toMatchObject({ ok: false, canceled: false });
	expect(await write()).toMatchObject({ ok: true });
	expect(await open(project)).toMatchObject({ ok: true });
	const kept = readdirSync(join(project, "GigLoom")).filter((name) => name.includes("corrupt"));
	expect(kept.map((name) => readFileSync(join(project, "GigLoom", name), "utf8"))).toEqual([damaged]);
});

test("a project whose folder was renamed is not split in two", async () => {
	await create("Tour");
	renameSync(project, `${project} 2026`);
	expect(await save(snapshot("Tour"))).toMatchObject({ ok: false, error: expect.stringContaining(project) });
	expect(readdirSync(shows)).toEqual(["Tour 2026"]);
	renameSync(`${project} 2026`, project);
	expect(await save(snapshot("Tour"))).toMatchObject({ ok: true });
});

test("a project from a newer version is neither opened nor replaced", async () => {
	const newer = JSON.stringify({ ...snapshot("Tour"), schemaVersion: 2, songs: "in another form" });
	writeProjectFile(newer);
	const message = expect.stringContaining("newer version");
	expect(await open(project)).toMatchObject({ ok: false, error: message });
	expect(await create("Tour")).toMatchObject({ ok: false, existingProjectPath: project });
	expect(await save(snapshot("Tour"))).toMatchObject({ ok: false, error: message });
	expect(readdirSync(join(project, "GigLoom"))).toEqual(["project.gigloom.json"]);
	expect(readFileSync(file, "utf8")).toBe(newer);
});

test("a project is chosen by its folder or its file, or not at all", async () => {
	writeProjectFile(JSON.stringify(snapshot("Tour")));
	for (const choice of [project, file]) {
		desk.choices.push([choice]);
		expect(await desk.ask(requests.openExistingProject, undefined)).toMatchObject({ ok: true, path: file });
	}
	expect(await desk.ask(requests.openExistingProject, undefined)).toMatchObject({ canceled: true });
});

test("what others save in a synced folder is kept, in one file for each time that the project was opened", async () => {
	await create("Tour");
	const saveAt = (savedAt: string) => save({ ...snapshot("Mine"), savedAt });
	const othersSave = (name: string) => writeProjectFile(JSON.stringify({ ...snapshot(name), savedAt: name }));
	const kept = () =>
		readdirSync(dirname(file))
			.filter((name) => name.includes("elsewhere"))
			.map((name) => JSON.parse(readFileSync(join(dirname(file), name), "utf8")).name);
	expect(await saveAt("1")).toMatchObject({ ok: true, othersWorkAt: null });
	expect(await saveAt("2")).toMatchObject({ ok: true, othersWorkAt: null });
	othersSave("Anna's");
	const othersWorkAt = join(dirname(file), "project.saved-elsewhere.json");
	// Projects from others can hold links to files that are not there yet.
	symlinkSync(join(shows, "start file"), othersWorkAt);
	expect(await saveAt("3")).toMatchObject({ ok: true, othersWorkAt });
	expect(readdirSync(shows)).toEqual(["Tour"]);
	expect(kept()).toEqual(["Anna's"]);
	othersSave("Anna's later");
	expect(await saveAt("4")).toMatchObject({ ok: true, othersWorkAt });
	expect(kept()).toEqual(["Anna's later"]);
	expect(await open(project)).toMatchObject({ raw: { name: "Mine" } });
	othersSave("Ben's");
	await saveAt("5");
	expect(kept().sort()).toEqual(["Anna's later", "Ben's"]);
});

test("a project that is open in two tabs loses the work of neither", async () => {
	const saveIn = (tab: string, name: string) => {
		const content = { ...snapshot(name), savedAt: name };
		return desk.ask(requests.saveProject, { projectPath: project, project: content }, tab);
	};
	writeProjectFile(JSON.stringify(snapshot("Tour")));
	for (const tab of ["1", "2"]) await desk.ask(requests.openProjectAtPath, project, tab);
	expect(await saveIn("1", "Monitors")).toMatchObject({ othersWorkAt: null });
	const { othersWorkAt } = { othersWorkAt: null, ...(await saveIn("2", "Lights")) };
	expect(readFileSync(othersWorkAt ?? "", "utf8")).toContain("Monitors");
});

test("a project whose own folder is a link is neither opened, saved nor built, and the message says why", async () => {
	writeProjectFile(JSON.stringify(snapshot("Tour")));
	const elsewhere = join(shows, "Elsewhere");
	renameSync(join(project, "GigLoom"), elsewhere);
	symlinkSync(elsewhere, join(project, "GigLoom"));
	const error = expect.stringContaining("is a link");
	for (const path of [project, file]) expect(await open(path)).toMatchObject({ ok: false, error });
	expect(await save(snapshot("Winter"))).toMatchObject({ ok: false, error });
	expect(await create("Tour")).toMatchObject({ ok: false, error });
	await expect(buildInProject(project, () => {})).rejects.toThrow("is a link");
	expect(readdirSync(elsewhere)).toEqual(["project.gigloom.json"]);
	expect(readFileSync(join(elsewhere, "project.gigloom.json"), "utf8")).toContain("Tour");
});

test("only a full path is saved to", async () => {
	const answer = await desk.ask(requests.saveProject, { projectPath: "Tour", project: snapshot("Tour") });
	expect(answer).toMatchObject({ ok: false, reason: "missing_input" });
});

describe("while a build runs", () => {
	test("no other project is opened or made, and no other build begins", async () => {
		writeProjectFile(JSON.stringify(snapshot("Tour")));
		await buildInProject(project, async () => {
			const message = "An export is still running. Please wait until it has finished.";
			desk.choices.push([project]);
			expect(await open(project)).toMatchObject({ ok: false, message });
			expect(await desk.ask(requests.openExistingProject, undefined)).toMatchObject({ ok: false, message });
			expect(await create("Winter")).toMatchObject({ ok: false, message });
			await expect(buildInProject(project, () => {})).rejects.toThrow(message);
		});
		expect(readdirSync(shows)).toEqual(["Tour"]);
		expect(await open(project)).toMatchObject({ ok: true });
	});

	test("it writes in a project's folder alone", async () => {
		await expect(buildInProject(shows, () => {})).rejects.toThrow(shows);
	});
});
