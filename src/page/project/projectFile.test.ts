import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createSnapshot, type SavedProject } from "../../planning/setlist/savedProject.ts";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { createDefaultTemplateRoutingConfig } from "../../templates/templateRoutingConfig.ts";
import { gigLoom } from "../bridge.ts";
import { showNotice } from "../notices.ts";
import { ask } from "../question.ts";
import { renameSong } from "../song/songCommands.ts";
import { IDLE_EXPORT, state, subscribe, update } from "../store.ts";
import { autoSaveTrigger, openProjectAt, saveBeforeUnload, savedProject } from "./projectFile.ts";

vi.mock("../notices.ts");

/** By project folder, the names of its songs at every save. */
let saves: Record<string, string[]>;
let isDiskFull: boolean;
/** Where the main process keeps what somebody else has saved. */
let othersWorkAt: string | null;
/** What the user does while a project is being read. */
let meanwhile: () => void;

beforeEach(async () => {
	vi.useFakeTimers();
	vi.spyOn(console, "warn").mockReturnValue();
	vi.stubGlobal("document", { activeElement: null });
	vi.stubGlobal("HTMLInputElement", class {});
	saves = {};
	isDiskFull = false;
	othersWorkAt = null;
	meanwhile = () => {};
	const project: SavedProject = {
		...savedProject(),
		songs: [createSetlistSong({ name: "as saved" })],
		analysisMode: "manual",
		routingConfig: createDefaultTemplateRoutingConfig(),
	};
	const files = new Map<string, object>();
	for (const name of ["Old", "New"]) files.set(`/${name}`, createSnapshot({ ...project, name }));
	gigLoom.saveProject = ({ projectPath, project }) => {
		if (isDiskFull) throw new Error("ENOSPC");
		files.set(projectPath, structuredClone(project));
		saves[projectPath] = [...(saves[projectPath] ?? []), state.songs[0]?.name ?? ""];
		return Promise.resolve({ ok: true, path: projectPath, othersWorkAt });
	};
	gigLoom.openProjectAtPath = async (folder) => {
		const raw = structuredClone(files.get(folder));
		meanwhile();
		const path = `${folder}/GigLoom/project.gigloom.json`;
		return { ok: true, canceled: false, project: raw, raw, path, message: "" };
	};
	update({
		phase: "empty",
		export: IDLE_EXPORT,
		cuePointsSong: null,
		project: { ...state.project, path: null },
	});
	await openProjectAt("/Old");
	await vi.runAllTimersAsync();
	saves = {};
	vi.mocked(showNotice).mockClear();
});

afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
});

subscribe(autoSaveTrigger);

function rename(name: string): void {
	const [song] = state.songs;
	if (song) renameSong(song, name);
}

test("a burst of changes is saved once, when it is over", async () => {
	rename("a");
	await vi.advanceTimersByTimeAsync(500);
	rename("ab");
	await vi.advanceTimersByTimeAsync(799);
	expect(saves).toEqual({});
	await vi.advanceTimersByTimeAsync(1);
	update({ activeTab: "key" });
	await vi.advanceTimersByTimeAsync(60_000);
	expect(saves).toEqual({ "/Old": ["ab"] });
	expect(state.saveStatus).toBe("saved");
});

test("a failed save is tried again with the next change, and otherwise after a while", async () => {
	isDiskFull = true;
	rename("a");
	await vi.advanceTimersByTimeAsync(800);
	expect(state.saveStatus).toBe("error");
	isDiskFull = false;
	await vi.advanceTimersByTimeAsync(9_900);
	expect(saves).toEqual({});
	await vi.advanceTimersByTimeAsync(100);
	expect(saves).toEqual({ "/Old": ["a"] });

	isDiskFull = true;
	rename("b");
	await vi.advanceTimersByTimeAsync(800);
	isDiskFull = false;
	rename("c");
	await vi.advanceTimersByTimeAsync(800);
	expect(saves).toEqual({ "/Old": ["a", "c"] });
});

test("work that somebody else has saved is told of once", async () => {
	othersWorkAt = "/Old/GigLoom/project.saved-elsewhere.json";
	for (const name of ["a", "b"]) {
		rename(name);
		await vi.runAllTimersAsync();
	}
	expect(showNotice).toHaveBeenCalledOnce();
});

test("a project that is opened finds the last one saved, and touches no file", async () => {
	rename("changed");
	await openProjectAt("/New");
	expect(state).toMatchObject({ project: { name: "New", path: "/New" }, songs: [{ name: "as saved" }] });
	await vi.runAllTimersAsync();
	expect(saves["/Old"]).toEqual(["changed"]);
	expect(saves["/New"]).toBeUndefined();
});

test("a project that cannot be saved stays open", async () => {
	isDiskFull = true;
	rename("changed");
	await openProjectAt("/New");
	expect(state).toMatchObject({ project: { path: "/Old" }, songs: [{ name: "changed" }] });
	expect(showNotice).toHaveBeenCalledOnce();
});

test("what is changed while a project is read is not lost, even when it is that project", async () => {
	meanwhile = () => {
		meanwhile = () => {};
		rename("changed meanwhile");
	};
	await openProjectAt("/Old");
	expect(state.songs[0]?.name).toBe("changed meanwhile");
	expect(saves).toEqual({ "/Old": ["changed meanwhile"] });
});

test("a question about a project is answered with no when another one takes its place", async () => {
	const answer = ask("Clear setlist?", "", "Clear");
	await openProjectAt("/New");
	expect(await answer).toBe(false);
	expect(state.question).toBeNull();
});

test("leaving the page asks after a save that failed and while work runs, but not during a save", async () => {
	const asks = () => {
		const event = new Event("beforeunload", { cancelable: true });
		saveBeforeUnload(event);
		return event.defaultPrevented;
	};
	rename("a");
	expect(asks()).toBe(false);
	await vi.advanceTimersByTimeAsync(0);
	expect(saves).toEqual({ "/Old": ["a"] });

	isDiskFull = true;
	rename("b");
	await vi.advanceTimersByTimeAsync(800);
	expect([asks(), asks()]).toEqual([true, true]);
	isDiskFull = false;
	await vi.advanceTimersByTimeAsync(10_000);
	expect(asks()).toBe(false);

	for (const [work, rest] of [
		[{ runningImports: 1 }, { runningImports: 0 }],
		[{ phase: "analyzing" }, { phase: "ready" }],
		[{ export: { ...IDLE_EXPORT, status: "running" } }, { export: IDLE_EXPORT }],
		[{ cuePointsSong: 1 }, { cuePointsSong: null }],
	] as const) {
		update(work);
		expect(asks()).toBe(true);
		update(rest);
		expect(asks()).toBe(false);
	}
});

test.each([
	["an analysis", { phase: "analyzing" }],
	["an export", { export: { ...IDLE_EXPORT, status: "running" } }],
	["an export for the lighting desk", { cuePointsSong: 1 }],
] as const)("no other project is opened while %s runs", async (_, running) => {
	meanwhile = () => update(running);
	await openProjectAt("/New");
	await openProjectAt("/New");
	expect(state.project.path).toBe("/Old");
	expect(showNotice).toHaveBeenCalledTimes(2);
});
