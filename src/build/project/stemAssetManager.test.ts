import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { wordMessage } from "../../core/messages.ts";
import { createSongModel, type StemAssignment } from "../../core/project/songModel.ts";
import {
	type LeftOutAsset,
	placeStemAssets,
	sanitizeSongFolderName,
	sanitizeStemFileName,
} from "./stemAssetManager.ts";

const STEMS = "Samples/Imported/Stems";
let root = "";
let projectPath = "";
beforeEach(() => {
	root = temporaryFolder(onTestFinished);
	projectPath = join(root, "Tour");
});

/** A stem whose file holds its own name. */
function stem(fileName: string, values: Partial<StemAssignment> = {}): StemAssignment {
	const filePath = join(root, fileName);
	writeFileSync(filePath, wavFile({ data: Buffer.alloc(4800, fileName) }));
	return assignStem(filePath, values);
}

const place = (...stemAssignments: StemAssignment[]) =>
	placeStemAssets(projectPath, [
		createSongModel({ id: "song1", name: "Don't Stop (Live)", stemAssignments }),
	]);

test.each<[string, string | null, string]>([
	["where the plan says", `${STEMS}/01_Home/Drums.wav`, "01_Home/Drums.wav"],
	[
		"also with another system's slashes",
		"\\Samples\\Imported\\Stems\\01_Home\\Drums.wav",
		"01_Home/Drums.wav",
	],
	["in its song's folder without a plan", null, "01_Dont_Stop_Live/drum_kit.wav"],
	["and with one that leaves the stems", `${STEMS}/../../../../Drums.wav`, "01_Dont_Stop_Live/drum_kit.wav"],
])("a stem goes %s", (_, targetFilePath, expected) => {
	const drums = stem("Drum Kit.wav", { targetFilePath, targetTrackName: "Drums 1" });
	const { copiedAssets, copies, missingSourceFiles } = place(drums);
	const targetPath = join(projectPath, STEMS, expected);
	expect(readFileSync(targetPath)).toEqual(readFileSync(drums.filePath));
	expect(copiedAssets).toMatchObject([{ targetPath, targetTrack: "Drums 1", status: "copied" }]);
	expect(copies.get(drums.id)).toMatchObject({
		relativePath: `${STEMS}/${expected}`,
		audio: { path: drums.filePath, readable: true },
	});
	expect(missingSourceFiles).toEqual([]);
});

test("no stem replaces another, be it of this export or of the last one", () => {
	const targetFilePath = `${STEMS}/01_Home/Drums.wav`;
	const stems = [stem("Kick.wav", { targetFilePath }), stem("Snare.wav", { targetFilePath })];
	const { conflicts } = place(...stems);
	expect(conflicts).toMatchObject([{ preferredFileName: "Drums.wav", resolvedFileName: "Drums__1.wav" }]);
	place(...stems);
	const files = ["Drums.wav", "Drums__1.wav", "Drums__2.wav", "Drums__3.wav"];
	expect(readdirSync(join(projectPath, STEMS, "01_Home"))).toEqual(files);
	const contents = files.map((file) => readFileSync(join(projectPath, STEMS, "01_Home", file), "latin1"));
	expect(contents.map((content) => /Kick|Snare/.exec(content)?.[0])).toEqual([
		"Kick",
		"Snare",
		"Kick",
		"Snare",
	]);
});

test("every stem without a copy is named, and the others still come", () => {
	const folder = join(root, "folder.mp3");
	mkdirSync(folder);
	const empty = join(root, "empty.wav");
	writeFileSync(empty, wavFile());
	const placement = place(
		stem("Click.wav", { assignedStemSlot: "Ignore", filePath: join(root, "gone.wav") }),
		stem("Bass.wav", { filePath: join(root, "gone.wav") }),
		stem("Keys.wav", { filePath: "" }),
		stem("Vox.wav", { filePath: empty }),
		stem("Pad.mp3", { filePath: folder }),
		stem("Drums.wav"),
	);
	const reasonOf = ({ reason }: LeftOutAsset) => wordMessage(reason, "de");
	expect(placement.skippedAssets.map(reasonOf)).toEqual(["Ignore-Stem übersprungen: Click.wav"]);
	expect(placement.missingSourceFiles.map(reasonOf)).toEqual([
		"Quelldatei fehlt: Bass.wav",
		"Quelldatei fehlt: Keys.wav",
		"Quelldatei nicht lesbar: Vox.wav",
		"Quelldatei nicht lesbar: Pad.mp3",
	]);
	expect(placement.copiedAssets.map(({ status }) => status)).toEqual([
		"missing_source",
		"missing_source",
		"missing_source",
		"missing_source",
		"copied",
	]);
	expect(placement.copies.size).toBe(1);
});

test("a copy that cannot be written ends the export, names the stem and gives the room back", () => {
	const targetFilePath = `${STEMS}/${"x".repeat(300)}.wav`;
	const cores = availableParallelism();
	const others = Array.from({ length: 2 * cores }, (_, index) => stem(`${index}.wav`));
	expect(() => place(...others, stem("Drums.wav", { targetFilePath }))).toThrow(
		/^ENAMETOOLONG: .*Drums\.wav/,
	);
	// Each of the other cores was at one more copy.
	expect(readdirSync(join(projectPath, STEMS, "01_Dont_Stop_Live")).length).toBeLessThan(cores);
});

test("songs and files get names that every system takes", () => {
	expect(["Don't Stop (Live)", "夜に駆ける"].map(sanitizeSongFolderName)).toEqual([
		"Dont_Stop_Live",
		"Unknown_Song",
	]);
	const names = ["Lead Vox - Final_02.WAV", "Bäss (Live).aiff", "Guitar", "...wav", "CON.wav"];
	expect(names.map(sanitizeStemFileName)).toEqual([
		"lead_vox_final_02.wav",
		"bass_live.aiff",
		"guitar.wav",
		"stem.wav",
		"_con.wav",
	]);
	place();
	expect(existsSync(join(projectPath, STEMS, "01_Dont_Stop_Live"))).toBe(true);
});
