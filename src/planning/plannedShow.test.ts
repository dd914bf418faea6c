import { expect, test } from "vitest";
import { buildMeterPlan } from "../analysis/songs/sessionAnalysisBuilder.ts";
import { analyzeSongDeep } from "../analysis/songs/songDeepAnalyzer.ts";
import { createProjectModel } from "../core/project/projectModel.ts";
import { createSongModel, type SongModel } from "../core/project/songModel.ts";
import { groupBy } from "../import/groupBy.ts";
import { buildGoldLaneAssignmentPlan, type StemToPlace } from "./laneAssignment.ts";
import { buildGoldLocatorPlan } from "./locatorPlan.ts";
import { buildGoldTimeline, meterBarBeats, type TimelinePlan } from "./setlistTimeline.ts";

const SONG_COUNT = 25;
const METERS = ["3/4", "4/4", "6/8", "4/4", "7/8", "12/8"];
const ROLES = ["drums", "bass", "master", "instrumental", "click", "cue", "ltc", "lead_vocal", "misc"];

/** A setlist in which meters, gaps, count-ins, tempos and stems meet in another way for every seed. */
function planShow(seed: number, ableSet: boolean) {
	const pick = <Item>(items: readonly Item[], index: number, step: number) =>
		items[(seed * (step + 1) + index * step) % items.length] as Item;
	const songs = Array.from({ length: SONG_COUNT }, (_, index): SongModel => {
		const durationSeconds = 20 + ((seed + index * 37) % 250) + index / 7;
		return {
			...createSongModel({
				id: `song${index}`,
				// The analysis suspects 5/4 in such a name, but the set is written in 4/4.
				name: index % 8 === 5 ? `Take 5/4 No. ${index}` : `Song No. ${index}`,
				bpm: 60 + ((seed * 13 + index * 29) % 120),
				durationSeconds,
				timeSignature: index % 8 === 5 ? "4/4" : pick(METERS, index, 5),
				sections: [0, 10, 17].map((startSeconds) => ({
					name: "Part",
					startSeconds,
					endSeconds: startSeconds + 5,
					confidence: 0.8,
					source: "user",
				})),
			}),
			click: { enabled: true, noteValue: "1/4", sound: "", countIn: pick(["1", "0", "2", "4"], index, 1) },
			placementGapBars: pick([null, 0, -4, 1, 16, -1, 3, 0, -2, 8], index, 3),
			sectionPause: { "10.0": true },
		};
	});
	const stems = songs.flatMap(({ id, durationSeconds }, song) =>
		Array.from(
			{ length: 4 + ((seed + song * 7) % 20) },
			(_, index): StemToPlace => ({
				stemId: `${id}/${index}`,
				songId: id,
				fileName: `${index}.wav`,
				role: pick(ROLES, song + Math.floor(index / 3), 1),
				roleConfidence: 1,
				roleWarnings: [],
				durationSeconds: index === 0 ? durationSeconds : durationSeconds - ((song + index) % 9),
				muted: index % 5 === 4,
			}),
		),
	);
	const project = createProjectModel({ setlist: { id: "", name: "", songs, order: [] } });
	const analysis = analyzeSongDeep(project, { generatedAt: "", stemCount: 0, stems: [], skippedStems: [] });
	const meterPlan = buildMeterPlan(analysis);
	const timeline = buildGoldTimeline(analysis, { gapBars: 4, meterPlan });
	const lanes = buildGoldLaneAssignmentPlan({ stems, skippedStems: [] }, timeline, { warpEnabled: false });
	const locators = buildGoldLocatorPlan(timeline, analysis, { ableSet });
	return { stems, timeline, lanes, locators, meters: meterPlan.songMeters.map(({ meter }) => meter) };
}

/** Song starts and changes of meter that do not fall on a bar line as Live counts them. */
function beatsOffLiveBars({ songs }: TimelinePlan, meters: readonly string[]): number[] {
	let bar = { start: 0, beats: meterBarBeats(meters[0] ?? "") };
	const changes = songs.flatMap(({ startBeat, stopBeat }, index) => [
		{ start: startBeat, beats: meterBarBeats(meters[index] ?? "") },
		{ start: Math.min(stopBeat, songs[index + 1]?.startBeat ?? stopBeat), beats: 4 },
	]);
	return changes.flatMap((next) => {
		const isOff = (next.start - bar.start) % bar.beats !== 0;
		bar = next;
		return isOff ? [next.start] : [];
	});
}

const shows = Array.from({ length: 20 }, (_, seed) => planShow(seed, seed % 2 === 1));

test("every song starts, ends and changes the meter on a bar line of Live", () => {
	for (const { timeline, meters } of shows) expect(beatsOffLiveBars(timeline, meters)).toEqual([]);
});

test("no track plays two stems at once", () => {
	for (const { lanes } of shows) {
		const clips = groupBy(lanes.laneAssignments, ({ targetTrack }) => targetTrack);
		for (const onTrack of clips.values()) {
			const overlapping = onTrack.filter(({ startBeat, durationBeats }, index) => {
				const nextStart = onTrack[index + 1]?.startBeat ?? Number.POSITIVE_INFINITY;
				return durationBeats <= 0 || startBeat + durationBeats > nextStart + 0.0005;
			});
			expect(overlapping).toEqual([]);
		}
	}
});

test("every stem plays to its end or is named with its song", () => {
	for (const { stems, lanes, timeline } of shows) {
		const titles = new Map(timeline.songs.map(({ songId, title }) => [songId, title]));
		const played = new Map(lanes.laneAssignments.map((clip) => [clip.stemId, clip.durationSeconds]));
		const incomplete = stems.filter(({ stemId, durationSeconds }) => played.get(stemId) !== durationSeconds);
		const unnamed = incomplete.filter(({ songId, fileName }) => {
			const beginning = `Song "${titles.get(songId)}": "${fileName}" `;
			return !lanes.warnings.some((warning) => warning.startsWith(beginning));
		});
		expect(incomplete.length).toBeGreaterThan(0);
		expect(unnamed).toEqual([]);
	}
});

test("every song has its start, its pause in AbleSet and, before a gap, its stop", () => {
	for (const { timeline, locators } of shows) {
		const onRuler = locators.locatorPlan.filter(({ arrangementLocator }) => arrangementLocator);
		const expected = timeline.songs.flatMap(({ songId, suppressStopMarker }) => [
			`${songId} song_start`,
			...(locators.ableSet ? [`${songId} section`] : []),
			...(suppressStopMarker ? [] : [`${songId} stop`]),
		]);
		expect(onRuler.map(({ songId, type }) => `${songId} ${type}`)).toEqual(expected);
	}
});
