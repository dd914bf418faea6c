import { expect, test } from "vitest";
import { planShow, type SongOfShow } from "../../test/plannedShow.ts";
import { stemRow } from "../../test/stemRows.ts";
import { groupBy } from "../core/groupBy.ts";
import { meterBarBeats, type TimelinePlan } from "./setlistTimeline.ts";

const SONG_COUNT = 25;
const METERS = ["3/4", "4/4", "6/8", "4/4", "7/8", "12/8"];
const ROLES = [
	"drums",
	"bass",
	"master",
	"instrumental",
	"click",
	"cue",
	"ltc",
	"lead_vocal",
	"misc",
] as const;

/** A setlist in which meters, gaps, count-ins, tempos and stems meet in another way for every seed. */
function planSetlist(seed: number, ableSet: boolean) {
	const pick = <Item>(items: readonly Item[], index: number, step: number) =>
		items[(seed * (step + 1) + index * step) % items.length] as Item;
	const songs = Array.from({ length: SONG_COUNT }, (_, index): SongOfShow => {
		const durationSeconds = 20 + ((seed + index * 37) % 250) + index / 7;
		return {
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
			click: { enabled: true, noteValue: "1/4", sound: "", countIn: pick(["1", "0", "2", "4"], index, 1) },
			placementGapBars: pick([null, 0, -4, 1, 16, -1, 3, 0, -2, 8], index, 3),
			sectionPause: { "10.0": true },
			stems: Array.from({ length: 4 + ((seed + index * 7) % 20) }, (_, stem) => ({
				role: pick(ROLES, index + Math.floor(stem / 3), 1),
				durationSeconds: stem === 0 ? durationSeconds : durationSeconds - ((index + stem) % 9),
				muted: stem % 5 === 4,
			})),
		};
	});
	const show = planShow(songs, { ableSet });
	return {
		stems: show.stemDeepAnalysis.stems,
		timeline: show.timelinePlan,
		lanes: show.laneAssignmentPlan,
		locators: show.locatorPlan,
		meters: show.meterPlan.songMeters.map(({ meter }) => meter),
	};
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

const shows = Array.from({ length: 20 }, (_, seed) => planSetlist(seed, seed % 2 === 1));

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

test("every stem plays to its end, gives way to the next song's click or timecode, or is named with its song", () => {
	for (const { stems, lanes, timeline } of shows) {
		const titles = new Map(timeline.songs.map(({ songId, title }) => [songId, title]));
		const played = new Map(lanes.laneAssignments.map((clip) => [clip.stemId, clip.durationSeconds]));
		const wanted = stems.filter(({ role, muted }) => role !== "ltc" || !muted);
		const incomplete = wanted.filter(({ stemId, durationSeconds, role }) => {
			const givesWay = played.has(stemId) && (role === "click" || role === "ltc");
			// What runs on a moment after a bar line ends there.
			const missingSeconds = (durationSeconds ?? 0) - (played.get(stemId) ?? 0);
			return missingSeconds >= 0.02 && !givesWay;
		});
		const unnamed = incomplete.filter(({ songId, fileName }) => {
			const song = titles.get(songId);
			return !lanes.warnings.some(({ values }) => values.song === song && values.file === fileName);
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

test.each([
	[{}, "auto"],
	[{ autoMixStems: false }, null],
	// The user fills a set of their own.
	[{ simpleAlsAction: false }, null],
])("with %o, the source of a stem's level is %s", (settings, source) => {
	const loudness = { ...stemRow().loudness, integratedLufs: -30, peakDb: -20 };
	const { stemDeepAnalysis, stemMixPlan } = planShow(
		[{ integratedLufs: -14, stems: [{ loudness }] }],
		settings,
	);
	expect(stemDeepAnalysis.stems[0]?.volumeDbSource).toBe(source);
	expect(stemMixPlan?.appliedCount ?? null).toBe(source && 1);
});
