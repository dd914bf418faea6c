import {
	buildGoldTimeline,
	type SongToPlace,
	type TimelineOptions,
} from "../src/planning/setlistTimeline.ts";

/** A timeline of songs in 4/4 at 120 BPM, 200 s long after one bar of count-in, unless they say otherwise. */
export function placeSongs(songs: readonly Partial<SongToPlace>[], options: TimelineOptions = {}) {
	const rows = songs.map((song, index) => ({
		songId: `song${index + 1}`,
		title: `Title ${index + 1}`,
		orderIndex: index + 1,
		gapBarsBefore: null,
		countInBars: 1,
		clickOn: true,
		durationSeconds: 200,
		bpm: 120,
		bpmConfidence: 1,
		meter: "4/4",
		meterConfidence: 1,
		...song,
	}));
	return buildGoldTimeline({ songs: rows }, options);
}
