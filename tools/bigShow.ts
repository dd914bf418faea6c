/*
 * Builds an artificial show of any size for the benchmarks, with the same sections and stems in
 * each song. The stem files are created before the show is planned, but stay empty.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { planShow } from "../test/plannedShow.ts";

const SECTIONS = 10;
const STEMS = [
	["drums", 5],
	["instrumental", 5],
	["background_vocals", 3],
	["bass", 2],
	["lead_vocal", 1],
] as const;

/** The plans of a show of 16 stems for each song, with an empty file for every stem. */
export function makeShow(project: string, songCount: number) {
	// Repeats each role by its count, 16 entries in all: stems 1 to 5 are drums, stem 6 is the
	// first instrumental.
	const lanes = STEMS.flatMap(([role, count]) => Array.from({ length: count }, () => role));
	// Tempos run from 90 to 139 and begin again with song 51; ten sections of 20 s make 200 s.
	const songs = Array.from({ length: songCount }, (_, song) => ({
		name: `Song No. ${song + 1}`,
		bpm: 90 + (song % 50),
		sections: Array.from({ length: SECTIONS }, (_, index) => ({
			name: index % 2 ? "Chorus" : "Verse",
			startSeconds: index * 20,
			endSeconds: (index + 1) * 20,
			confidence: 1,
			source: "user",
		})),
		stems: lanes.map((role, stem) => {
			const relativePath = `Samples/Song ${song + 1}/Stem ${stem + 1}.wav`;
			return { role, relativePath, fileName: `Stem ${stem + 1}.wav`, filePath: join(project, relativePath) };
		}),
	}));
	for (const { filePath } of songs.flatMap(({ stems }) => stems)) {
		mkdirSync(dirname(filePath), { recursive: true });
		writeFileSync(filePath, "");
	}
	return planShow(songs);
}
