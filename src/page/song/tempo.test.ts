import { beforeEach, expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { update } from "../store.ts";
import { activeSong, chooseTempo } from "./songCommands.ts";
import { otherTempos, tapTempo } from "./tempo.ts";

beforeEach(() => update({ songs: [createSetlistSong({ id: "song", bpm: 90 })], activeSongId: "song" }));

test("taps give the tempo of their series, which a pause ends", () => {
	const tempos = [10_000, 10_500, 11_000, 14_000, 14_010].map((time) => {
		tapTempo(time);
		return activeSong()?.bpm;
	});
	expect(tempos).toEqual([90, 120, 120, 120, 300]);
});

test("a tempo that is offered keeps its decimals, but no more than it had", () => {
	chooseTempo(63.99 + 1);
	expect(activeSong()?.bpm).toBe(64.99);
	chooseTempo(172.27 * 2);
	expect(activeSong()?.bpm).toBe(300);
});

test("offers at most three tempos that are really others", () => {
	const tempoAlternatives = [86, 88, 12, 172.2, 43, 129, 64.5];
	expect(otherTempos({ bpm: 86, tempoAlternatives })).toEqual([172.2, 43, 129]);
	expect(otherTempos({ bpm: 86, bpmSource: "user", tempoAlternatives: [86, 86.2] })).toEqual([86.2]);
});
