import type { IdSource } from "../../live-set/ids.ts";
import type { SetText } from "../../live-set/openSets.ts";
import { findTagBlock, readAttrInt } from "../../live-set/tagBlocks.ts";
import type { TextEdit } from "../../live-set/textEdits.ts";
import type { TrackEntry } from "../../live-set/tracks.ts";
import type { LaneAssignment } from "../../planning/laneAssignment.ts";
import {
	type AutomationEvent,
	type AutomationEventType,
	buildAutomationEnvelopeXml,
	buildStepAutomationEvents,
	envelopeEdits,
	setManual,
	speakerTargetId,
	volumeTargetId,
} from "../../writers/automationEnvelopes.ts";
import { resolveAudioTrackByGroupAndName } from "../../writers/targetTracks.ts";
import { realSteps } from "./automationSteps.ts";
import type { StemFaderMutePlan, TrackAutomation } from "./stemFaderMutePlan.ts";

/** What the whole set plays at; the first event of each holds from the beginning. Null keeps the set's own. */
export interface ShowTiming {
	tempo: readonly AutomationEvent[] | null;
	meter: readonly AutomationEvent[] | null;
}

/** The edits that give the set this timing in place of its own; none when it has no parameters for it. */
export function timingEdits(
	{ xml, tracks }: SetText,
	{ tempo, meter }: ShowTiming,
	allocId: IdSource,
): TextEdit[] {
	const tracksEnd = tracks.at(-1)?.end;
	// Its name until Live 11 is the second one.
	const mainTrack = findTagBlock(xml, "MainTrack", tracksEnd) ?? findTagBlock(xml, "MasterTrack", tracksEnd);
	if (!mainTrack) return [];

	const manualValues: TextEdit[] = [];
	const envelopes: string[] = [];
	for (const [name, eventType, events] of [
		["Tempo", "FloatEvent", tempo],
		["TimeSignature", "EnumEvent", meter],
	] as const) {
		if (!events) continue;
		const parameter = findTagBlock(mainTrack.content, name)?.content ?? "";
		const pointeeId = readAttrInt(parameter, "AutomationTarget", "Id");
		if (pointeeId === undefined) return [];
		manualValues.push(...setManual(mainTrack.content, name, events[0]?.value ?? 0, mainTrack.start));
		// Live saves both envelopes even when nothing ever changes.
		envelopes.push(buildAutomationEnvelopeXml({ pointeeId, events, allocId, eventType }));
	}
	return [...manualValues, ...envelopeEdits(mainTrack.content, envelopes, mainTrack.start)];
}

/** The edits that move the faders and switches of the lanes, and the lanes that have no track of their own. */
export function laneEdits(
	{ tracks }: SetText,
	laneAssignments: readonly Pick<LaneAssignment, "groupTarget" | "targetTrack">[],
	{ trackVolumeAutomation, trackMuteAutomation }: StemFaderMutePlan,
	allocId: IdSource,
): { edits: TextEdit[]; missingLanes: Set<string> } {
	const volumes = new Map(trackVolumeAutomation.map((lane) => [lane.trackPath, lane]));
	const mutes = new Map(trackMuteAutomation.map((lane) => [lane.trackPath, lane]));
	const groups = new Map(laneAssignments.map(({ groupTarget, targetTrack }) => [targetTrack, groupTarget]));
	const automated = new Set<TrackEntry>();
	const edits: TextEdit[] = [];
	const missingLanes = new Set<string>();
	for (const [lane, group] of groups) {
		const { track } = resolveAudioTrackByGroupAndName(tracks, group, lane);
		const faderId = track && volumeTargetId(track.xml);
		const switchId = track && speakerTargetId(track.xml);
		if (!track || !faderId || !switchId || automated.has(track)) {
			missingLanes.add(lane);
			continue;
		}
		automated.add(track);
		const volume = volumes.get(lane);
		const mute = mutes.get(lane);
		const envelopes: string[] = [];
		if (volume) envelopes.push(stepEnvelope(volume, faderId, "FloatEvent", allocId));
		// For a lane that is muted throughout the show, the switch alone is enough.
		if (mute?.steps.some(({ value }) => value !== mute.initialValue)) {
			envelopes.push(stepEnvelope(mute, switchId, "BoolEvent", allocId));
		}
		edits.push(...setManual(track.xml, "Speaker", mute?.initialValue !== 0, track.start));
		if (envelopes.length > 0) edits.push(...envelopeEdits(track.xml, envelopes, track.start));
	}
	return { edits, missingLanes };
}

function stepEnvelope(
	{ initialValue, steps }: TrackAutomation,
	pointeeId: number,
	eventType: AutomationEventType,
	allocId: IdSource,
): string {
	const events = buildStepAutomationEvents(realSteps(steps, initialValue), initialValue);
	return buildAutomationEnvelopeXml({ pointeeId, events, allocId, eventType });
}
