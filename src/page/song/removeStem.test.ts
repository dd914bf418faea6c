import { beforeEach, expect, test, vi } from "vitest";
import { createStemMeasurement } from "../../core/project/songModel.ts";
import { createSetlistSong, type SetlistSong, type SetlistStem } from "../../planning/setlist/setlistSong.ts";
import { addToMix } from "../../planning/setlist/songMix.ts";
import { showNotice } from "../notices.ts";
import { update } from "../store.ts";
import { removeStem } from "./removeStem.ts";
import {
	activeSong,
	mutateActiveSong,
	setBpm,
	setDuration,
	setStemRole,
	toggleStemMute,
} from "./songCommands.ts";

vi.mock("../notices.ts");

const undo = () => vi.mocked(showNotice).mock.lastCall?.[3]?.undo?.();

beforeEach(() => {
	update({ songs: [createSetlistSong({ id: "song" })], activeSongId: "song" });
});

test("a song follows its stems, unless somebody has made it longer", () => {
	const stems = [200, 600].map((durationSeconds) => {
		return { id: String(durationSeconds), fileName: "", path: "", role: "Drums", durationSeconds };
	});
	const lengthWithoutLongest = (durationSeconds: number) => {
		mutateActiveSong((song) => Object.assign(song, { stems, durationSeconds }));
		removeStem("600");
		return activeSong()?.durationSeconds;
	};
	expect([600, 660].map(lengthWithoutLongest)).toEqual([200, 660]);
});

test("an older version of a stem sounds again once the newer one is removed, and not beside it", () => {
	const stems = ["Drums", "Drums v2", "Keys"].map((id) => {
		return { id, fileName: `${id}.wav`, path: `/${id}.wav`, role: "Drums", durationSeconds: 200 };
	});
	mutateActiveSong((song) => addToMix(song, stems));
	const sounding = () => activeSong()?.stems.flatMap(({ id, muted }) => (muted ? [] : [id]));
	expect(sounding()).toEqual(["Drums v2", "Keys"]);
	removeStem("Drums v2");
	expect(sounding()).toEqual(["Drums", "Keys"]);
	expect(vi.mocked(showNotice).mock.lastCall?.[2]).toContain("older version plays again");
	undo();
	expect(sounding()).toEqual(["Drums v2", "Keys"]);
	toggleStemMute("Drums");
	for (const id of ["Drums v2", "Drums"]) {
		removeStem(id);
		undo();
		expect(sounding()).toEqual(["Drums", "Drums v2", "Keys"]);
	}
});

test("of three mixes, the second sounds again once the first and the third are gone", () => {
	for (const folder of ["First", "Second", "Third"]) {
		const stems = ["Drums", "Keys"].map((role) => {
			const path = `/${folder}/${role}.wav`;
			return { id: path, fileName: `${role}.wav`, path, role, isAdded: folder !== "First" };
		});
		mutateActiveSong((song) => addToMix(song, stems));
	}
	for (const folder of ["First", "Third"]) {
		for (const role of ["Drums", "Keys"]) removeStem(`/${folder}/${role}.wav`);
	}
	expect(activeSong()?.stems.filter(({ muted }) => !muted)).toHaveLength(2);
});

const click: SetlistStem = {
	id: "click",
	fileName: "Click.wav",
	path: "/Click.wav",
	role: "Click",
	isOwnClick: true,
	audioAnalysis: createStemMeasurement({ clickBeats: [[0, 180, 300]] }),
};

test("a song forgets the click that came with it together with the last of its stems", () => {
	const stem = { fileName: "Keys.wav", path: "/Keys.wav", role: "Keys" };
	const clickAfter = (isAdded: boolean) => {
		mutateActiveSong((song) => {
			song.ownClick = click;
			song.stems = [
				{ ...stem, id: "old" },
				{ ...stem, id: "other", isAdded },
			];
		});
		removeStem("old");
		return activeSong()?.ownClick;
	};
	expect([false, true].map(clickAfter)).toEqual([click, null]);
});

test("the band's own click plays at a tempo that is not quite its own, and stays away once it is removed", () => {
	const keys = { id: "keys", fileName: "Keys.wav", path: "/Keys.wav", role: "Keys" };
	mutateActiveSong((song) => {
		Object.assign(song, {
			bpm: 100,
			bpmSource: "audio",
			durationSeconds: 180,
			stems: [keys],
			ownClick: click,
		});
	});
	const rolesAt = (bpm: string) => {
		setBpm(bpm);
		return activeSong()?.stems.map(({ role }) => role);
	};
	expect(["100.3", "100", "101"].map(rolesAt)).toEqual([["Keys", "Click"], ["Keys"], ["Keys", "Click"]]);
	removeStem("click");
	expect(rolesAt("102")).toEqual(["Keys"]);
	// The tempo of the song is still heard in it.
	expect(activeSong()?.analysisStale ?? false).toBe(false);
});

test.each<[string, Partial<SetlistSong>]>([
	["heard", { analysisStale: false }],
	["outdated", { analysisStale: true }],
	["made longer", { durationSeconds: 300 }],
])("with a removed stem comes back what a song that was %s has lost", (_, change) => {
	const stem = { fileName: "Keys.wav", path: "/Keys.wav", role: "Keys", durationSeconds: 100 };
	const first = { ...stem, id: "first", durationSeconds: 200, volumeDb: -7, muted: true };
	const stems = [first, { ...stem, id: "added", path: "/Pad.wav", isAdded: true }, click];
	const heard = { bpm: 120, bpmSource: "audio", ownClick: null, filesCountIn: true } as const;
	mutateActiveSong((song) => Object.assign(song, { ...heard, stems, durationSeconds: 200 }, change));
	const before = structuredClone(activeSong());
	removeStem("first");
	expect(activeSong()).toMatchObject({ stems: [{ id: "added" }], analysisStale: true });
	undo();
	expect(activeSong()).toEqual(before);
});

test("what was changed after a stem was removed outlives its return", () => {
	const stem = { fileName: "Keys.wav", path: "/Keys.wav", role: "Keys", durationSeconds: 100 };
	const stems = ["a", "b"].map((id) => ({ ...stem, id }));
	mutateActiveSong((song) =>
		Object.assign(song, { bpm: 120, bpmSource: "audio", stems, durationSeconds: 100 }),
	);
	removeStem("a");
	setStemRole("b", "Guitars");
	setDuration("3:00");
	undo();
	expect(activeSong()).toMatchObject({
		stems: [{ role: "Keys" }, { role: "Guitars" }],
		durationSeconds: 180,
		analysisStale: true,
	});
});
