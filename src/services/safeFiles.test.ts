import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writeFileSafely } from "./safeFiles.ts";

let folder: string;
beforeEach(() => {
	folder = mkdtempSync(join(tmpdir(), "gigloom-files-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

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
