import { expect, test } from "vitest";
import { createStemMeasurement } from "../../core/project/songModel.ts";
import { createSetlistSong } from "./setlistSong.ts";
import { findOpening } from "./songOpening.ts";

// In seconds at 120 BPM, where a bar takes two.
test.each<[string, { click: number; accent?: number; music: number }, number]>([
	["is cut off by the files", { click: 0.2, accent: 1.2, music: 1.2 }, 1.2],
	["begins a bar before the music", { click: 1.2, accent: 1.2, music: 3.2 }, 1.2],
	["begins behind a pick-up", { click: 2, accent: 2, music: 1.5 }, 2],
	["begins half a bar after the music", { click: 1, accent: 2, music: 0 }, 0],
	["sounds alike on all beats, from the music on", { click: 1.2, music: 1.2 }, 1.2],
	["does so and is cut off by the files", { click: 0.2, music: 0.7 }, 0.7],
	["does so before music that leaves out its first beat", { click: 0, music: 0.5 }, 0],
])("a song is counted into the first bar of a click that %s", (_, { click, accent, music }, firstBar) => {
	const clickBeats = [[click, click + 60, 120] as const];
	const clickAccents = accent === undefined ? [] : [[accent, accent + 58, 29] as const];
	const measured = { Click: { clickBeats, clickAccents }, Drums: { firstSoundSeconds: music } };
	const stems = Object.entries(measured).map(([role, result]) => {
		const audioAnalysis = createStemMeasurement(result);
		return { id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role, audioAnalysis };
	});
	const song = createSetlistSong({ bpm: 120, stems });
	expect(findOpening(song)).toEqual({ clickSeconds: click, firstBarSeconds: firstBar, musicSeconds: music });
});

test("a click that sets in in the middle of a song leaves its beginning to the band", () => {
	const stems = Object.entries({ Click: 30, Drums: 0.5 }).map(([role, firstSoundSeconds]) => {
		const audioAnalysis = createStemMeasurement({ firstSoundSeconds });
		return { id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role, audioAnalysis };
	});
	const opening = { clickSeconds: 0, firstBarSeconds: 0, musicSeconds: 0.5 };
	expect(findOpening(createSetlistSong({ bpm: 120, stems }))).toEqual(opening);
});
