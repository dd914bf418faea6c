import { beforeEach, expect, test, vi } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { showNotice } from "../notices.ts";
import { IDLE_EXPORT, state, update } from "../store.ts";
import { handleMenuAction } from "./menuActions.ts";

vi.mock("../notices.ts");

const names = () => state.songs.map(({ name }) => name);
const add = () => handleMenuAction({ action: "add-song", byKey: false });

beforeEach(() => {
	vi.mocked(showNotice).mockClear();
	vi.stubGlobal("document", { activeElement: null });
	const project = { ...state.project, path: "/Tour" };
	const newProject = { ...state.newProject, open: false };
	update({
		phase: "ready",
		songs: [createSetlistSong({ name: "Opener" })],
		project,
		newProject,
		export: IDLE_EXPORT,
	});
});

test("an action that the page does not know is logged, and changes nothing", () => {
	const log = vi.spyOn(console, "warn").mockReturnValue();
	handleMenuAction(JSON.parse('{ "action": "constructor" }'));
	expect(log).toHaveBeenCalledWith(expect.any(String), "constructor");
	expect(names()).toEqual(["Opener"]);
});

test.each([
	["an export", { export: { ...IDLE_EXPORT, status: "running" } }],
	["an analysis", { phase: "analyzing" }],
	["a dialog", { settingsTab: "general" }],
] as const)("nothing changes the setlist behind %s, and the user is told", (_, busy) => {
	update(busy);
	add();
	expect(names()).toEqual(["Opener"]);
	expect(showNotice).toHaveBeenCalledOnce();
	update({ phase: "ready", export: IDLE_EXPORT, settingsTab: null });
	add();
	expect(names()).toHaveLength(2);
});
