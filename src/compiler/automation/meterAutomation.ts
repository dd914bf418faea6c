import type { MeterPlan } from "../../analysis/songs/sessionAnalysisBuilder.ts";
import { encodeLiveTimeSignature, parseTimeSignature } from "../../live-set/timeSignature.ts";
import type { TimelinePlan, TimelineSong } from "../../planning/setlistTimeline.ts";
import {
	type AutomationEvent,
	BOOT_TIME,
	DEFAULT_METER_TIMESIG_VALUE as FOUR_FOUR,
} from "../../writers/automationEnvelopes.ts";
import { realSteps } from "./automationSteps.ts";

/** The meter that a song gets in the set, and why. */
export interface PerSongDecision {
	songId: string;
	title: string;
	startBeat: number;
	sourceMeter: string;
	effectiveMeter: string;
	confidence: number;
	reason: string;
}

/** A song that is written in 4/4 although something speaks for another meter. */
export type SkippedMeter = Pick<PerSongDecision, "songId" | "sourceMeter" | "confidence" | "reason">;

export interface MeterAutomation {
	/** The first one holds the meter in which the set begins. */
	events: AutomationEvent[];
	/** 0 while the meter never changes. */
	insertedEventCount: number;
	perSongDecisions: PerSongDecision[];
	skippedSongs: SkippedMeter[];
}

/** Every song shows the bars in which the timeline laid it out; between songs Live shows 4/4. */
export function planMeterAutomation(
	{ songs }: Pick<TimelinePlan, "songs">,
	{ songMeters }: Pick<MeterPlan, "songMeters">,
): MeterAutomation {
	const rows = new Map(songMeters.map((row) => [row.songId, row]));
	const perSongDecisions = songs.map((song) => decideMeter(song, rows.get(song.songId)));
	const skippedSongs = perSongDecisions
		.filter(({ sourceMeter, effectiveMeter }) => sourceMeter !== effectiveMeter)
		.map(({ songId, sourceMeter, confidence, reason }) => ({ songId, sourceMeter, confidence, reason }));
	const meters = perSongDecisions.map(({ effectiveMeter }) =>
		meterStringToTimeSignatureValue(effectiveMeter),
	);
	const events = meterEvents(songs, meters);
	const insertedEventCount = events.length > 1 ? events.length : 0;
	return { events, insertedEventCount, perSongDecisions, skippedSongs };
}

function decideMeter(song: TimelineSong, planned?: MeterPlan["songMeters"][number]): PerSongDecision {
	const { songId, title, startBeat } = song;
	const effectiveMeter = planned?.meter ?? song.meter;
	const sourceMeter = planned?.sourceMeter ?? song.meter;
	const confidence = planned?.confidence ?? song.meterConfidence;
	const decider = planned ? "meter_plan" : "timeline";
	const acceptance =
		effectiveMeter === "4/4"
			? `source_is_4_4_no_change:${decider}`
			: `${decider}_accepted:${effectiveMeter}@${confidence.toFixed(2)}`;
	const reason = planned && sourceMeter !== effectiveMeter ? planned.source : acceptance;
	return { songId, title, startBeat, sourceMeter, effectiveMeter, confidence, reason };
}

function meterStringToTimeSignatureValue(meter: string): number {
	const signature = parseTimeSignature(meter);
	return signature ? encodeLiveTimeSignature(signature.numerator, signature.denominator) : FOUR_FOUR;
}

/** Live shows a marker at every event. */
function meterEvents(songs: readonly TimelineSong[], meters: readonly number[]): AutomationEvent[] {
	const steps = songs.flatMap(({ startBeat, stopBeat }, index) => [
		{ startBeat, value: meters[index] ?? FOUR_FOUR },
		{ startBeat: Math.min(stopBeat, songs[index + 1]?.startBeat ?? stopBeat), value: FOUR_FOUR },
	]);
	const firstMeter = meters[0] ?? FOUR_FOUR;
	const changes = realSteps(steps, firstMeter).map(({ startBeat: time, value }) => ({ time, value }));
	return [{ time: BOOT_TIME, value: firstMeter }, ...changes];
}
