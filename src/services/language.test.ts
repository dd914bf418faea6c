import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";

let folder: string;
beforeEach(() => {
	folder = temporaryFolder(onTestFinished);
});

const file = () => join(folder, "gigloom-language.json");

/** The service as a fresh start of the application has it. */
async function start(userData: string) {
	vi.resetModules();
	const { setApplicationFolders } = await import("./applicationPaths.ts");
	setApplicationFolders({ userData, documents: folder });
	return import("./language.ts");
}

test.each([
	['{"language":"de"}', "de"],
	['{"language":"DE"}', "en"],
	["null", "en"],
	["{", "en"],
])("a stored %s opens in %s", async (text, language) => {
	writeFileSync(file(), text);
	const { getLanguage } = await start(folder);
	expect(getLanguage()).toBe(language);
});

test("a choice is stored, and holds until the end even where it cannot be", async () => {
	const first = await start(folder);
	expect(first.getLanguage()).toBe("en");
	expect(readdirSync(folder)).toEqual([]);
	expect(first.setLanguage("de")).toBe("de");
	expect(JSON.parse(readFileSync(file(), "utf8"))).toEqual({ language: "de" });

	const unwritable = await start(file());
	expect(unwritable.setLanguage("de")).toBe("de");
	expect(unwritable.getLanguage()).toBe("de");
	expect(unwritable.setLanguage("fr")).toBe("en");
});
