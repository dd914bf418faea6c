/*
 * Sorts planned control clips into written, skipped and failed ones and makes the text edits for
 * those written. A clip passes the confidence check first, then the checks of target, type and
 * notes, and last the search for its track. Clips with the same target gather in one lane, and
 * each lane becomes an edit after the loop. The set's text itself is not changed here; the edits
 * go back to the caller.
 */
import type { IdSource } from "../../live-set/ids.ts";
import type { TextEdit } from "../../live-set/textEdits.ts";
import { findTrackByName, type TrackEntry } from "../../live-set/tracks.ts";
import { type PlannedMidiNote, rewriteMidiClipXml } from "../../writers/clips/midiClipXml.ts";
import { appendClips } from "../../writers/clips/trackClips.ts";
import type { FailedMidiClip, SkippedMidiClip, WrittenMidiClip } from "../report/midiClipReport.ts";
import type { PlannedControlClip, PlannedControlNote } from "./sectionControlPlan.ts";

export interface PlacedMidiClips {
	writtenMidiClips: WrittenMidiClip[];
	skippedClips: SkippedMidiClip[];
	failedClips: FailedMidiClip[];
	/** Of the set's text, one for each track. */
	edits: TextEdit[];
}

export interface MidiClipContext {
	tracks: readonly TrackEntry[];
	donor: string;
	leastConfidence: number;
	allocId: IdSource;
}

/** A MIDI track of the set and the clips that it gets. */
interface Lane {
	track: TrackEntry;
	clips: string[];
}

type Obstacle = Omit<FailedMidiClip, "name" | "targetTrack">;

/** The tracks on which each kind of clip may lie. */
const TARGETS_OF_TYPES: ReadonlyMap<string, readonly string[]> = new Map([
	["section_marker", ["SECTIONS +CC"]],
	["section_start", ["SECTIONS +CC"]],
	["section_stop", ["SECTIONS +CC"]],
	["section_span", ["SECTIONS +CC"]],
	["click_midi", ["CLICK"]],
	["guide_midi", ["Guide +GUIDE", "Guide +LOOPGUIDE"]],
	["autotune_bypass", ["BYPASS"]],
	["autotune_key", ["KEY"]],
	["autotune_retune_speed", ["RETUNE SPEED"]],
	["ableset", ["AbleSet"]],
	["loop_marker", ["LOOP MARKER"]],
	["lifesine", ["LIFESINE"]],
]);
const ALL_TARGETS = new Set(Array.from(TARGETS_OF_TYPES.values()).flat());

/** Gives every planned clip its place, or says what is in the way. The plans of a track come in order of time. */
export function placeMidiClips(
	planned: readonly PlannedControlClip[],
	{ tracks, donor, leastConfidence, allocId }: MidiClipContext,
): PlacedMidiClips {
	const lanes = new Map<string, Lane>();
	const writtenMidiClips: WrittenMidiClip[] = [];
	const skippedClips: SkippedMidiClip[] = [];
	const failedClips: FailedMidiClip[] = [];
	for (const clip of planned) {
		const { name, targetTrack, startBeat, durationBeats, confidence, notes } = clip;
		if (confidence < leastConfidence) {
			skippedClips.push({ name, targetTrack, confidence, reason: "skipped_low_confidence" });
			continue;
		}
		// The obstacles come before the lane lookup, because a lane that is already open says
		// nothing about this clip's type or notes. What comes out is a lane or an obstacle, and
		// only the latter has a `reason`. Obstacles are not remembered, so every further clip for
		// the same bad target gets its own entry among the failures.
		const lane = findObstacle(clip) ?? lanes.get(targetTrack) ?? openLane(targetTrack, tracks);
		if ("reason" in lane) {
			failedClips.push({ name, targetTrack, ...lane });
			continue;
		}
		lanes.set(targetTrack, lane);
		lane.clips.push(rewriteMidiClipXml(donor, { ...clip, notes: notes.map(noteInClip(startBeat)) }, allocId));
		writtenMidiClips.push({ name, targetTrack, startBeat, durationBeats, noteCount: notes.length });
	}
	const edits = Array.from(lanes.values()).flatMap(({ track, clips }) => appendClips(track, clips) ?? []);
	return { writtenMidiClips, skippedClips, failedClips, edits };
}

function findObstacle({ type, targetTrack, notes }: PlannedControlClip): Obstacle | undefined {
	if (!ALL_TARGETS.has(targetTrack)) return { reason: "failed_midi_target_track_unknown" };
	// A type that the table does not list gives undefined rather than false and may go to any
	// known target. A listed one is held to its tracks: "autotune_key" on "BYPASS" fails.
	if (TARGETS_OF_TYPES.get(type)?.includes(targetTrack) === false) {
		return { reason: "failed_midi_target_track_mismatch", plannedType: type };
	}
	// A clip without notes passes.
	return notes.every(isPlayable) ? undefined : { reason: "failed_midi_note_invalid" };
}

function openLane(name: string, tracks: readonly TrackEntry[]): Lane | Obstacle {
	// Searched by name alone, so an audio or group track of that name ends up as missing too.
	const track = findTrackByName(tracks, name);
	if (track?.type !== "MidiTrack") return { reason: "failed_midi_target_track_missing" };
	// Appending nothing is a trial: it shows whether the track can take clips before any clip is
	// reported as written.
	return appendClips(track, []) ? { track, clips: [] } : { reason: "arranger_automation_missing" };
}

/**
 * Pitch may be 0 but velocity may not, since MIDI reads a note-on with velocity 0 as the end of a
 * note.
 */
function isPlayable({ pitch, velocity, durationBeats }: PlannedControlNote): boolean {
	return pitch >= 0 && pitch <= 127 && velocity >= 1 && velocity <= 127 && durationBeats >= 0;
}

/** Plans count notes on the timeline, clips from their own start. */
function noteInClip(clipStart: number) {
	// In a clip that starts at beat 44, a note at beat 46 gets time 2. A note from before the
	// clip's start moves to 0 and keeps its full duration.
	return ({ pitch, velocity, startBeat, durationBeats }: PlannedControlNote): PlannedMidiNote => ({
		pitch,
		velocity,
		time: Math.max(0, startBeat - clipStart),
		duration: durationBeats,
	});
}
