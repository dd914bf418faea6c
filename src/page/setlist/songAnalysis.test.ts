import { expect, test, vi } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import type { AnalysisScope } from "../../planning/setlist/songsToAnalyse.ts";
import { gigLoom } from "../bridge.ts";
import { reportAnalysisError } from "../notices.ts";
import { nameSection, undoEdit } from "../song/sections/sectionCommands.ts";
import { CLOSED_SECTIONS_EDITOR } from "../song/sections/sectionsEditor.ts";
import { state, update } from "../store.ts";
import { chooseAnalyse } from "./songAnalysis.ts";

vi.mock("../notices.ts");

test("a song that the engine cannot hear keeps what its file names say", async () => {
	const songs = ["Opener", "Ballad", "Encore"].map((name) => {
		const stem = { id: name, fileName: "Drums.wav", path: `/${name}/Drums.wav`, role: "Drums" };
		return createSetlistSong({ name, bpmHint: 90, stems: [stem] });
	});
	update({
		songs: [...songs, createSetlistSong({ name: "Interlude" })],
		phase: "imported",
		analysisMode: null,
	});
	gigLoom.runAudioEngine = async ({ filePaths: [path = ""] }) => {
		expect(state).toMatchObject({ phase: "analyzing", progress: { total: 4 } });
		if (path === "/Ballad/Drums.wav")
			return { ok: false, errorCode: "spawn_failed", errorMessage: "No Python" };
		return { ok: true, results: { [path]: { ok: true, tempoBpm: 128, tempoConfidence: 0.9 } } };
	};
	await chooseAnalyse();
	expect(state).toMatchObject({ phase: "ready", analysisMode: "auto" });
	expect(state.songs.map(({ bpm, bpmSource }) => [bpm, bpmSource])).toEqual([
		[128, "audio"],
		[90, "hint"],
		[128, "audio"],
		[null, undefined],
	]);
	expect(vi.mocked(reportAnalysisError).mock.calls).toEqual([
		[{ song: "Ballad", code: "spawn_failed", message: "No Python", stderr: null }],
	]);
});

test.each([
	[false, false, false],
	[true, false, true],
	[false, true, true],
])("a run asked for deep %s in a project that is deep %s is deep: %s", async (run, project, expected) => {
	const stem = { id: "1", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums" };
	const settings = { ...state.project.settings, deepSections: project };
	update({ songs: [createSetlistSong({ stems: [stem] })], project: { ...state.project, settings } });
	const runs: unknown[] = [];
	gigLoom.runAudioEngine = async ({ deep }) => {
		runs.push(deep);
		return { ok: true, results: {} };
	};
	await chooseAnalyse(run);
	expect(runs).toEqual([expected]);
});

test("what was heard is heard again only when a file has changed, when it failed, or when all songs are wanted anew", async () => {
	const stem = { id: "1", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums" };
	update({ songs: [createSetlistSong({ id: "opener", stems: [stem] })] });
	let version = "first bounce";
	let results = { "/Drums.wav": { ok: false, tempoBpm: 128 } };
	gigLoom.registerMediaPaths = async () => ({ ok: true, count: 1, versions: { "/Drums.wav": version } });
	const hear = vi.fn(async () => ({ ok: true, results }));
	gigLoom.runAudioEngine = hear;
	const runsAfter = async (scope: AnalysisScope) => {
		await chooseAnalyse(false, scope);
		return hear.mock.calls.length;
	};
	const again = { songIds: ["opener"] };
	expect(await runsAfter(again)).toBe(1);
	results = { "/Drums.wav": { ok: true, tempoBpm: 128 } };
	expect(await runsAfter(again)).toBe(2);
	expect(await runsAfter(again)).toBe(2);
	expect(state.songs[0]).toMatchObject({ bpm: 128, bpmSource: "audio" });
	version = "second bounce";
	expect(await runsAfter(again)).toBe(3);
	expect(await runsAfter({ force: true })).toBe(4);
});

test("an older edit cannot take sections away from the bars that they have in new stems", async () => {
	const stem = { id: "1", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums" };
	const song = createSetlistSong({ stems: [stem] });
	update({ songs: [song], activeSongId: song.id, sectionsEditor: { ...CLOSED_SECTIONS_EDITOR, song } });
	const hear = async (tempoBpm: number) => {
		const durationSeconds = (40 * 240) / tempoBpm;
		const sections = [0, 0.5].map((part) => {
			const startSeconds = part * durationSeconds;
			return { name: "Verse", startSeconds, endSeconds: startSeconds + durationSeconds / 2, confidence: 0.7 };
		});
		const result = { ok: true, tempoBpm, tempoConfidence: 0.9, durationSeconds, sections };
		gigLoom.runAudioEngine = async () => ({ ok: true, results: { "/Drums.wav": result } });
		await chooseAnalyse(false, { force: true });
	};
	await hear(96);
	nameSection(1, "Refrain");
	await hear(120);
	undoEdit();
	expect(song.sections).toMatchObject([{ startSeconds: 0 }, { name: "Refrain", startSeconds: 40 }]);
});

test("two clicks on the way to the first analysis of a new bounce begin one", async () => {
	const stem = { id: "1", fileName: "Bass.wav", path: "/Bass.wav", role: "Bass", fileSizeBytes: 1 };
	const heard = { bpm: 120, bpmSource: "audio", analysisSource: "audio" } as const;
	update({ songs: [createSetlistSong({ ...heard, stems: [stem] })] });
	gigLoom.lookAtFiles = async () => [{ fileSizeBytes: 2, fileModifiedMs: 0 }];
	const hear = vi.fn(async () => ({ ok: false }));
	gigLoom.runAudioEngine = hear;
	const click = () => chooseAnalyse(false, { onlyUnanalyzed: true });
	await Promise.all([click(), click()]);
	expect(hear).toHaveBeenCalledOnce();
});
