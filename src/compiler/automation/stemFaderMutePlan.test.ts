import { expect, test } from "vitest";
import { stemRow } from "../../../test/stemRows.ts";
import { buildStemFaderMutePlan, dbToLinearGain, type TrackAutomation } from "./stemFaderMutePlan.ts";

/** One stem for each song on the same lane. */
function planLane(
	stems: readonly { volumeDb?: number; muted?: boolean }[],
	{
		groupTarget = "DRUMS",
		loudnessGains = {},
	}: { groupTarget?: string; loudnessGains?: Record<string, number> } = {},
) {
	const rows = stems.map((stem, index) => stemRow({ songId: `song${index}`, ...stem }));
	const laneAssignments = rows.map(({ stemId, songId }, index) => ({
		stemId,
		songId,
		groupTarget,
		targetTrack: "Lane",
		startBeat: 100 * (index + 1),
		durationBeats: 90,
	}));
	const plan = buildStemFaderMutePlan(laneAssignments, rows, loudnessGains);
	const stepsOf = ([lane]: TrackAutomation[]) =>
		lane?.steps.map(({ startBeat, value }) => [startBeat, value]);
	return { volume: stepsOf(plan.trackVolumeAutomation), mute: stepsOf(plan.trackMuteAutomation) };
}

test.each([
	[0, 1],
	[-3, 0.707946],
	[6, 1.995262],
	[10, 1.99526238],
	[-130, 0.0003162277571],
])("%s dB is the gain %s", (levelDb, gain) => expect(dbToLinearGain(levelDb)).toBe(gain));

test("every stem has its own level and mute, and a lane without any stands still", () => {
	expect(planLane([{}, {}])).toEqual({});
	expect(planLane([{}, { volumeDb: -3 }, {}])).toEqual({
		volume: [
			[100, 1],
			[200, 0.707946],
			[300, 1],
		],
	});
	expect(planLane([{ muted: true }, {}]).mute).toEqual([
		[100, 0],
		[200, 1],
	]);
});

test("a song's loudness gain comes on top of its stems' levels", () => {
	const { volume } = planLane([{ volumeDb: -1 }, {}], { loudnessGains: { song0: 3 } });
	expect(volume).toEqual([
		[100, 1.258925],
		[200, 1],
	]);
});

test("a muted timecode stem leaves the other songs their generated timecode", () => {
	expect(planLane([{ muted: true }], { groupTarget: "8 LTC TIMECODE" }).mute).toEqual([
		[0, 1],
		[100, 0],
		[190, 1],
	]);
});
