import { expect, test } from "vitest";
import { assignStem } from "../../test/stemAssignments.ts";
import { projectOf, stemAnalysis, stemRow } from "../../test/stemRows.ts";
import { createSongModel } from "../core/project/songModel.ts";
import { planShow } from "../planning/plannedShow.ts";
import { buildPlanFromProject } from "./buildPlanFromProject.ts";
import { placePlanOnTimeline } from "./planOnTimeline.ts";

test("the plan names the tracks on which the set plays the stems of overlapping songs", () => {
	const songs = [6, 2].map((stemCount, index) => ({
		...createSongModel({
			id: `song${index}`,
			bpm: 120,
			durationSeconds: 100,
			stemAssignments: Array.from({ length: stemCount }, (_, stem) => assignStem(`/${index}/${stem}.wav`)),
		}),
		placementGapBars: -2,
	}));
	const stems = songs.flatMap(({ id: songId, stemAssignments }) =>
		stemAssignments.map(({ id: stemId, originalFileName: fileName }) =>
			stemRow({ stemId, songId, fileName }),
		),
	);
	const project = projectOf(songs);
	const show = planShow(project, stemAnalysis(stems));
	const { stemPlacements, buildExecutionPlan } = placePlanOnTimeline(
		buildPlanFromProject(project),
		project,
		show,
	);
	const tracks = stemPlacements.map(({ targetTrackName }) => targetTrackName);
	const lanes = [1, 2, 3, 4, 5].map((lane) => `Drums ${lane}`);
	expect(tracks).toEqual([...lanes, "DRUMS", "Drums 4", "Drums 5"]);
	const clips = buildExecutionPlan?.commands.filter(({ type }) => type === "place_audio_clip");
	expect(clips?.map(({ targetTrack }) => targetTrack)).toEqual(tracks);
});
