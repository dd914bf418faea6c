import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { classifyOpenPath, extractPathsFromArgv } from "./openedPaths.ts";

const folder = temporaryFolder(afterAll);

for (const file of [
	"Summer/GigLoom/project.gigloom.json",
	"Summer/project.gigloom.json",
	"Old/project.gigloom.json",
	"MY PROJECT.GIGLOOM.JSON",
	"Stems.ZIP",
	"Empty/notes.txt",
]) {
	mkdirSync(dirname(join(folder, file)), { recursive: true });
	writeFileSync(join(folder, file), "{}");
}

test.each([
	["Summer", "project", "Summer/GigLoom/project.gigloom.json"],
	["Old", "project", "Old/project.gigloom.json"],
	["MY PROJECT.GIGLOOM.JSON ", "project", "MY PROJECT.GIGLOOM.JSON"],
	["Stems.ZIP", "zip"],
	["Empty", "unsupported"],
	["Empty/notes.txt", "unsupported"],
	["Gone", "missing"],
])("%s is %s", (path, kind, jsonPath?: string) => {
	const expected = { kind, path: join(folder, path.trim()) };
	expect(classifyOpenPath(join(folder, path))).toEqual(
		jsonPath ? { ...expected, jsonPath: join(folder, jsonPath) } : expected,
	);
});

test("a second start hands over its paths alone", () => {
	expect(extractPathsFromArgv(["/opt/gigloom", "--inspect", ".", "", " /shows/Summer "])).toEqual([
		"/shows/Summer",
	]);
});
