import { expect, test } from "vitest";
import { planShow, type SongOfShow } from "../../../test/plannedShow.ts";
import { planMeterAutomation } from "./meterAutomation.ts";

/** 96 beats at 120 BPM, so that a song ends on a bar line of any meter here. */
const song = (timeSignature: string, placementGapBars = 1): SongOfShow => ({
	timeSignature,
	timeSignatureSource: "user",
	placementGapBars,
	bpm: 120,
	durationSeconds: 48,
});

test.each<[string, SongOfShow[], string[]]>([
	["4/4 throughout", [song("4/4"), song("4/4")], ["boot 201"]],
	["a song in another meter", [song("4/4"), song("6/8"), song("4/4")], ["boot 201", "104 302", "200 201"]],
	["a show that begins in one", [song("3/4"), song("3/4")], ["boot 200", "108 201", "112 200", "208 201"]],
	["a meter that only the user knows", [song("5/4")], ["boot 202", "120 201"]],
	["a seamless join in one meter", [song("6/8"), song("6/8", 0)], ["boot 302", "204 201"]],
	["a seamless join of two", [song("6/8"), song("12/8", 0)], ["boot 302", "108 308", "204 201"]],
	["an overlap: 4/4 from the next start", [song("6/8"), song("4/4", -4)], ["boot 302", "96 201"]],
])("%s", (_, songs, expected) => {
	const { timelinePlan: timeline, meterPlan } = planShow(songs);
	const { events } = planMeterAutomation(timeline, meterPlan);
	expect(events.map(({ time, value }) => `${time < 0 ? "boot" : time} ${value}`)).toEqual(expected);
});

test("a meter that the analysis only suspects is named, and the song is written in 4/4", () => {
	const { timelinePlan: timeline, meterPlan } = planShow([{ name: "Take 5/4" }, song("6/8")]);
	expect(planMeterAutomation(timeline, meterPlan)).toMatchObject({
		skippedSongs: [{ songId: "song1", sourceMeter: "5/4", reason: "non_standard_filtered:5/4" }],
		perSongDecisions: [
			{ effectiveMeter: "4/4" },
			{ effectiveMeter: "6/8", reason: "meter_plan_accepted:6/8@1.00" },
		],
	});
});
