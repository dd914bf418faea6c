import { buildMeterPlan, buildTempoPlan } from "../src/analysis/songs/sessionAnalysisBuilder.ts";
import { analyzeSongDeep } from "../src/analysis/songs/songDeepAnalyzer.ts";
import type { StemDeepRow } from "../src/analysis/stems/stemDeepAnalyzer.ts";
import { createSongModel, type SongModel } from "../src/core/project/songModel.ts";
import { buildGoldLaneAssignmentPlan } from "../src/planning/laneAssignment.ts";
import { buildGoldLocatorPlan } from "../src/planning/locatorPlan.ts";
import { buildGoldTimeline } from "../src/planning/setlistTimeline.ts";
import { projectOf, stemAnalysis, stemRow } from "./stemRows.ts";

export interface SongOfShow extends Partial<SongModel> {
	stems?: Partial<StemDeepRow>[];
}

/** All plans of a show, as the compiler's stages get them. Songs are 200 s long unless they say otherwise. */
export function planShow(songs: readonly SongOfShow[], { ableSet = false } = {}) {
	const models = songs.map(({ stems: _, ...song }, index) => {
		const id = `song${index + 1}`;
		return { ...createSongModel({ id, name: `Title ${index + 1}`, durationSeconds: 200 }), ...song };
	});
	const stemDeepAnalysis = stemAnalysis(
		models.flatMap(({ id, durationSeconds }, index) =>
			(songs[index]?.stems ?? []).map((stem) => stemRow({ songId: id, durationSeconds, ...stem })),
		),
	);
	const songDeepAnalysis = analyzeSongDeep(projectOf(models), stemDeepAnalysis);
	const meterPlan = buildMeterPlan(songDeepAnalysis);
	const timeline = buildGoldTimeline(songDeepAnalysis, { gapBars: 4, meterPlan });
	return {
		songDeepAnalysis,
		stemDeepAnalysis,
		meterPlan,
		timeline,
		tempoPlan: buildTempoPlan(songDeepAnalysis, timeline),
		locatorPlan: buildGoldLocatorPlan(timeline, songDeepAnalysis, { ableSet }),
		laneAssignmentPlan: buildGoldLaneAssignmentPlan(stemDeepAnalysis, timeline, { warpEnabled: false }),
	};
}
