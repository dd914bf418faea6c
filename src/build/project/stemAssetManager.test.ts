import { execFileSync } from "node:child_process";
import {
	appendFileSync,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	rmSync,
	statSync,
	symlinkSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { wavFile } from "../../../test/audioFiles.ts";
import { assignStem } from "../../../test/stemAssignments.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { wordMessage } from "../../core/messages.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { createSongModel, type StemAssignment } from "../../core/project/songModel.ts";
import { removeUnfinishedFiles } from "./exportedFiles.ts";
import {
	type LeftOutAsset,
	placeStemAssets,
	type StemAssetPlacement,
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
	const stems = ["Kick.wav", "Snare.wav"].map((name) => stem(name, { targetFilePath }));
	const { conflicts } = place(...stems);
	expect(conflicts).toMatchObject([{ preferredFileName: "Drums.wav", resolvedFileName: "Drums__1.wav" }]);
	place(stem("Toms.wav", { targetFilePath }));
	const files = readdirSync(join(projectPath, STEMS, "01_Home"));
	expect(files).toEqual(["Drums.wav", "Drums__1.wav", "Drums__2.wav"]);
	const contents = files.map((file) => readFileSync(join(projectPath, STEMS, "01_Home", file), "latin1"));
	expect(contents.map((content) => /Kick|Snare|Toms/.exec(content)?.[0])).toEqual(["Kick", "Snare", "Toms"]);
});

/** As a project has it that was copied without its times. */
function moveTime(path: string): void {
	utimesSync(path, 1, 1);
}

/** A new bounce is often as long as the last one. */
function bounceAgain(path: string): void {
	writeFileSync(path, wavFile({ data: Buffer.alloc(4800, "New") }));
}

test.each<[string, boolean, string[], (source: string, copy: string) => void]>([
	["is used again", true, [], () => {}],
	["is used again when only times have changed", true, [], (source, copy) => [copy, source].map(moveTime)],
	["stays as it is after a new version of its source", false, [], bounceAgain],
	[
		"stays as it is when somebody has changed it",
		false,
		["stems_may_be_old"],
		(_, copy) => {
			appendFileSync(copy, "louder");
			utimesSync(copy, 2e9, 2e9);
		},
	],
	[
		"stands in for its source when that is gone",
		true,
		["source_missing_copy_plays"],
		(source) => rmSync(source),
	],
	[
		"stands in for its source also when somebody has changed it",
		true,
		["source_missing_copy_plays"],
		(source, copy) => {
			rmSync(source);
			moveTime(copy);
		},
	],
])("a copy %s", (_, isUsed, doubts, change) => {
	const drums = stem("Drums.wav");
	const copyOf = ({ copies }: StemAssetPlacement) => copies.get(drums.id) ?? expect.fail("no copy");
	const first = copyOf(place(drums));
	change(drums.filePath, first.path);
	const content = readFileSync(first.path);
	const placement = place(drums);
	const second = copyOf(placement);
	expect(second.path === first.path).toBe(isUsed);
	expect(second.audio).toMatchObject({ durationSeconds: first.audio.durationSeconds, readable: true });
	expect(readFileSync(first.path).equals(content)).toBe(true);
	expect(placement.missingSourceFiles).toEqual([]);
	for (const { doubtfulAssets } of [placement, place(drums)]) {
		expect(doubtfulAssets.map(({ reason }) => reason.code)).toEqual(doubts);
	}
});

test("an older version that is silent is missed by nobody", () => {
	const spare = stem("Drums.wav", { isSpare: true });
	place(spare);
	rmSync(spare.filePath);
	// The second one never had a copy.
	const { missingSourceFiles, doubtfulAssets } = place(spare, {
		...spare,
		id: "gone",
		filePath: "/Gone.wav",
	});
	expect([missingSourceFiles, doubtfulAssets]).toEqual([[], []]);
});

test("the newest mix plays on every computer, until somebody puts an older one in its place, which is named", () => {
	const drums = assignStem(join(root, "Stems", "Drums.wav"));
	const bounce = (folder: string, mix: string, time: number) => {
		mkdirSync(join(root, folder), { recursive: true });
		const path = join(root, folder, "Drums.wav");
		writeFileSync(path, wavFile({ data: Buffer.alloc(4800, mix) }));
		utimesSync(path, time, time);
	};
	const play = () => {
		const { copies, doubtfulAssets } = place(drums);
		const mix = /May|June|July/.exec(readFileSync(copies.get(drums.id)?.path ?? "", "latin1"))?.[0];
		return [mix, ...doubtfulAssets.map(({ reason }) => reason.code)];
	};
	const changeComputer = (from: string, to: string) => {
		renameSync(join(root, "Stems"), join(root, from));
		renameSync(join(root, to), join(root, "Stems"));
	};
	bounce("Stems", "May", 1000);
	// Copied without its time.
	bounce("Rig", "May", 3000);
	expect(play()).toEqual(["May"]);
	bounce("Stems", "June", 2000);
	expect(play()).toEqual(["June"]);
	changeComputer("Home", "Rig");
	expect(play()).toEqual(["May", "stems_may_be_old"]);
	changeComputer("Rig", "Home");
	expect(play()).toEqual(["June"]);
	changeComputer("Home", "Rig");
	expect(play()).toEqual(["June", "stems_older_copies_play"]);
	bounce("Stems", "May", 1000);
	expect(play()).toEqual(["May", "stems_may_be_old"]);
	expect(play()).toEqual(["May", "stems_may_be_old"]);
	bounce("Stems", "July", 4000);
	expect(play()).toEqual(["July"]);
});

test("a stem that is cut off is still named when another version of the program has unpacked it", () => {
	const bass = stem("Bass.flac");
	const whole = join(root, "Whole.flac");
	execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "anoisesrc=duration=2", whole]);
	writeFileSync(bass.filePath, readFileSync(whole).subarray(0, 50_000));
	const placeBass = () => place(bass).copies.get(bass.id) ?? expect.fail("no copy");
	const { path } = placeBass();
	const record = resolveWritePath(projectPath, "exported-files.json");
	writeFileSync(
		record,
		JSON.stringify({ ...JSON.parse(readFileSync(record, "utf8")), audioReader: "older" }),
	);
	const warnings = expect.arrayContaining(["audio_data_truncated"]);
	expect(placeBass()).toMatchObject({ path, audio: { warnings } });
});

test("a copy is read anew when the record of its audio is damaged", () => {
	const drums = stem("Drums.wav");
	const placeDrums = () => place(drums).copies.get(drums.id) ?? expect.fail("no copy");
	const { path, audio } = placeDrums();
	const record = resolveWritePath(projectPath, "exported-files.json");
	writeFileSync(
		record,
		readFileSync(record, "utf8").replace(/"durationSeconds": ?[\d.]+/, '"durationSeconds": "long"'),
	);
	expect(placeDrums()).toMatchObject({ path, audio: { durationSeconds: audio.durationSeconds } });
});

test("a copy that somebody made longer is read anew once, and plays until its source is back", () => {
	mkdirSync(join(root, "Drive"));
	const drums = stem("Drive/Drums.wav");
	const placeDrums = () => place(drums).copies.get(drums.id) ?? expect.fail("no copy");
	const { path, audio } = placeDrums();
	renameSync(join(root, "Drive"), join(root, "Unplugged"));
	writeFileSync(path, wavFile({ data: Buffer.alloc(9600, "Drums") }));
	const longer = placeDrums();
	expect(longer).toMatchObject({ path, audio: { durationSeconds: 2 * (audio.durationSeconds ?? 0) } });
	expect(placeDrums().contentId).toBe(longer.contentId);
	renameSync(join(root, "Unplugged"), join(root, "Drive"));
	expect(placeDrums().audio.durationSeconds).toBe(audio.durationSeconds);
});

test.each<[string, (one: string, other: string) => void]>([
	[
		"names were swapped",
		(one, other) => {
			renameSync(one, `${one}.tmp`);
			renameSync(other, one);
			renameSync(`${one}.tmp`, other);
		},
	],
	[
		"files were copied over each other, with their times,",
		(one, other) => {
			const [first, second] = [one, other].map((path) => readFileSync(path));
			writeFileSync(one, second ?? "");
			writeFileSync(other, first ?? "");
			for (const path of [one, other]) utimesSync(path, 1, 1);
		},
	],
])("stems whose %s bring their own audio, and back again nothing is copied", (_, swap) => {
	const stems = ["Kick.wav", "Snare.wav"].map((name) => stem(name));
	const [kick = "", snare = ""] = stems.map(({ filePath }) => filePath);
	const files = () => readdirSync(join(projectPath, STEMS), { recursive: true });
	const playedAudio = () => {
		const { copies } = place(...stems);
		return stems.map(({ id }) => /Kick|Snare/.exec(readFileSync(copies.get(id)?.path ?? "", "latin1"))?.[0]);
	};
	for (const path of [kick, snare]) utimesSync(path, 1, 1);
	expect(playedAudio()).toEqual(["Kick", "Snare"]);
	swap(kick, snare);
	expect(playedAudio()).toEqual(["Snare", "Kick"]);
	const all = files();
	swap(kick, snare);
	expect(playedAudio()).toEqual(["Kick", "Snare"]);
	expect(files()).toEqual(all);
});

test("a compressed stem is unpacked anew, and its copy stays where that holds the same", () => {
	const drums = stem("Drums.wave");
	const placeAgain = (change: (path: string) => void) => {
		change(drums.filePath);
		return place(drums).copies.get(drums.id)?.relativePath;
	};
	const folder = `${STEMS}/01_Dont_Stop_Live`;
	expect([() => {}, moveTime, bounceAgain].map(placeAgain)).toEqual(
		["drums.wav", "drums.wav", "drums__1.wav"].map((name) => `${folder}/${name}`),
	);
	expect(readdirSync(join(projectPath, folder))).toEqual(["drums.wav", "drums__1.wav"]);
});

test("where nothing can unpack a compressed stem, its copy from another computer plays, unless the file changed", () => {
	const drums = stem("Drums.wave");
	const { mtime, size } = statSync(drums.filePath);
	const copy = place(drums).copies.get(drums.id)?.path;
	const placeUnreadable = (time: Date) => {
		writeFileSync(drums.filePath, Buffer.alloc(size));
		utimesSync(drums.filePath, time, time);
		return place(drums).copies.get(drums.id)?.path;
	};
	expect([mtime, new Date(1)].map(placeUnreadable)).toEqual([copy, undefined]);
});

test.each(["wav", "aif", "flac"])(
	"of surround sound in a .%s file, the copy holds the front pair",
	(type) => {
		const frames = Array.from({ length: 4800 }, () => [1, 2, 3, 4, 5, 6]).flat();
		const data = Buffer.from(Int16Array.from(frames).buffer);
		const { filePath: recording } = stem("recording.wav");
		writeFileSync(recording, wavFile({ channels: 6, data }));
		const film = assignStem(join(root, `Film.${type}`));
		execFileSync("ffmpeg", ["-v", "error", "-i", recording, film.filePath]);
		const [first, second] = [place(film), place(film)].map(({ copies }) => copies.get(film.id));
		expect(first?.audio).toMatchObject({ channels: 2, durationSeconds: 0.1, warnings: ["front_pair_only"] });
		expect(second).toEqual(first);
		const played = execFileSync("ffmpeg", ["-v", "error", "-i", first?.path ?? "", "-f", "s16le", "-"]);
		expect(played.toString("hex")).toBe("01000200".repeat(4800));
		// Older versions copied all channels, and left a record of that.
		const record = resolveWritePath(projectPath, "exported-files.json");
		writeFileSync(record, readFileSync(record, "utf8").replace(/"channels": ?2/, '"channels": 6'));
		expect(place(film).copies.get(film.id)?.path).not.toBe(first?.path);
	},
);

test("every stem without a copy is named, and the others still come", () => {
	const folder = join(root, "folder.mp3");
	mkdirSync(folder);
	const empty = join(root, "empty.wav");
	writeFileSync(empty, wavFile());
	const linked = join(root, "Loop.m4a");
	symlinkSync(join(root, "diary.txt"), linked);
	const placement = place(
		stem("Click.wav", { assignedStemSlot: "Ignore", filePath: join(root, "gone.wav") }),
		stem("Bass.wav", { filePath: join(root, "gone.wav") }),
		stem("Keys.wav", { filePath: "" }),
		stem("Vox.wav", { filePath: empty }),
		stem("diary.txt"),
		stem("Loop.wav", { filePath: linked }),
		stem("Pad.mp3", { filePath: folder }),
		stem("Drums.wav"),
	);
	const reasonOf = ({ reason }: LeftOutAsset) => wordMessage(reason, "de");
	expect(placement.skippedAssets.map(reasonOf)).toEqual(["Ignore-Stem übersprungen: Click.wav"]);
	expect(placement.missingSourceFiles.map(reasonOf)).toEqual([
		"Quelldatei fehlt: Bass.wav",
		"Quelldatei fehlt: Keys.wav",
		"Quelldatei nicht lesbar: Vox.wav",
		"Quelldatei nicht lesbar: diary.txt",
		"Quelldatei nicht lesbar: Loop.wav",
		"„Pad.mp3“ fehlt im Set, weil es sich nicht umwandeln ließ. Als Stereo-WAV neu exportieren.",
	]);
	expect(placement.copiedAssets.map(({ status }) => status)).toEqual([
		...Array(6).fill("missing_source"),
		"copied",
	]);
	expect(placement.copies.size).toBe(1);
});

test("a copy that cannot be written ends the export and names the stem, and the others give the room back", () => {
	const targetFilePath = `${STEMS}/${"x".repeat(300)}.wav`;
	const cores = availableParallelism();
	const others = Array.from({ length: 2 * cores }, (_, index) => stem(`${index}.wav`));
	expect(() => place(...others, stem("Drums.wav", { targetFilePath }))).toThrow(
		/^ENAMETOOLONG: .*Drums\.wav/,
	);
	removeUnfinishedFiles(projectPath);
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
