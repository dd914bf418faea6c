import { randomUUID } from "node:crypto";
import {
	copyFileSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	renameSync,
	statSync,
	symlinkSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { wavFile } from "../../test/audioFiles.ts";
import { sine, Tape } from "../../test/makeAudio.ts";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { messageOfError } from "../core/messages.ts";
import type { DeskSong, DeskStem } from "../planning/setlist/deskProject.ts";
import { setApplicationFolders } from "../services/applicationPaths.ts";
import { exportCuePointsBundle } from "./cuePoints/cuePointsBundle.ts";
import { runCuePointsExportFlow } from "./cuePoints/cuePointsFlow.ts";
import { prepareCuePointsExportPayload, prepareLightshowExportPayload } from "./exportPayloads.ts";
import { exportLightshowBundleCached } from "./lightshow/lightshowBundle.ts";
import type { TellSong } from "./songMixes.ts";

const folder = temporaryFolder(afterAll);
const bass = join(folder, "Bass.wav");
const broken = join(folder, "Broken.wav");

beforeAll(() => {
	setApplicationFolders({ userData: join(folder, "user data"), documents: folder });
	writeFileSync(bass, new Tape(2, 48000).add(sine(80, 0.2)).toWav());
	writeFileSync(broken, "no audio");
});

function song(name: string, stems: Partial<DeskStem>[], hasOwnTimecode = false): DeskSong {
	const sections = [{ name: "Intro", startSeconds: 0 }];
	return {
		id: name,
		name,
		durationSeconds: 2,
		stems: stems.map((stem) => ({ path: bass, category: "song", ...stem })),
		sections,
		hasOwnTimecode,
	};
}

async function exportLightshow(outputDir: string, songs: DeskSong[], options = {}) {
	const prepared = prepareLightshowExportPayload({ project: { songs }, outputDir, options }, 30, "1.0");
	if (!prepared.ok) return expect.fail(prepared.error);
	return exportLightshowBundleCached({ songs }, outputDir, prepared.payload.options, () => {});
}

async function exportCuePoints(
	outputDir: string,
	songs: DeskSong[],
	options = {},
	onSong: TellSong = () => {},
) {
	const prepared = prepareCuePointsExportPayload({ project: { songs }, outputDir, options }, 30);
	if (!prepared.ok) return expect.fail(prepared.error);
	return runCuePointsExportFlow({ songs }, outputDir, { ...prepared.payload.options, ...options }, onSong);
}

test("both exports deliver every song that they can, and say what became of the others", async () => {
	const songs = [
		song("AC/DC, live", [{}, { path: "/lost.wav", category: "silent" }], true),
		song("Lost", [{ path: broken }]),
		song("Click", [{ category: "technical" }]),
		song("Muted", [{ category: "silent" }, { category: "technical" }]),
		song("Speech", []),
	];
	const { ok, summary, error, songResults } = await exportLightshow(folder, songs, {
		targetSampleRate: 44100,
	});
	expect({ ok, summary, error }).toEqual({
		ok: false,
		summary: { exported: 1, skipped: 3, failed: 1 },
		error: "1 Song(s) konnten nicht exportiert werden — siehe Liste/Info-Datei.",
	});
	expect(songResults.map(({ status, skipReason }) => skipReason ?? status)).toEqual([
		...["exported", "failed", "no_musical_stems", "silent_stems", "empty_slot"],
	]);
	expect(readdirSync(join(folder, "Lightshow/Songs"))).toEqual(["AC_DC, live_01-00-00-00.wav"]);
	expect(readFileSync(join(folder, "Lightshow/Songs/AC_DC, live_01-00-00-00.wav")).readUInt32LE(24)).toBe(
		44100,
	);
	const read = (file: string) => readFileSync(join(folder, file), "utf8").split("\n");
	expect(read("Lightshow/info.csv").slice(1, 3)).toEqual([
		'1,"AC/DC, live",01:00:00:00,01-00-00-00,108000,2.000,"AC_DC, live_01-00-00-00.wav",true,,exported',
		expect.stringMatching(/^2,Lost,02:00:00:00,.*,false,.*Broken\.wav.*,failed$/),
	]);
	expect(read("Lightshow/info.txt")).toEqual(
		expect.arrayContaining([
			"Audio-Format:       44100 Hz / 24-bit Stereo WAV",
			expect.stringMatching(
				/^\[01\] {2}01:00:00:00 {3}AC\/DC, live .*0:02, 1 Stems, Peak -14\.0 dBFS, eigener Timecode$/,
			),
			expect.stringContaining("ÜBERSPRUNGEN (leerer Slot)"),
			expect.stringContaining("bringt eigenen Timecode mit"),
		]),
	);

	const answer = await exportCuePoints(folder, songs);
	expect(answer.ok).toBe(true);
	expect(answer.cuepoints?.songs.map(({ cueCount, songWav }) => [cueCount, songWav !== null])).toEqual([
		...[
			[1, true],
			[1, false],
			[1, false],
			[1, false],
			[1, false],
		],
	]);
	expect(read("CuePoints/README_CuePoints_Import.txt")).toContain(
		"        01:00:00:00   AC/DC, live   (own timecode in the set)",
	);
	expect(readdirSync(folder).filter((name) => name.startsWith(".gigloom"))).toEqual([]);
});

test("a second export takes the files of the first one with it, and no others", async () => {
	const target = temporaryFolder(onTestFinished);
	const [first, second] = [song("Intro", [{}]), song("Finale", [{}])];
	const exportBoth = async (songs: DeskSong[]) => {
		await exportLightshow(target, songs);
		await exportCuePoints(target, songs);
		const folders = ["Lightshow/Songs", "CuePoints/Songs", "CuePoints/Cues"];
		return folders.map((name) => readdirSync(join(target, name)));
	};
	await exportBoth([first, second]);
	// Its audio stays from before.
	await exportBoth([song("Intro", [{ path: broken }]), second]);
	// Somebody has changed the records, so one file of each is not known any more, and two others are not theirs.
	for (const [record, name, own] of [
		["Lightshow/info.json", "../keep.txt", "Lightshow/keep.txt"],
		["CuePoints/manifest.json", "Mine.wav", "CuePoints/Songs/Mine.wav"],
	] as const) {
		writeFileSync(join(target, own), "");
		const text = readFileSync(join(target, record), "utf8");
		writeFileSync(join(target, record), text.replaceAll("Intro_01-00-00-00.wav", name));
	}
	expect(await exportBoth([second])).toEqual([
		["Finale_01-00-00-00.wav", "Intro_01-00-00-00.wav"],
		["Finale_01-00-00-00.wav", "Intro_01-00-00-00.wav", "Mine.wav"],
		["01_Finale_01-00-00-00.csv"],
	]);
	expect(readdirSync(join(target, "Lightshow"))).toContain("keep.txt");
});

test("what is the user's own, or was changed since, is never lost", async () => {
	const target = temporaryFolder(onTestFinished);
	const at = (path: string) => join(target, "CuePoints", path);
	const backups = () => readdirSync(at("Backups")).map((name) => readFileSync(at(`Backups/${name}`), "utf8"));
	const [intro, speech] = [song("Intro", [{}]), song("Ansage", [])];
	await exportCuePoints(target, [intro, speech]);
	writeFileSync(at("Songs/Ansage_02-00-00-00.wav"), "recorded by the user");
	writeFileSync(at("Cues/01_Intro_01-00-00-00.csv"), "with better cues");
	const { cuepoints } = await exportCuePoints(target, [intro, speech]);
	expect(cuepoints?.backups).toEqual(["Cues/01_Intro_01-00-00-00.csv"]);
	expect(readFileSync(at("Songs/Ansage_02-00-00-00.wav"), "utf8")).toBe("recorded by the user");
	expect(readFileSync(at("Cues/01_Intro_01-00-00-00.csv"), "utf8")).toContain("01:00:00:00,Intro");
	expect(backups()).toEqual(["with better cues"]);

	writeFileSync(at("Songs/Intro_01-00-00-00.wav"), "mastered");
	const failed = await exportCuePoints(target, [song("Intro", [{ path: broken }]), speech]);
	expect(failed.lightshow?.backups).toEqual([]);
	expect(readFileSync(at("Songs/Intro_01-00-00-00.wav"), "utf8")).toBe("mastered");
	const { lightshow } = await exportCuePoints(target, [song("Other", [{}]), song("Ansage", [{}])]);
	expect(lightshow?.backups).toEqual(["Songs/Intro_01-00-00-00.wav", "Songs/Ansage_02-00-00-00.wav"]);
	expect(readdirSync(at("Songs"))).toEqual(["Ansage_02-00-00-00.wav", "Other_01-00-00-00.wav"]);
	expect(backups().toSorted()).toEqual(["mastered", "recorded by the user", "with better cues"]);

	await exportCuePoints(target, [song("other", [{}])]);
	expect(readdirSync(at("Songs"))).toEqual(["other_01-00-00-00.wav"]);
});

test.each([
	["when the clocks have changed", 1],
	["when they were copied without their times", 50],
])("files on a stick are still the export's %s", async (_, hours) => {
	const target = temporaryFolder(onTestFinished);
	await exportLightshow(target, [song("Intro", [{}])]);
	const path = join(target, "Lightshow/Songs/Intro_01-00-00-00.wav");
	const before = statSync(path).mtimeMs / 1000 - 3600 * hours;
	utimesSync(path, before, before);
	expect((await exportLightshow(target, [song("Intro", [{}])])).backups).toEqual([]);
});

test.each(["CuePoints", "CuePoints/Songs", "CuePoints/Cues"])(
	"nothing changes behind a link in the place of %s, and the user hears of it",
	async (place) => {
		const target = temporaryFolder(onTestFinished);
		const elsewhere = temporaryFolder(onTestFinished);
		await exportCuePoints(target, [song("Intro", [{}])]);
		const folder = join(target, place);
		renameSync(folder, join(elsewhere, "Own"));
		symlinkSync(join(elsewhere, "Own"), folder);
		const files = () => readdirSync(elsewhere, { recursive: true });
		const before = files();
		const { ok, error } = await exportCuePoints(target, [song("Finale", [{}])]);
		expect(ok).toBe(false);
		expect(messageOfError(error ?? "")).toMatchObject({
			code: "disk_linked",
			values: { file: basename(place) },
		});
		expect(files()).toEqual(before);
	},
);

test("what tells of the songs can be the user's, too", async () => {
	const target = temporaryFolder(onTestFinished);
	const lists = ["Lightshow/info.txt", "Lightshow/info.csv", "CuePoints/README_CuePoints_Import.txt"];
	const records = ["Lightshow/info.json", "CuePoints/manifest.json"];
	const exportBoth = async () => {
		await exportLightshow(target, [song("Intro", [])]);
		await exportCuePoints(target, [song("Intro", [])]);
	};
	const backups = () => {
		return ["Lightshow", "CuePoints"].flatMap((name) => {
			const folder = join(target, name, "Backups");
			return readdirSync(folder).map((file) => readFileSync(join(folder, file), "utf8"));
		});
	};
	for (const name of ["Lightshow", "CuePoints"]) mkdirSync(join(target, name));
	for (const path of [...lists, ...records])
		writeFileSync(join(target, path), `"${path} of another program"`);
	await exportBoth();
	await exportBoth();
	expect(backups()).toHaveLength(5);
	for (const path of lists) writeFileSync(join(target, path), "with the operator's notes");
	await exportBoth();
	expect(backups().filter((text) => text === "with the operator's notes")).toHaveLength(3);
});

test("the files of an export that noted no sizes make room for the next one", async () => {
	const target = temporaryFolder(onTestFinished);
	await exportLightshow(target, [song("Intro", [{}]), song("Ansage", [])]);
	const record = join(target, "Lightshow/info.json");
	writeFileSync(record, JSON.stringify({ ...JSON.parse(readFileSync(record, "utf8")), files: undefined }));
	writeFileSync(join(target, "Lightshow/Songs/Ansage_02-00-00-00.wav"), "recorded by the user");
	await exportLightshow(target, [song("Other", [{}])]);
	const backups = readdirSync(join(target, "Lightshow/Backups"));
	expect(backups.filter((name) => name.endsWith(".wav"))).toEqual([]);
	const songs = ["Ansage_02-00-00-00.wav", "Other_01-00-00-00.wav"];
	expect(readdirSync(join(target, "Lightshow/Songs"))).toEqual(songs);
});

test("a stem that is gone or damaged does not cost its song the others, and can be back tomorrow", async () => {
	const target = temporaryFolder(onTestFinished);
	const [gone, damaged] = [join(target, "Gone.wav"), join(target, "Damaged.wav")];
	const samples = new Float32Array(6 * 48000).fill(1e9, 5 * 48000);
	writeFileSync(damaged, wavFile({ encoding: 3, bitDepth: 32, data: new Uint8Array(samples.buffer) }));
	const cutOff = join(target, "Cut.wav");
	writeFileSync(cutOff, readFileSync(bass).subarray(0, 96000));
	const songs = [song("Intro", [{ path: gone }, {}, { path: damaged }, { path: cutOff }])];
	const exportFaults = async () => {
		const { ok, songResults, warnings } = await exportLightshow(target, songs);
		const [{ mixMeta, faults } = expect.fail()] = songResults;
		return { ok, stems: mixMeta?.stems?.length, faults, warnings };
	};
	const unreadable = { code: "source_unreadable", values: { file: "Damaged.wav" } };
	const truncated = { code: "stem_truncated", values: { file: "Cut.wav" } };
	expect(await exportFaults()).toEqual({
		ok: true,
		stems: 2,
		faults: [{ code: "source_missing", values: { file: "Gone.wav" } }, unreadable, truncated],
		warnings: [
			"Song „Intro“: Quelldatei fehlt: Gone.wav",
			"Song „Intro“: Quelldatei nicht lesbar: Damaged.wav",
			"Song „Intro“: „Cut.wav“ ist abgeschnitten und verstummt zu früh. Neu exportieren oder kopieren.",
		],
	});
	copyFileSync(bass, gone);
	expect(await exportFaults()).toMatchObject({ stems: 3, faults: [unreadable, truncated] });
});

test("songs that changed places need room for one more song, also after an export that was cut off", async () => {
	const target = temporaryFolder(onTestFinished);
	const [a, b, c] = ["A", "B", "C"].map((name) => song(name, [{}]));
	if (!a || !b || !c) return expect.fail();
	const list = () => readdirSync(join(target, "CuePoints/Songs"));
	const listAtEachSong: string[][] = [];
	await exportCuePoints(target, [a, b, c]);
	await exportCuePoints(target, [b, a, c], {}, () => listAtEachSong.push(list()));
	expect(listAtEachSong).toEqual([
		["A_01-00-00-00.wav", "B_02-00-00-00.wav", "C_03-00-00-00.wav"],
		["B_01-00-00-00.wav", "B_02-00-00-00.wav", "C_03-00-00-00.wav"],
		["A_02-00-00-00.wav", "B_01-00-00-00.wav", "C_03-00-00-00.wav"],
	]);
	await exportCuePoints(target, [c, b, a], {}, (number) => {
		if (number === 3) throw new Error("The power is gone.");
	});
	writeFileSync(join(target, "CuePoints/Cues", `.${randomUUID()}.tmp`), "half a cue sheet");
	await exportCuePoints(target, [a, b, c]);
	expect(readdirSync(join(target, "CuePoints/Cues"))).toHaveLength(3);
	expect(list()).toEqual(["A_01-00-00-00.wav", "B_02-00-00-00.wav", "C_03-00-00-00.wav"]);
});

test("a song without new audio keeps its own from before, and none that it no longer plays or another song had", async () => {
	const target = temporaryFolder(onTestFinished);
	const reprise = { ...song("Intro", [{}]), id: "Reprise" };
	const others = [song("Finale", [{}]), song("Speech", [{}])];
	await exportCuePoints(target, [song("Intro", [{}]), ...others, reprise]);
	const stems: DeskStem[] = [{ path: broken, category: "song" }];
	const damaged = [{ ...reprise, stems }, song("Finale", stems), song("Speech", []), song("Intro", [{}])];
	await exportCuePoints(target, damaged);
	expect(readdirSync(join(target, "CuePoints/Songs"))).toEqual([
		"Finale_02-00-00-00.wav",
		"Intro_04-00-00-00.wav",
	]);
});

test("an export that cannot begin writes nothing and says why", async () => {
	const target = temporaryFolder(onTestFinished);
	const many = Array.from({ length: 96 }, (_, index) => song(`${index}`, [{}]));
	const reason = expect.stringContaining("cannot fit inside a 24 h LTC range");
	expect(await exportLightshow(target, many)).toMatchObject({ ok: false, error: reason });
	expect(await exportCuePoints(target, many)).toMatchObject({ ok: false, error: reason, cuepoints: null });
	expect(readdirSync(target)).toEqual([]);
	const file = join(target, "file");
	writeFileSync(file, "");
	expect(await exportCuePoints(file, [song("Intro", [{}])])).toMatchObject({
		ok: false,
		error: expect.stringContaining("ENOTDIR"),
	});
});

test("when every song fails, the export gives the first one's reason", async () => {
	const target = temporaryFolder(onTestFinished);
	mkdirSync(join(target, "CuePoints/Cues/01_Intro_01-00-00-00.csv"), { recursive: true });
	writeFileSync(join(target, "CuePoints/Backups"), "a file where the folder belongs");
	const answer = await exportCuePoints(target, [song("Intro", [{}])]);
	expect(answer).toMatchObject({ ok: false, error: expect.stringContaining("EEXIST") });
});

test("audio can carry its timecode", async () => {
	const target = temporaryFolder(onTestFinished);
	const options = { stripeLtc: true, ltcChannel: "left" };
	const { cuepoints } = await exportCuePoints(target, [song("Intro", [{}])], options);
	expect(cuepoints?.songs).toMatchObject([{ warnings: [], stripeMeta: { ltc_duration_seconds: 2 } }]);
	expect(readdirSync(join(target, "CuePoints/Songs"))).toEqual(["Intro_01-00-00-00.wav"]);

	// The caller's own file stays as it is.
	const before = readFileSync(bass);
	const prepared = prepareCuePointsExportPayload(
		{ project: { songs: [song("Intro", [])] }, outputDir: target },
		30,
	);
	if (!prepared.ok) return expect.fail(prepared.error);
	const elsewhere = { ...song("Outro", []), programWavPath: bass };
	const bundle = { ...prepared.payload.options, stripeLtc: true };
	const { songs } = await exportCuePointsBundle({ songs: [elsewhere] }, target, bundle);
	expect(songs).toMatchObject([{ songWav: "CuePoints/Songs/Outro_01-00-00-00.wav", stripeMeta: {} }]);
	expect(readFileSync(bass).equals(before)).toBe(true);
	expect(readdirSync(join(target, "CuePoints/Songs"))).toEqual(["Outro_01-00-00-00.wav"]);
});

test.each([
	[{ project: undefined }, "Payload.project required."],
	[{ project: { songs: [] } }, "Payload.project.songs is empty."],
	[{ outputDir: "  " }, "Payload.outputDir required."],
	[{ options: { startTcHms: " " } }, "Payload.options.startTcHms required."],
	[{ options: { frameRate: "abc" } }, "Unsupported frameRate abc."],
	[{ options: { slotMinutesOverride: 45 } }, "Unsupported slotMinutesOverride 45."],
	[{ options: { frameRate: "29.97", slotMinutesOverride: "30" } }, null],
])("a request with %j is checked before any work", (part, error) => {
	const request = { project: { songs: [song("Intro", [])] }, outputDir: "/x", options: {}, ...part };
	const prepared = prepareLightshowExportPayload(request, 25, null);
	expect(prepared.ok ? null : prepared.error).toBe(error);
});
