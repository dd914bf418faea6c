import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { writeFileSafely } from "./safeFiles.ts";

let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
});

test("writes into a new folder, and replaces a file without changing its mode", () => {
	const path = join(folder, "Show", "show.json");
	writeFileSafely(path, "first");
	chmodSync(path, 0o600);
	writeFileSafely(path, Buffer.from("second"));
	expect(readFileSync(path, "utf8")).toBe("second");
	if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
	expect(readdirSync(join(folder, "Show"))).toEqual(["show.json"]);
});

test("a write that fails throws and leaves nothing behind", () => {
	mkdirSync(join(folder, "taken", "inner"), { recursive: true });
	expect(() => writeFileSafely(join(folder, "taken"), "text")).toThrow();
	expect(readdirSync(folder)).toEqual(["taken"]);
});
