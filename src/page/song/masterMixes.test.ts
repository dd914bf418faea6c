import { beforeEach, expect, test } from "vitest";
import type { PremixResult } from "../../exports/mixRecords.ts";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { gigLoom } from "../bridge.ts";
import { state, update } from "../store.ts";
import { secRequestMaster, secWarmMasterMixes } from "./masterMixes.ts";

/** The requests that are not answered yet. */
const asked: { stemPaths: readonly string[]; answer: (result: PremixResult) => void }[] = [];

beforeEach(() => {
	asked.length = 0;
	gigLoom.premixMaster = ({ stemPaths }) =>
		new Promise((answer) => {
			asked.push({ stemPaths, answer });
		});
});

const mixed = (path: string): PremixResult => ({
	ok: true,
	cached: false,
	key: path,
	path,
	mixMeta: { ok: true, output_path: path },
});

function songOf(...roles: string[]) {
	const stems = roles.map((role) => ({ id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role }));
	return createSetlistSong({ stems });
}

test("the master holds what sounds, and follows the stems", async () => {
	const song = songOf("Click", "Drums", "Bass", "Full Mix");
	const master = () => state.masterMixes.get(song.id);
	const [, , , fullMix] = song.stems;
	if (fullMix) fullMix.muted = true;
	const first = secRequestMaster(song);
	expect(master()).toEqual({ status: "pending" });
	expect(asked[0]?.stemPaths).toEqual(["/Drums.wav", "/Bass.wav"]);

	if (fullMix) fullMix.muted = false;
	const second = secRequestMaster(song);
	asked[0]?.answer(mixed("/old.wav"));
	await first;
	expect(master()).toEqual({ status: "pending" });
	asked[1]?.answer(mixed("/new.wav"));
	await second;
	expect(master()).toEqual({ status: "ready", path: "/new.wav" });

	const again = secRequestMaster(song);
	expect(master()).toEqual({ status: "ready", path: "/new.wav" });
	// The mixes of other songs have pushed it out.
	await expect.poll(master).toEqual({ status: "pending" });
	asked[2]?.answer({ ok: false, error: "stat_failed" });
	await again;
	expect(master()).toEqual({ status: "failed", error: "stat_failed" });

	song.stems.length = 2;
	await secRequestMaster(song);
	expect(master()).toEqual({ status: "skip" });
});

test("the setlist's masters are made one after another, without songs that are gone", async () => {
	const [opener, ballad, encore] = [songOf("Drums", "Bass"), songOf("Keys", "Vox"), songOf("Choir", "Bass")];
	update({ songs: [opener, ballad, encore] });
	const warm = secWarmMasterMixes(state.songs);
	expect(asked).toHaveLength(1);
	update({ songs: [opener, encore] });
	asked[0]?.answer({ ok: false, error: "no room" });
	await expect.poll(() => asked.length).toBe(2);
	expect(asked[1]?.stemPaths).toEqual(["/Choir.wav", "/Bass.wav"]);
	asked[1]?.answer(mixed("/encore.wav"));
	await warm;
});
