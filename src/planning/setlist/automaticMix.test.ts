import { expect, test } from "vitest";
import { applyAutoMixToSongStems } from "./automaticMix.ts";
import { createSetlistSong, type SetlistStem } from "./setlistSong.ts";
import { addToMix, stemsInMix } from "./songMix.ts";

test("the automatic mix reads the role from the slot and leaves the user's levels alone", () => {
	const stem = (role: string, values: Partial<SetlistStem> = {}): SetlistStem => {
		const fileName = `${role}.wav`;
		return { id: role, fileName, path: `/stems/${fileName}`, role, loudnessLufs: -14, ...values };
	};
	const song = createSetlistSong({
		integratedLufs: -10,
		stems: [
			stem("Main Vocals"),
			stem("Backing Vocals"),
			stem("Backing Vocals", { volumeDb: 3, volumeDbSource: "manual" }),
			stem("Bass", { loudnessLufs: undefined }),
			stem("FX"),
			stem("Misc"),
			stem("Guide Vocals"),
		],
	});
	applyAutoMixToSongStems(song);
	expect(song.stems.map(({ role, volumeDb }) => [role, volumeDb])).toEqual([
		["Main Vocals", 0],
		["Backing Vocals", -6],
		["Backing Vocals", 3],
		["Bass", 0],
		["FX", -5],
		["Misc", -5],
		["Guide Vocals", 0],
	]);
});

test("music that sounds alone is not turned down", () => {
	const stem = (fileName: string, values: Partial<SetlistStem> = {}): SetlistStem => {
		return {
			id: fileName,
			fileName,
			path: `/${fileName}`,
			role: "Instrumental",
			loudnessLufs: -14,
			...values,
		};
	};
	const levels = (...stems: SetlistStem[]) => {
		const song = createSetlistSong({ name: "Home", integratedLufs: -14, stems });
		applyAutoMixToSongStems(song);
		return song.stems.map(({ volumeDb }) => volumeDb);
	};
	expect(levels(stem("Playback.wav"))).toEqual([0]);
	expect(levels(stem("Playback.wav"), stem("Click.wav", { role: "Click" }))).toEqual([0, 0]);
	expect(levels(stem("Playback.wav"), stem("Sung.wav", { muted: true }))).toEqual([-9, -9]);
	expect(levels(stem("Playback.wav", { muted: true }), stem("Playback v2.wav"))).toEqual([0, 0]);
	expect(levels(stem("Playback.wav"), stem("Full Mix.wav", { role: "Full Mix" }))).toEqual([0, 0]);
	expect(levels(stem("Keys.wav"), stem("Guitars.wav"))).toEqual([-9, -9]);
});

test("a new mix is as loud as the last one", () => {
	const mixes = ["First", "Second", "Third"].map((folder, index) =>
		["Drums", "Bass", "Keys"].map((role): SetlistStem => {
			const path = `/${folder}/Home/${role}.wav`;
			const isAdded = index > 0;
			return { id: path, fileName: `${role}.wav`, path, role, isAdded, loudnessLufs: -14 };
		}),
	);
	const song = createSetlistSong({ name: "Home", integratedLufs: -10 });
	const levels = mixes.map((mix) => {
		addToMix(song, mix);
		applyAutoMixToSongStems(song);
		return stemsInMix(song).map(({ volumeDb }) => volumeDb);
	});
	expect(levels).toEqual(mixes.map(() => [2, -3, -2]));
});
