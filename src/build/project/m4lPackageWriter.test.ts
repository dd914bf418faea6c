import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { copyM4LCorePackage, REQUIRED_FILES } from "./m4lPackageWriter.ts";

let root = "";
beforeEach(() => {
	root = temporaryFolder(onTestFinished);
});

test("the package comes with its folders; empty files do not, and what is missing is named", () => {
	const sourceRoot = join(root, "core");
	mkdirSync(join(sourceRoot, "patches"), { recursive: true });
	for (const name of [...REQUIRED_FILES, "patches/Core.MAXPAT"]) writeFileSync(join(sourceRoot, name), name);
	writeFileSync(join(sourceRoot, "README.md"), "");
	const partial = copyM4LCorePackage(root, { sourceRoot });
	expect(partial).toMatchObject({
		packageStatus: "partial",
		skippedFiles: ["README.md"],
		missingFiles: ["README.md"],
		maxpatStatus: "copied",
		issues: [{ message: "M4L Core Package unvollständig (1 Dateien fehlen)." }, { severity: "warning" }],
	});
	const patch = join(partial.targetRoot, "patches/Core.MAXPAT");
	expect(readFileSync(patch, "utf8")).toBe("patches/Core.MAXPAT");

	writeFileSync(join(sourceRoot, "README.md"), "new");
	expect(copyM4LCorePackage(root, { sourceRoot })).toMatchObject({
		packageStatus: "copied",
		missingFiles: [],
	});
});

test("without a package nothing is made", () => {
	const { packageStatus, missingFiles, targetRoot } = copyM4LCorePackage(root, {
		sourceRoot: join(root, "no"),
	});
	expect([packageStatus, missingFiles]).toEqual(["manual_required", REQUIRED_FILES]);
	expect(existsSync(targetRoot)).toBe(false);
});
