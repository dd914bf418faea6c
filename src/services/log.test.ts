import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { setApplicationFolders } from "./applicationPaths.ts";
import { writeMainLog } from "./log.ts";

let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
	setApplicationFolders({ userData: folder, documents: folder });
});

test("entries follow each other, each with its time, level and data", () => {
	const file = join(folder, "logs", "gigloom.log");
	expect(writeMainLog("info", "[build] started")).toEqual({ ok: true, file });
	writeMainLog("error", "[build] failed", { song: "Über\nuns", code: 1 });
	const time = String.raw`\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z`;
	expect(readFileSync(file, "utf8")).toMatch(
		new RegExp(
			String.raw`^${time} \[info\] \[build\] started \n${time} \[error\] \[build\] failed \{"song":"Über\\nuns","code":1\}\n$`,
		),
	);
});

test("a log that cannot be written never breaks its caller", () => {
	writeFileSync(join(folder, "logs"), "a file where the folder should be");
	expect(writeMainLog("error", "lost")).toEqual({ ok: false, error: expect.any(String) });
});
