import { expect, test } from "vitest";
import { findStereoHalves } from "./stereoHalves.ts";

test.each([
	[
		["Home_DRUM BUS.L.wav", "Home_DRUM BUS.R.wav"],
		[-1, 1],
	],
	[
		["Gtr (Right).wav", "Gtr (Left).wav"],
		[1, -1],
	],
	[
		["Chor links.wav", "Chor rechts.wav", "Chor.wav"],
		[-1, 1, undefined],
	],
	[["Keys L.wav", "Pad R.wav"], []],
	[["Vocal.wav", "Vocar.wav"], []],
])("%s", (names, sides) => {
	const stems = (channels: number) =>
		names.map((fileName) => ({ stemId: fileName, songId: "song", fileName, fileInfo: { channels } }));
	const halves = findStereoHalves(stems(1));
	expect(names.map((name) => halves.get(name))).toEqual(names.map((_, index) => sides[index]));
	expect(findStereoHalves(stems(2)).size).toBe(0);
});
