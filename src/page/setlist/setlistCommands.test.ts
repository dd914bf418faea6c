import { beforeEach, expect, test, vi } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { showNotice } from "../notices.ts";
import { answerQuestion } from "../question.ts";
import { renameSong } from "../song/songCommands.ts";
import { state, update } from "../store.ts";
import {
	addEmptySlot,
	chooseManual,
	deleteSong,
	moveSong,
	moveSongBy,
	navigateSongList,
	removeSong,
	selectSong,
} from "./setlistCommands.ts";

vi.mock("../notices.ts");

beforeEach(() => {
	const songs = ["A", "B", "C", "D"].map((id) => createSetlistSong({ id, name: id }));
	update({ songs, phase: "ready", analysisMode: "auto", activeSongId: null, routingConfig: null });
});

const order = () => state.songs.map(({ id }) => id).join("");

test.each([
	["A", "C", "BCAD"],
	["D", "B", "ADBC"],
	["B", "B", "ABCD"],
	["B", "gone", "ABCD"],
	["gone", "B", "ABCD"],
])("%s dropped on %s gives %s", (from, to, expected) => {
	moveSong(from, to);
	expect(order()).toBe(expected);
});

test("the chosen song moves up and down within the setlist", () => {
	moveSongBy(1);
	selectSong("C");
	moveSongBy(1);
	expect(order()).toBe("ABDC");
	moveSongBy(1);
	expect(order()).toBe("ABDC");
	for (let step = 0; step < 5; step += 1) moveSongBy(-1);
	expect(order()).toBe("CABD");
});

test("arrow keys enter the setlist at its near end and stay inside", () => {
	const after = (...steps: (1 | -1)[]) => {
		update({ activeSongId: null });
		for (const step of steps) navigateSongList(step);
		return state.activeSongId;
	};
	expect([after(1), after(-1), after(1, -1), after(1, 1), after(-1, 1)]).toEqual(["A", "D", "A", "B", "D"]);
});

test("choosing the chosen song, or deleting it, leads back to the project", () => {
	selectSong("B");
	selectSong("B");
	expect(state.activeSongId).toBeNull();
	selectSong("B");
	deleteSong("A");
	expect(state.activeSongId).toBe("B");
	deleteSong("B");
	expect([order(), state.activeSongId, state.phase]).toEqual(["CD", null, "ready"]);
});

test("a song with the user's work is removed only when the user wants it, and others come back", async () => {
	const [untouched, edited] = state.songs;
	if (!untouched || !edited) throw new Error("There are no songs.");
	await removeSong(untouched);
	expect(order()).toBe("BCD");
	vi.mocked(showNotice).mock.lastCall?.[3]?.undo?.();
	expect(order()).toBe("ABCD");
	deleteSong("A");
	renameSong(edited, "B");
	for (const [answer, left] of [
		[false, "BCD"],
		[true, "CD"],
	] as const) {
		const removed = removeSong(edited);
		expect(state.question?.title).toContain("B");
		answerQuestion(answer);
		expect([await removed, order()]).toEqual([answer, left]);
	}
});

test("a song cannot be chosen before its setlist is ready", () => {
	update({ phase: "imported" });
	selectSong("B");
	expect(state.activeSongId).toBeNull();
});

test("an empty slot opens, and settles how a setlist without songs is made, but no other", () => {
	selectSong("B");
	addEmptySlot();
	expect(state.activeSongId).toBe(state.songs.at(-1)?.id);
	expect(state.analysisMode).toBe("auto");
	update({ songs: [], analysisMode: null });
	addEmptySlot();
	expect(state.analysisMode).toBe("manual");
	expect(state.songs).toMatchObject([{ name: "New Slot", isEmptySlot: true, bpm: null, stems: [] }]);
});

test("manual work begins without tempos and keys, and with the output routing", () => {
	Object.assign(state.songs[0] ?? {}, { bpm: 120, key: "A Min" });
	update({ phase: "imported", analysisMode: null });
	chooseManual();
	expect(state).toMatchObject({ phase: "ready", analysisMode: "manual" });
	expect(state.songs[0]).toMatchObject({ bpm: null, key: "unknown" });
	expect(state.routingConfig?.busTracks).toHaveLength(5);
});
