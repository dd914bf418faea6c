import { dbToLiveVolume } from "../../analysis/mix/loudnessNormalizer.ts";
import { playsMusic, TIMECODE_GROUP } from "../../analysis/stems/roleLanes.ts";
import type { StemDeepRow } from "../../analysis/stems/stemDeepAnalyzer.ts";
import { findStereoHalves, type StereoSide } from "../../analysis/stems/stereoHalves.ts";
import { clamp } from "../../core/clamp.ts";
import { groupBy } from "../../core/groupBy.ts";
import { roundTo } from "../../core/numbers.ts";
import type { LaneAssignment } from "../../planning/laneAssignment.ts";
import type { AutomationStep } from "../../writers/automationEnvelopes.ts";
import { limitSongGains } from "./songGains.ts";

/**
 * Levels, sides and mutes of the stems, as steps of the lanes that play them: a lane carries stems of many songs,
 * so its fader cannot simply stand still. Lanes on which nothing differs from 0 dB or the middle, or is muted, have
 * no entry.
 */
export interface StemFaderMutePlan {
	/** Linear gains. */
	trackVolumeAutomation: TrackAutomation[];
	/** From -1, the left loudspeaker, to 1. */
	trackPanAutomation: TrackAutomation[];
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
	side: StereoSide;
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
	stems: readonly Pick<StemDeepRow, "stemId" | "songId" | "fileName" | "fileInfo" | "volumeDb" | "muted">[],
	loudnessGainsBySongId: Readonly<Record<string, number>> | null = null,
): StemFaderMutePlan {
	const stemsById = new Map(stems.map((stem) => [stem.stemId, stem]));
	const onLanes = new Set(laneAssignments.map(({ stemId }) => stemId));
	// Alone on its side, a half would be missing for those who stand on the other.
	const halves = findStereoHalves(stems.filter(({ stemId, muted }) => onLanes.has(stemId) && !muted));
	const faders = laneAssignments.map((stem) => {
		const { volumeDb = 0, muted = false } = stemsById.get(stem.stemId) ?? {};
		const isMusic = playsMusic(stem.groupTarget);
		const side: StereoSide = (isMusic && halves.get(stem.stemId)) || 0;
		return { ...stem, volumeDb, muted, isMusic, side };
	});
	const { songGains, quietSongs } = limitSongGains(
		loudnessGainsBySongId ?? {},
		faders.filter(({ isMusic }) => isMusic),
	);
	const stateOf = ({ songId, startBeat, volumeDb, muted, isMusic, side }: (typeof faders)[number]) => {
		// Live plays a track as loud on one side as in the middle, which is what its level was chosen for.
		return { startBeat, levelDb: volumeDb + (isMusic ? (songGains.get(songId) ?? 0) : 0), side, muted };
	};
	const lanes = Array.from(
		groupBy(faders, ({ targetTrack }) => targetTrack),
		([trackPath, onLane]) => {
			const states: LaneState[] = [...statesBetweenStems(onLane), ...onLane.map(stateOf)];
			return { trackPath, states: states.sort((a, b) => a.startBeat - b.startBeat) };
		},
	);
	return {
		trackVolumeAutomation: automate(lanes, 1, ({ levelDb }) => dbToLinearGain(levelDb)),
		trackPanAutomation: automate(lanes, 0, ({ side }) => side),
		trackMuteAutomation: automate(lanes, 1, ({ muted }) => (muted ? 0 : 1)),
		quietSongs,
	};
}

/** A lane keeps the state of a stem until its next one, unless generated timecode plays between them. */
function statesBetweenStems(onLane: readonly StemOnLane[]): LaneState[] {
	if (onLane[0]?.groupTarget !== TIMECODE_GROUP) return [];
	const ends = onLane.map(({ startBeat, durationBeats }) => roundTo(3, startBeat + durationBeats));
	return [0, ...ends].map((startBeat) => ({ startBeat, levelDb: 0, side: 0, muted: false }));
}

/** Of the lanes on which something differs from the usual value. */
function automate(
	lanes: readonly { trackPath: string; states: readonly LaneState[] }[],
	usualValue: number,
	readValue: (state: LaneState) => number,
): TrackAutomation[] {
	return lanes.flatMap(({ trackPath, states }) => {
		const steps = states.map((state) => ({ startBeat: state.startBeat, value: readValue(state) }));
		const isMoved = steps.some(({ value }) => value !== usualValue);
		return isMoved ? [{ trackPath, initialValue: steps[0]?.value ?? usualValue, steps }] : [];
	});
}
