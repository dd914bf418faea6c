import { LIVE_VOLUME_MIN, type TrackAutomation } from "../compiler/automation/stemFaderMutePlan.ts";
import { groupBy } from "../core/groupBy.ts";
import { roundTo } from "../core/numbers.ts";
import type { LaneAssignment } from "../planning/laneAssignment.ts";
import type { TimelineSong } from "../planning/setlistTimeline.ts";
import type { AutomationStep } from "../writers/automationEnvelopes.ts";

type StemOnLane = Pick<LaneAssignment, "targetTrack" | "startBeat" | "durationBeats">;

/** A part of the show in which something plays all the time. */
type PlayedStretch = Pick<TimelineSong, "startBeat" | "contentStartBeat" | "stopBeat">;

/** The levels of the lanes, with each lane closed where neither a song nor a stem of its own plays. */
export function closeFadersBetweenSongs(
	levels: readonly TrackAutomation[],
	stems: readonly StemOnLane[],
	songs: readonly PlayedStretch[],
): TrackAutomation[] {
	const levelsOfLanes = new Map(levels.map((lane) => [lane.trackPath, lane]));
	const lanes = groupBy(stems, ({ targetTrack }) => targetTrack);
	return Array.from(lanes, ([trackPath, onLane]) => {
		const level = levelsOfLanes.get(trackPath) ?? { initialValue: 1, steps: [] };
		const steps = findPlayedStretches(songs, onLane).flatMap((stretch) => openFader(level, stretch));
		return { trackPath, initialValue: LIVE_VOLUME_MIN, steps };
	});
}

/** A click or timecode can go on after its song. */
function findPlayedStretches(
	songs: readonly PlayedStretch[],
	onLane: readonly StemOnLane[],
): PlayedStretch[] {
	const played = onLane.map(({ startBeat, durationBeats }) => {
		return { startBeat, contentStartBeat: startBeat, stopBeat: roundTo(3, startBeat + durationBeats) };
	});
	const stretches: PlayedStretch[] = [];
	for (const stretch of [...songs, ...played].sort((a, b) => a.startBeat - b.startBeat)) {
		const last = stretches.at(-1);
		if (last && stretch.startBeat <= last.stopBeat) last.stopBeat = Math.max(last.stopBeat, stretch.stopBeat);
		else stretches.push({ ...stretch });
	}
	return stretches;
}

/** It opens with the count-in, at the level of the first sound. */
function openFader(
	{ initialValue, steps }: Pick<TrackAutomation, "initialValue" | "steps">,
	{ startBeat, contentStartBeat, stopBeat }: PlayedStretch,
): AutomationStep[] {
	const first = steps.findLast((step) => step.startBeat <= contentStartBeat);
	return [
		{ startBeat, value: first?.value ?? initialValue },
		...steps.filter((step) => step.startBeat > contentStartBeat && step.startBeat < stopBeat),
		{ startBeat: stopBeat, value: LIVE_VOLUME_MIN },
	];
}
