import { groupBy } from "../../core/groupBy.ts";
import { roundTo } from "../../core/numbers.ts";
import {
	buildCueClickNoteMaps,
	CLICK_TRACK,
	COUNTIN_TRACK,
	CUE_TRACK,
	type CuePlanOptions,
	planCueClickClips,
} from "../../writers/cues/cueClickPlanner.ts";
import { CUE_RACKS, cueIdOf } from "../../writers/cues/cuePads.ts";

const TRACKS = [CLICK_TRACK, COUNTIN_TRACK, CUE_TRACK] as const;

/** Every click, count and cue at its beat of the arrangement, for whoever plays them without a set. */
export function planCueClickMidi(options: Omit<CuePlanOptions, "noteMaps">) {
	const shippedCues = CUE_RACKS.guideRack?.pads.map(({ sound, note }) => [cueIdOf(sound), note] as const);
	const noteMaps = { ...buildCueClickNoteMaps(new Map()), cueById: new Map(shippedCues) };
	const clips = planCueClickClips({ ...options, noteMaps });
	const notes = TRACKS.flatMap((track) =>
		clips[track].flatMap((clip) =>
			clip.notes.map(({ time, ...note }) => ({
				track,
				timeBeats: roundTo(3, clip.startBeat + time),
				...note,
			})),
		),
	);
	return { notes, byTrack: groupBy(notes, ({ track }) => track) };
}
