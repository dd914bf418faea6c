import { dbToLiveVolume } from "../../analysis/mix/loudnessNormalizer.ts";
import type { StemDeepRow } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { TIMECODE_GROUP } from "../../analysis/stems/stemRoles.ts";
import { isReferenceRole } from "../../analysis/stems/stemTempoOrder.ts";
import { clamp } from "../../core/clamp.ts";
import { groupBy } from "../../core/groupBy.ts";
import { roundTo } from "../../core/numbers.ts";
import type { LaneAssignment } from "../../planning/laneAssignment.ts";
import type { AutomationStep } from "../../writers/automationEnvelopes.ts";
import { limitSongGains } from "./songGains.ts";

/**
 * Levels and mutes of the stems, as steps of the lanes that play them: a lane carries stems of many songs, so
 * its fader cannot simply stand still. Lanes on which nothing differs from 0 dB or is muted have no entry.
 */
export interface StemFaderMutePlan {
	/** Linear gains. */
	trackVolumeAutomation: TrackAutomation[];
	/** 1 while the lane sounds, 0 while it is muted. */
	trackMuteAutomation: TrackAutomation[];
	/** The ids of the songs that cannot be made as loud as the others. */
	quietSongs: string[];
}

export interface TrackAutomation {
	/** The lane's name. */
	trackPath: string;
	/** Before the first step. */
	initialValue: number;
	steps: AutomationStep[];
}

type StemOnLane = Pick<
	LaneAssignment,
	"stemId" | "songId" | "groupTarget" | "targetTrack" | "startBeat" | "durationBeats"
>;

/** Of a lane's mixer, from a beat on. */
interface LaneState {
	startBeat: number;
	levelDb: number;
	muted: boolean;
}

/** The ends of a fader or send of Live; the lower one is silence. */
export const LIVE_VOLUME_MIN = 0.0003162277571;
export const LIVE_VOLUME_MAX = 1.99526238;

export function dbToLinearGain(levelDb: number): number {
	return clamp(roundTo(6, dbToLiveVolume(levelDb)), LIVE_VOLUME_MIN, LIVE_VOLUME_MAX);
}

export function buildStemFaderMutePlan(
	laneAssignments: readonly StemOnLane[],
	stems: readonly Pick<StemDeepRow, "stemId" | "role" | "volumeDb" | "muted">[],
	loudnessGainsBySongId: Readonly<Record<string, number>> | null = null,
): StemFaderMutePlan {
	const stemsById = new Map(stems.map((stem) => [stem.stemId, stem]));
	const faders = laneAssignments.map((stem) => {
		const { role, volumeDb = 0, muted = false } = stemsById.get(stem.stemId) ?? {};
		return { ...stem, volumeDb, muted, isMusic: !isReferenceRole(role) };
	});
	const { songGains, quietSongs } = limitSongGains(
		loudnessGainsBySongId ?? {},
		faders.filter(({ isMusic }) => isMusic),
	);
	const stateOf = ({ songId, startBeat, volumeDb, muted, isMusic }: (typeof faders)[number]): LaneState => {
		return { startBeat, levelDb: volumeDb + (isMusic ? (songGains.get(songId) ?? 0) : 0), muted };
	};
	const lanes = Array.from(
		groupBy(faders, ({ targetTrack }) => targetTrack),
		([trackPath, onLane]) => {
			const states = [...statesBetweenStems(onLane), ...onLane.map(stateOf)];
			return { trackPath, states: states.sort((a, b) => a.startBeat - b.startBeat) };
		},
	);
	return {
		trackVolumeAutomation: automate(lanes, ({ levelDb }) => dbToLinearGain(levelDb)),
		trackMuteAutomation: automate(lanes, ({ muted }) => (muted ? 0 : 1)),
		quietSongs,
	};
}

/** A lane keeps the state of a stem until its next one, unless generated timecode plays between them. */
function statesBetweenStems(onLane: readonly StemOnLane[]): LaneState[] {
	if (onLane[0]?.groupTarget !== TIMECODE_GROUP) return [];
	const ends = onLane.map(({ startBeat, durationBeats }) => roundTo(3, startBeat + durationBeats));
	return [0, ...ends].map((startBeat) => ({ startBeat, levelDb: 0, muted: false }));
}

/** Of the lanes whose fader or switch leaves the usual 1. */
function automate(
	lanes: readonly { trackPath: string; states: readonly LaneState[] }[],
	readValue: (state: LaneState) => number,
): TrackAutomation[] {
	return lanes.flatMap(({ trackPath, states }) => {
		const steps = states.map((state) => ({ startBeat: state.startBeat, value: readValue(state) }));
		const isMoved = steps.some(({ value }) => value !== 1);
		return isMoved ? [{ trackPath, initialValue: steps[0]?.value ?? 1, steps }] : [];
	});
}
