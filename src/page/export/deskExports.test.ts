import { afterEach, expect, test, vi } from "vitest";
import { buildDeskProject } from "../../planning/setlist/deskProject.ts";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { moveSong } from "../setlist/setlistCommands.ts";
import { state, update } from "../store.ts";
import {
	isCuePointsExportStale,
	isLightshowExportStale,
	markCuePointsExportDone,
	markLightshowExportDone,
} from "./deskExports.ts";

afterEach(() => vi.unstubAllGlobals());

test("what the lighting desk got fits until songs or cues change their places, and again when they are back", () => {
	const stored = new Map<string, string>();
	vi.stubGlobal("localStorage", {
		getItem: (key: string) => stored.get(key) ?? null,
		setItem: (key: string, value: string) => stored.set(key, value),
	});
	const exported = () => buildDeskProject(state.songs);
	const areStale = () => [isLightshowExportStale(), isCuePointsExportStale()];
	update({ songs: ["A", "B", "C"].map((id) => createSetlistSong({ id, name: id })) });
	expect(areStale()).toEqual([false, false]);
	markLightshowExportDone(exported());
	moveSong("A", "B");
	expect(areStale()).toEqual([true, false]);
	markCuePointsExportDone(exported());
	moveSong("A", "B");
	expect(areStale()).toEqual([false, true]);
	markCuePointsExportDone(exported());
	const playSolosAt = (bpm: number) => {
		const sections = [0, 64].map((startSeconds) => {
			return { name: "Solo", startSeconds, endSeconds: startSeconds + 64, confidence: 1 };
		});
		update({ songs: state.songs.map((song) => ({ ...song, bpm, durationSeconds: 128, sections })) });
	};
	playSolosAt(120);
	expect(areStale()).toEqual([false, true]);
	markCuePointsExportDone(exported());
	// Less than a frame
	playSolosAt(120.01);
	expect(areStale()).toEqual([false, false]);
	playSolosAt(124);
	expect(areStale()).toEqual([false, true]);
	// As an older version remembered it
	const songs = JSON.stringify(["A", "B", "C"].map((id) => ({ id, name: id })));
	for (const key of stored.keys()) stored.set(key, songs);
	expect(areStale()).toEqual([false, false]);
	moveSong("A", "B");
	expect(areStale()).toEqual([true, true]);
});
