import { expect, test } from "vitest";
import { projectOf, stemAnalysis, stemRow } from "../../../test/stemRows.ts";
import { createSongModel, type SongModel } from "../../core/project/songModel.ts";
import { mergeAudioSectionsIntoSongDeep } from "./engineSections.ts";
import { analyzeSongDeep } from "./songDeepAnalyzer.ts";

/** The song's sections after the engine heard new ones at these seconds in its full mix. */
function sectionsAfter(starts: readonly number[], song: Partial<SongModel> = {}) {
	const wrong = { name: "Wrong", startSeconds: 8, endSeconds: 16, confidence: 0.9 };
	const heard = starts.map((startSeconds, index) => ({
		name: "Part",
		startSeconds,
		endSeconds: starts[index + 1] ?? 60,
		confidence: 0.4,
	}));
	const stems = stemAnalysis([
		stemRow({ role: "click" }, { durationSeconds: 70, sections: [wrong, wrong] }),
		stemRow({ role: "lead_vocal" }, { durationSeconds: 50, sections: [wrong, wrong] }),
		stemRow({ role: "master" }, { durationSeconds: 60, sections: heard }),
	]);
	const project = projectOf([createSongModel({ id: "song1", bpm: 120, ...song })]);
	const [row] = mergeAudioSectionsIntoSongDeep(analyzeSongDeep(project, stems), stems).songs;
	return row?.sections.map(({ name, startBeat, startSeconds }) => [name, startBeat, startSeconds]);
}

const verse = { name: "Verse", startSeconds: 0, endSeconds: 60, confidence: 1 };

test("the sections of the longest musical stem lie on the bars of the song", () => {
	expect(sectionsAfter([0, 10, 31])).toEqual([
		["Part 1", 0, 0],
		["Part 2", 20, 10],
		["Part 3", 64, 32],
	]);
	expect(sectionsAfter([0, 10.1, 31], { timeSignature: "3/4" })).toEqual([
		["Part 1", 0, 0],
		["Part 2", 21, 10.5],
		["Part 3", 63, 31.5],
	]);
});

test.each<[string, number[], Partial<SongModel>, string[]]>([
	["several replace what the song had", [0, 20], { sections: [verse] }, ["Part 1", "Part 2"]],
	["a single one replaces only a missing list", [0], {}, ["Part"]],
	["a single one leaves a real list alone", [0], { sections: [verse] }, ["Verse"]],
	["none replaces a section of the user", [0, 20], { sections: [{ ...verse, source: "user" }] }, ["Verse"]],
])("of heard sections, %s", (_, starts, song, names) => {
	expect(sectionsAfter(starts, song)?.map(([name]) => name)).toEqual(names);
});
