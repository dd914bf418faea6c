import type { StemDeepRow } from "../src/analysis/stems/stemDeepAnalyzer.ts";
import type { BuildSettings } from "../src/core/project/projectModel.ts";
import { createSongModel, type SongModel } from "../src/core/project/songModel.ts";
import { type PlannedShow, planShow as planProject } from "../src/planning/plannedShow.ts";
import { projectOf, stemAnalysis, stemRow } from "./stemRows.ts";

export interface SongOfShow extends Partial<SongModel> {
	stems?: Partial<StemDeepRow>[];
}

/** A show with 4 bars between its songs, which are 200 s long unless they say otherwise. */
export function planShow(songs: readonly SongOfShow[], settings: BuildSettings = {}): PlannedShow {
	const models = songs.map(({ stems: _, ...song }, index) => {
		const id = `song${index + 1}`;
		return { ...createSongModel({ id, name: `Title ${index + 1}`, durationSeconds: 200 }), ...song };
	});
	const stems = models.flatMap(({ id, durationSeconds }, index) =>
		(songs[index]?.stems ?? []).map((stem) => stemRow({ songId: id, durationSeconds, ...stem })),
	);
	const project = { ...projectOf(models), buildSettings: { timelineGapBars: 4, ...settings } };
	return planProject(project, stemAnalysis(stems));
}
