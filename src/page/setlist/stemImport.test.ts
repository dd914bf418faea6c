import { beforeEach, expect, test, vi } from "vitest";
import { filePathsToImportEntries } from "../../planning/setlist/importedSongs.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { isRefusedForNow } from "../project/projectFile.ts";
import { state, update } from "../store.ts";
import { importDroppedFiles, openFiles } from "./stemImport.ts";

vi.mock("../notices.ts");

beforeEach(() => {
	vi.mocked(showNotice).mockClear();
	update({ songs: [], phase: "empty", project: { ...state.project, path: "/Shows/Tour" } });
	gigLoom.getPathForFile = async ({ name }) => name;
	gigLoom.listFolderEntries = async ({ folderPath }) =>
		folderPath === "/Opener" ? filePathsToImportEntries(["/Opener/Kick.wav", "/Opener/Bass.wav"]) : [];
	gigLoom.analyzeAudioHeadersFast = async () => [];
});

const drop = (...paths: string[]) => importDroppedFiles(paths.map((path) => new File([], path)));

test("dropped folders bring what is in them, beside single files", async () => {
	await drop("/Opener", "/Ballad/Ballad - Keys.wav", "/notes.txt");
	const files = state.songs.flatMap(({ stems }) => stems.map(({ path }) => path));
	expect(files.toSorted()).toEqual(["/Ballad/Ballad - Keys.wav", "/Opener/Bass.wav", "/Opener/Kick.wav"]);
	expect(state.phase).toBe("imported");
	expect(showNotice).not.toHaveBeenCalled();
});

test("a notice names what does not play; a song without a title has a name in the window's language", async () => {
	await drop("/Home/Kick.wav", "/Home/CLK.wav", "/Home/Time Code.wav", "/Home/Guide.wav", "/Tour/Klick.wav");
	expect(state.songs).toMatchObject([{ name: "Unknown Song", ownClick: { path: "/Home/CLK.wav" } }]);
	expect(vi.mocked(showNotice).mock.calls).toEqual([
		[
			"info",
			"Not everything plays",
			"Left out as click without a song: Klick.wav. If one of them is a song itself, move its file to another folder under another name, and drop it on the setlist. Spoken cues are left out: the set speaks those that you choose in a song's “Click & Cue” tab. To hear the files instead, add them in its “Stems” tab. Left out, since the set gets its own: click, timecode.",
			{ detail: "/Tour/Klick.wav\n/Home/Guide.wav\n/Home/CLK.wav\n/Home/Time Code.wav" },
		],
	]);
});

test("a click that the set replaces alarms nobody", async () => {
	await drop("/Home/Kick.wav", "/Home/Click.wav");
	const message = "Left out, since the set gets its own: click.";
	expect(showNotice).toHaveBeenCalledWith("info", "Not every file is needed", message, {
		detail: "/Home/Click.wav",
	});
});

test("an older version of a stem is muted, and the notice names it", async () => {
	await drop("/Home/Bass.wav", "/Home/Drums FINAL.wav", "/Home/Drums.wav");
	expect(state.songs[0]?.stems.filter(({ muted }) => muted)).toMatchObject([{ path: "/Home/Drums.wav" }]);
	const message = expect.stringContaining("newer version is here: Drums.wav.");
	expect(showNotice).toHaveBeenCalledWith("info", "Not everything plays", message, {
		detail: "/Home/Drums.wav",
	});
});

test("archives give their songs their names; one in a folder stays packed and is named", async () => {
	gigLoom.importZip = vi.fn().mockImplementation(async ({ zipPath }) => {
		const extractRoot = `/Shows/Tour/GigLoom/tmp/zip-imports${zipPath.slice(0, -4)}`;
		return { ok: true, extractRoot, audioFilePaths: [`${extractRoot}/Bass.wav`, `${extractRoot}/Kick.wav`] };
	});
	gigLoom.listFolderEntries = async () =>
		filePathsToImportEntries(["/New/Sky.zip"]).map((entry) => ({ ...entry, isAudio: false }));
	await drop("/Home.zip", "/Night Drive (Stems).zip", "/New");
	expect(state.songs.map(({ name }) => name)).toEqual(["Home", "Night Drive"]);
	const message = expect.stringContaining("stay packed");
	expect(showNotice).toHaveBeenLastCalledWith("info", "Not everything plays", message, {
		detail: "/New/Sky.zip",
	});
	await drop("/New");
	expect(showNotice).toHaveBeenLastCalledWith("info", "No songs found", message, { detail: "/New/Sky.zip" });
	await drop("/Sky Klick.wav");
	const leftOut = expect.stringContaining("click");
	expect(showNotice).toHaveBeenLastCalledWith("info", "No songs found", leftOut, {
		detail: "/Sky Klick.wav",
	});
});

test("chosen archives are unpacked as dropped ones are", async () => {
	gigLoom.selectFiles = vi.fn().mockResolvedValue(["/Home.zip"]);
	gigLoom.importZip = vi.fn().mockResolvedValue({ ok: true, audioFilePaths: ["/Tour/Home/Kick.wav"] });
	await openFiles();
	expect(gigLoom.selectFiles).toHaveBeenCalledWith({ withArchives: true });
	expect(state.songs).toMatchObject([{ name: "Home" }]);
});

test("a song that holds a click is taken in, and named, since the audience hears it", async () => {
	await drop("/Sky mit Klick.wav");
	expect(state.songs).toMatchObject([{ name: "Sky", stems: [{ path: "/Sky mit Klick.wav" }] }]);
	expect(showNotice).toHaveBeenCalledExactlyOnceWith(
		"info",
		"The audience hears a click",
		expect.any(String),
		{ detail: "/Sky mit Klick.wav" },
	);
});

test("a damaged file in an archive is named, keeps its place in the song, and costs no other its own", async () => {
	gigLoom.importZip = vi.fn().mockResolvedValue({
		ok: false,
		extractRoot: "/Tour",
		audioFilePaths: ["/Tour/Home/Kick.wav"],
		report: { errors: [{ originalZipPath: "Home/Bass.wav" }, { originalZipPath: "Home\\Drums.wav" }] },
	});
	await drop("/Home.zip");
	expect(state.songs).toMatchObject([{ name: "Home" }]);
	expect(state.songs[0]?.stems.map(({ path }) => path)).toEqual([
		"/Tour/Home/Bass.wav",
		"/Tour/Home/Drums.wav",
		"/Tour/Home/Kick.wav",
	]);
	expect(showNotice).toHaveBeenCalledWith(
		"info",
		"Not everything plays",
		expect.stringContaining("unpacked"),
		{
			detail: "Home/Bass.wav\nHome\\Drums.wav",
		},
	);
});

test("an archive in an archive is named, since its songs are missing", async () => {
	const extractedFiles = ["Gig/Home/Kick.wav", "Gig/Sky.zip"].map((originalZipPath) => ({ originalZipPath }));
	gigLoom.importZip = vi.fn().mockResolvedValue({
		ok: true,
		audioFilePaths: ["/Gig/Home/Kick.wav"],
		report: { extractedFiles },
	});
	await drop("/Gig.zip");
	const message = expect.stringContaining("stay packed");
	expect(showNotice).toHaveBeenCalledWith("info", "Not everything plays", message, { detail: "Gig/Sky.zip" });
});

test("an archive that gives nothing is named with the reason, and keeps no other out", async () => {
	const errors = new Map([
		["/Sky.zip", "ENOSPC: no space left on device, write"],
		["/Torn.zip", "End of central directory record signature not found."],
	]);
	gigLoom.importZip = vi.fn().mockImplementation(async ({ zipPath }) => {
		if (errors.has(zipPath)) return { ok: false, error: errors.get(zipPath) };
		return { ok: true, extractRoot: "/Home", audioFilePaths: ["/Home/Bass.wav"] };
	});
	const reason = expect.stringMatching(/^“Sky.zip” could not be unpacked. There is no room/);
	await drop("/Sky.zip");
	expect(showNotice).toHaveBeenLastCalledWith("error", "Nothing was imported", reason, {
		detail: "/Sky.zip",
	});
	await drop("/Torn.zip");
	const advice = expect.stringMatching(
		/^“Torn.zip” could not be unpacked. It may be damaged .* Copy it again/,
	);
	expect(showNotice).toHaveBeenLastCalledWith("error", "Nothing was imported", advice, {
		detail: "/Torn.zip",
	});
	await drop("/Sky.zip", "/Home.zip");
	expect(state.songs).toHaveLength(1);
	expect(showNotice).toHaveBeenLastCalledWith("info", "Not everything plays", reason, { detail: "/Sky.zip" });
});

test.each([
	["Windows NT 10.0", expect.not.stringContaining("macOS")],
	["Macintosh", expect.stringContaining("macOS")],
])("a drop without music says so on %s", async (userAgent, message) => {
	vi.stubGlobal("navigator", { userAgent });
	await drop("/notes.txt");
	expect(state.phase).toBe("empty");
	expect(showNotice).toHaveBeenCalledExactlyOnceWith("info", expect.any(String), message);
});

test("a project that was taken for a folder of music is called one", async () => {
	gigLoom.listFolderEntries = async () =>
		filePathsToImportEntries(["/Shows/Tour/GigLoom"]).map((entry) => ({
			...entry,
			isAudio: false,
			isDirectory: true,
		}));
	await drop("/Shows/Tour");
	const advice = expect.stringContaining("Open Project…");
	expect(showNotice).toHaveBeenCalledExactlyOnceWith("info", expect.any(String), advice);
});

test("the project stays while songs are read into it", async () => {
	let isKept = false;
	gigLoom.analyzeAudioHeadersFast = async () => {
		isKept = isRefusedForNow();
		return [];
	};
	await drop("/Opener");
	expect(isKept).toBe(true);
	expect(isRefusedForNow()).toBe(false);
	expect(state.songs).toHaveLength(1);
});
