import { afterEach, expect, test, vi } from "vitest";
import { createStemMeasurement } from "../../core/project/songModel.ts";
import type { AudioMetadata } from "../../import/fileRecords.ts";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { state, update } from "../store.ts";
import { addStems } from "./addStems.ts";

vi.mock("../notices.ts");

afterEach(() => {
	for (const operation of ["selectFiles", "analyzeAudioFiles", "runAudioEngine"] as const) {
		delete gigLoom[operation];
	}
});

const kick: AudioMetadata = {
	path: "/Stems/Kick In.wav",
	format: "WAV",
	durationSeconds: 200,
	sampleRate: 44100,
	channels: 1,
	bitDepth: 24,
	fileSizeBytes: 44,
	readable: true,
	analysisStatus: "ok",
	warnings: [],
	errors: [],
	audioQuality: { qualityStatus: "ok", warnings: [], errors: [] },
};

test("added stems reach the slot they were chosen for, which takes their heard length, with their levels", async () => {
	const slot = { durationSeconds: 300, bpm: 120, bpmSource: "user", integratedLufs: -14 } as const;
	const song = createSetlistSong({ id: "song", name: "Counting Stars", ...slot });
	update({ songs: [song, createSetlistSong({ id: "next" })], activeSongId: "song" });
	gigLoom.selectFiles = async () => [
		kick.path,
		"C:\\Stems\\Take 3.wav",
		"/Stems/Counting Stars BGV.wav",
		"/Stems/Click.wav",
	];
	gigLoom.analyzeAudioFiles = async () => {
		// No export begins without them
		expect(state.runningImports).toBe(1);
		return [kick];
	};
	gigLoom.runAudioEngine = async ({ filePaths }) => {
		expect(filePaths).not.toContain("/Stems/Click.wav");
		update({ activeSongId: "next" });
		return {
			ok: true,
			results: { [kick.path]: { integratedLufs: -20, peakDbfs: -3, durationSeconds: 201 } },
		};
	};
	await addStems(song);
	expect(state.songs[1]?.stems).toEqual([]);
	expect(song).toMatchObject({ analysisStale: true, durationSeconds: 201 });
	expect(song.stems).toMatchObject([
		{ fileName: "Kick In.wav", role: "Drums", sampleRate: 44100, durationSeconds: 201, loudnessLufs: -20 },
		{ fileName: "Take 3.wav", role: "MidHighs" },
		{ fileName: "Counting Stars BGV.wav", role: "Backing Vocals" },
		{ fileName: "Click.wav", role: "Click" },
	]);
	expect(song.stems[0]?.volumeDbSource).toBe("auto");
});

test("the click that came with a song is known as a stem too, and leaves the analysis valid", async () => {
	const audioAnalysis = createStemMeasurement({ lastSoundSeconds: 180 });
	const ownClick = {
		id: "click",
		fileName: "Click.wav",
		path: "/Click.wav",
		role: "Click",
		fileModifiedMs: 1,
		audioAnalysis,
	};
	const song = createSetlistSong({ bpm: 120, bpmSource: "audio", ownClick });
	update({ songs: [song] });
	gigLoom.selectFiles = async () => [ownClick.path];
	await addStems(song);
	expect(song.stems).toMatchObject([{ role: "Click", audioAnalysis }]);
	expect(song.analysisStale).toBeUndefined();
});

test("stems that nothing could read or measure are added all the same", async () => {
	const song = createSetlistSong({ id: "song" });
	update({ songs: [song] });
	gigLoom.selectFiles = async () => ["/Stems/BGV high.wav"];
	gigLoom.analyzeAudioFiles = () => Promise.reject(new Error("unreadable"));
	gigLoom.runAudioEngine = async () => ({ ok: false, errorCode: "python_missing" });
	vi.spyOn(console, "warn").mockReturnValue();
	await addStems(song);
	expect(song.stems).toMatchObject([{ role: "Backing Vocals", path: "/Stems/BGV high.wav" }]);
	expect(song.stems[0]?.loudnessLufs).toBeUndefined();
});

test("neither a file that the song has already nor an older version of an added one plays beside it", async () => {
	const song = createSetlistSong({ id: "song" });
	update({ songs: [song] });
	for (const folder of [["/Stems/Bass.wav"], ["/Stems/Bass.wav", "/Stems/Bass v2.wav"]]) {
		gigLoom.selectFiles = async () => folder;
		await addStems(song);
	}
	const played = song.stems.map(({ path, muted }) => (muted ? null : path));
	expect(played).toEqual([null, "/Stems/Bass v2.wav"]);
	expect(showNotice).toHaveBeenCalledWith(
		"info",
		"Not everything plays",
		expect.stringContaining(": Bass.wav."),
	);
});

test("a new mix from another folder plays in place of the last one, and the song is as long as that", async () => {
	const song = createSetlistSong({ id: "song", name: "Home" });
	update({ songs: [song] });
	for (const [folder, durationSeconds] of Object.entries({ "/Stems/Home": 200, "/Neu/Home": 188 })) {
		gigLoom.selectFiles = async () => ["Bass", "Drums"].map((name) => `${folder}/${name}.wav`);
		gigLoom.analyzeAudioFiles = async ({ paths }) =>
			paths.map((path) => ({ ...kick, path, durationSeconds }));
		await addStems(song);
		// It was muted and heard again, before there was another.
		for (const stem of song.stems) stem.muted ??= false;
	}
	const played = song.stems.filter(({ muted }) => !muted);
	expect(played.map(({ path }) => path)).toEqual(["/Neu/Home/Bass.wav", "/Neu/Home/Drums.wav"]);
	expect(song.durationSeconds).toBe(188);
	const message = expect.stringContaining(": Bass.wav, Drums.wav.");
	expect(showNotice).toHaveBeenLastCalledWith("info", "Not everything plays", message);
});
