import { expect, test } from "vitest";
import { projectOf, stemAnalysis, stemRow } from "../../../test/stemRows.ts";
import { createSongModel } from "../../core/project/songModel.ts";
import { analyzeSongDeep } from "../songs/songDeepAnalyzer.ts";
import { applyAutoMixToStemAnalysis } from "./stemAutoMixPlanner.ts";
import { getStemMixProfile } from "./stemMixProfiles.ts";

test("the mix sets every level but those that the user set, and leaves songs that were not measured", () => {
	const measured = { integratedLufs: -13.01, peakDbfs: -8 };
	const drums = stemRow({ role: "drums" }, measured);
	const bass = stemRow({ role: "bass", volumeDb: -9, volumeDbSource: "manual" }, measured);
	const unmeasured = stemRow({ songId: "song2", volumeDb: -5 });
	const stems = stemAnalysis([drums, bass, unmeasured]);
	const songs = ["song1", "song2"].map((id) => createSongModel({ id }));

	const profile = getStemMixProfile(undefined);
	expect(applyAutoMixToStemAnalysis(stems, analyzeSongDeep(projectOf(songs), stems), profile)).toEqual({
		profileId: "pop_rock",
		appliedCount: 1,
		levels: [{ songId: "song1", stemId: drums.stemId, volumeDb: 1, warning: null }],
		songsWithoutLoudness: ["song2"],
	});
	expect(stems.stems.map(({ volumeDb }) => volumeDb)).toEqual([1, -9, -5]);
});

test("a playback alone keeps its level, also beside a silent full mix", () => {
	const measured = { integratedLufs: -14, peakDbfs: -3 };
	const playback = stemRow({ role: "instrumental" }, measured);
	const mix = stemRow({ role: "master", muted: true, coveredByStems: true }, measured);
	const stems = stemAnalysis([playback, mix]);
	const songs = projectOf([createSongModel({ id: "song1" })]);
	applyAutoMixToStemAnalysis(stems, analyzeSongDeep(songs, stems), getStemMixProfile(undefined));
	expect(stems.stems.map(({ volumeDb }) => volumeDb)).toEqual([0, 0]);
});
