import {
	chmodSync,
	constants,
	copyFileSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	statSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { pretendSystem } from "../../test/pretendSystem.ts";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { copySafely, writeFileSafely } from "./safeFiles.ts";

vi.mock("node:fs", { spy: true });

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

test("waits on Windows for a virus scanner that holds the old file, and for nothing else", () => {
	const path = join(folder, "show.als");
	writeFileSafely(path, "old");
	const refuse = (code: string) =>
		vi.mocked(renameSync).mockImplementationOnce(() => {
			throw new Error(`${code}: refused, rename`);
		});
	refuse("EPERM");
	expect(() => writeFileSafely(path, "new")).toThrow("EPERM");
	pretendSystem("win32", onTestFinished);
	refuse("ENOSPC");
	expect(() => writeFileSafely(path, "new")).toThrow("ENOSPC");
	expect(readFileSync(path, "utf8")).toBe("old");
	for (const code of ["EPERM", "EACCES", "EBUSY"]) refuse(code);
	writeFileSafely(path, "new");
	expect(readFileSync(path, "utf8")).toBe("new");
	refuse("EPERM");
	const clock = vi.spyOn(Date, "now").mockReturnValueOnce(0).mockReturnValueOnce(10_000);
	onTestFinished(() => clock.mockRestore());
	expect(() => writeFileSafely(path, "late")).toThrow(/^EBUSY: .* '.*show\.als'$/);
	expect(readdirSync(folder)).toEqual(["show.als"]);
});

test("a drive that keeps no permissions takes files and copies all the same", () => {
	const path = join(folder, "show.json");
	const copy = join(folder, "copy.json");
	writeFileSafely(path, "first");
	const refuse = () => {
		throw new Error("EPERM: operation not permitted");
	};
	vi.mocked(chmodSync).mockImplementationOnce(refuse);
	writeFileSafely(path, "second");
	vi.mocked(copyFileSync).mockImplementationOnce(refuse).mockImplementationOnce(refuse);
	copySafely(path, copy, constants.COPYFILE_EXCL);
	expect(readFileSync(copy, "utf8")).toBe("second");
	writeFileSafely(path, "third");
	expect(() => copySafely(path, copy, constants.COPYFILE_EXCL)).toThrow("EEXIST");
	expect(readFileSync(copy, "utf8")).toBe("second");
});
