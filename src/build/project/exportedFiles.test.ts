import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { packAlsXml } from "../../live-set/setFile.ts";
import { removeUnfinishedFiles, writeExportedFiles } from "./exportedFiles.ts";

const STEMS = "Samples/Imported/Stems/01_Über & unter";
const TEMPORARY = ".0b0e1c60-0d2f-4f2c-9d0e-0a6f3c1d2e4f.tmp";
let projectPath = "";
beforeEach(() => {
	projectPath = join(temporaryFolder(onTestFinished), "Tour");
});

function write(relativePath: string, content: string | Uint8Array = ""): void {
	const path = join(projectPath, relativePath);
	mkdirSync(dirname(path), { recursive: true });
	writeFileSync(path, content);
}

const setWith = (sample: string) =>
	packAlsXml(`<FileRef><RelativePath Value="${sample.replace("&", "&amp;")}" /></FileRef>`);

test("what an export left unfinished goes, but for copies that a set plays, and for what is not its own", () => {
	for (const name of ["Played.wav", "Unplayed.wav", "Older.wav"]) write(`${STEMS}/${name}`);
	write("../Elsewhere.wav");
	write("Saved in Live.als", setWith(`${STEMS}/Played.wav`));
	for (const folder of [".", STEMS, "GigLoom", "GigLoom/.build/plans"]) write(`${folder}/${TEMPORARY}`);
	const unfinished = [
		`${STEMS}/Played.wav`,
		`${STEMS}/Unplayed.wav`,
		`${STEMS}/../../../../../Elsewhere.wav`,
	];
	writeExportedFiles(projectPath, { set: null, setDigest: null, copies: [], unfinished });

	removeUnfinishedFiles(projectPath);
	expect(readdirSync(join(projectPath, STEMS)).sort()).toEqual(["Older.wav", "Played.wav"]);
	expect(existsSync(join(projectPath, "../Elsewhere.wav"))).toBe(true);
	const files = readdirSync(projectPath, { recursive: true, encoding: "utf8" });
	// The window may be saving the project file.
	expect(files.filter((file) => file.endsWith(".tmp"))).toEqual([join("GigLoom", TEMPORARY)]);
});

test("a set that another export may be making stays for a day", () => {
	write(".export-of-another-computer.als");
	write("Tour.als");
	removeUnfinishedFiles(projectPath);
	expect(readdirSync(projectPath)).toHaveLength(2);
	vi.useFakeTimers({ now: Date.now() + 25 * 60 * 60 * 1000 });
	onTestFinished(() => void vi.useRealTimers());
	removeUnfinishedFiles(projectPath);
	expect(readdirSync(projectPath)).toEqual(["Tour.als"]);
});

test("copies stay as long as a set cannot be read, which may play them", () => {
	write(`${STEMS}/Drums.wav`);
	write("Damaged.als", setWith(`${STEMS}/Drums.wav`).subarray(0, 40));
	writeExportedFiles(projectPath, {
		set: null,
		setDigest: null,
		copies: [],
		unfinished: [`${STEMS}/Drums.wav`],
	});
	removeUnfinishedFiles(projectPath);
	expect(existsSync(join(projectPath, STEMS, "Drums.wav"))).toBe(true);
});
