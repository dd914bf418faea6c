/*
 * Runs the launcher's requests against a real temporary project, with an openPath that records
 * each path instead of opening it. The handlers are registered once, so the tests share the desk,
 * the project and the list of opened paths. They cover the status each kind of set gets, which of
 * two sets counts as the project's, and which folders may be opened.
 */
import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test } from "vitest";
import { createRequestDesk } from "../../../test/requestDesk.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { requests } from "../bridge.ts";
import { openStatus, registerSetLauncher } from "./setLauncher.ts";

const desk = createRequestDesk();
const opened: string[] = [];
registerSetLauncher({
	...desk,
	// An empty text means that the path was opened; other text is the reason why it was not.
	async openPath(path) {
		opened.push(path);
		return path.endsWith("Broken.als") ? "No application opens it." : "";
	},
});
beforeEach(() => {
	// Emptied in place, because openPath keeps pushing to this same array.
	opened.length = 0;
});

const project = temporaryFolder(afterAll);
mkdirSync(join(project, "GigLoom"));
for (const name of ["Tour.ALS", "Broken.als", "Tour.sh", "GigLoom/project.gigloom.json"]) {
	writeFileSync(join(project, name), "{}");
}

test.each([
	["Tour.ALS", "open_requested", ["Tour.ALS"]],
	["Broken.als", "failed_to_open", ["Broken.als", ""]],
	["Gone.als", "missing_file", [""]],
	["Tour.sh", "invalid_file_type", [""]],
])("%s: %s; without a set the project's folder is opened", async (name, status, paths) => {
	const projectAlsPath = join(project, name);
	const answer = await desk.ask(requests.openAbletonSet, { projectAlsPath, projectPath: project });
	expect(answer).toMatchObject({ status, ok: status === "open_requested", path: projectAlsPath });
	// Joining an empty name gives the project itself, so "" in the table stands for its folder:
	// Broken.als is tried first, then the folder.
	expect(opened).toEqual(paths.map((path) => join(project, path)));
	expect(await desk.ask(openStatus, {})).toEqual(answer);
});

test.each([
	["Tour.ALS", "Broken.als"],
	["Broken.als", "Tour.ALS"],
])("of several sets, the newest is the project's: %s", async (newest, older) => {
	// The times are in seconds, so the files differ by 1000 ms. Running both orders shows that
	// neither the name nor the folder's listing decides.
	utimesSync(join(project, older), 1, 1);
	utimesSync(join(project, newest), 2, 2);
	const path = await desk.ask(requests.findProjectSet, { projectPath: project });
	expect(path).toBe(join(project, newest));
});

test("only a project's folder is opened, nothing else that has a path", async () => {
	expect(await desk.ask(requests.revealProjectFolder, { projectPath: project })).toMatchObject({ ok: true });
	for (const projectPath of ["", join(project, "Tour.sh"), tmpdir()]) {
		const answer = await desk.ask(requests.revealProjectFolder, { projectPath });
		expect(answer).toMatchObject({ ok: false, status: "failed_to_open" });
	}
	expect(opened).toEqual([project]);
});
