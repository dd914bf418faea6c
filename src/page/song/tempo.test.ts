import { beforeEach, expect, test } from "vitest";
import { createSetlistSong, type SetlistSong } from "../../planning/setlist/setlistSong.ts";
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

test("each song has its own taps, however soon they follow", () => {
	update({ songs: ["song", "next"].map((id) => createSetlistSong({ id, bpm: 98 })) });
	for (const time of [20_000, 20_500, 21_000]) tapTempo(time);
	update({ activeSongId: "next" });
	tapTempo(22_000);
	expect(activeSong()?.bpm).toBe(98);
	tapTempo(22_600);
	expect(activeSong()?.bpm).toBe(100);
});

test("taps on the two beats of six eighths give the quarters that the set counts", () => {
	const song = createSetlistSong({ id: "song", timeSignature: "6/8" });
	update({ songs: [song], activeSongId: "song" });
	for (const time of [30_000, 31_000, 32_000]) tapTempo(time);
	expect(activeSong()?.bpm).toBe(90);
});

test("a tempo that is offered keeps its decimals, but no more than it had", () => {
	chooseTempo(63.99 + 1);
	expect(activeSong()?.bpm).toBe(64.99);
	chooseTempo(172.27 * 2);
	expect(activeSong()?.bpm).toBe(300);
});

test("offers at most three tempos that are really others", () => {
	const others = (values: Partial<SetlistSong>) => otherTempos(createSetlistSong({ bpm: 86, ...values }));
	expect(others({ tempoAlternatives: [86, 88, 12, 172.2, 43, 129, 64.5] })).toEqual([172.2, 43, 129]);
	expect(others({ bpmSource: "user", tempoAlternatives: [86, 86.2] })).toEqual([86.2]);
	const heard = { bpm: 60, meter: "4/4" };
	expect(others({ heard, timeSignature: "6/8", tempoAlternatives: [60, 120] })).toEqual([90, 180]);
});
