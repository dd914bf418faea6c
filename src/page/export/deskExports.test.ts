import { afterEach, expect, test, vi } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { moveSong } from "../setlist/setlistCommands.ts";
import { update } from "../store.ts";
import { isDeskExportStale, markDeskExportDone } from "./lightshowExport.ts";

afterEach(() => vi.unstubAllGlobals());

test("a lightshow fits until songs change their places, and again when they are back", () => {
	const stored = new Map<string, string>();
	vi.stubGlobal("localStorage", {
		getItem: (key: string) => stored.get(key) ?? null,
		setItem: (key: string, value: string) => stored.set(key, value),
	});
	update({ songs: ["A", "B"].map((id) => createSetlistSong({ id, name: id })) });
	expect(isDeskExportStale("lightshow")).toBe(false);
	markDeskExportDone("lightshow");
	expect(isDeskExportStale("lightshow")).toBe(false);
	moveSong("A", "B");
	expect(isDeskExportStale("lightshow")).toBe(true);
	moveSong("A", "B");
	expect(isDeskExportStale("lightshow")).toBe(false);
});
