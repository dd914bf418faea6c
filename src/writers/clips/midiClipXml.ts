import { clamp } from "../../core/clamp.ts";
import type { IdSource } from "../../live-set/ids.ts";
import { findTagBlock } from "../../live-set/tagBlocks.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { readDonor } from "../donors.ts";
import { type ClipPlacement, liveNumber, placeClip } from "../donorValues.ts";

export interface PlannedMidiClip extends ClipPlacement {
	/** An index of Live's palette; without one the clip has the donor's colour. */
	color?: number;
	notes: readonly PlannedMidiNote[];
}

export interface PlannedMidiNote {
	pitch: number;
	/** In beats from the clip's start. */
	time: number;
	duration: number;
	velocity: number;
}

const SHORTEST_CLIP_BEATS = 1 / 16;
const SHORTEST_NOTE_BEATS = 0.0001;

export function buildMidiClipXml(planned: PlannedMidiClip, allocId: IdSource): string {
	return rewriteMidiClipXml(readDonor("midi_clip_template.xml"), planned, allocId);
}

/** Clones a donor with other notes. */
export function rewriteMidiClipXml(donor: string, planned: PlannedMidiClip, allocId: IdSource): string {
	const { color, notes } = planned;
	const durationBeats = Math.max(planned.durationBeats, SHORTEST_CLIP_BEATS);
	const clip = placeClip(donor, { ...planned, durationBeats }, durationBeats, allocId, { Color: color });
	const old = findTagBlock(clip, "Notes");
	return old ? applyEdits(clip, [{ start: old.start, end: old.end, text: notesXml(notes) }]) : clip;
}

function notesXml(notes: readonly PlannedMidiNote[]): string {
	return (
		`<Notes>${buildKeyTracksXml(notes)}<PerNoteEventStore><EventLists /></PerNoteEventStore>` +
		"<NoteProbabilityGroups />" +
		'<ProbabilityGroupIdGenerator><NextId Value="1" /></ProbabilityGroupIdGenerator>' +
		`<NoteIdGenerator><NextId Value="${notes.length + 1}" /></NoteIdGenerator></Notes>`
	);
}

/** Live keeps the notes of each key together, keys and times ascending. Their ids count within the clip. */
export function buildKeyTracksXml(notes: readonly PlannedMidiNote[]): string {
	if (notes.length === 0) return "<KeyTracks />";
	const keys = new Map<number, string[]>();
	const inOrder = notes
		.map((note) => ({ ...note, key: clamp(note.pitch, 0, 127) }))
		.sort((a, b) => a.key - b.key || a.time - b.time);
	for (const [index, { key, time, duration, velocity }] of inOrder.entries()) {
		const events = keys.get(key) ?? [];
		keys.set(key, events);
		events.push(
			`<MidiNoteEvent Time="${liveNumber(time)}"` +
				` Duration="${liveNumber(Math.max(duration, SHORTEST_NOTE_BEATS))}"` +
				` Velocity="${liveNumber(clamp(velocity, 1, 127))}" VelocityDeviation="0" OffVelocity="64"` +
				` Probability="1" IsEnabled="true" NoteId="${index + 1}" />`,
		);
	}
	const keyTracks = Array.from(
		keys,
		([key, events], index) =>
			`<KeyTrack Id="${index}"><Notes>${events.join("")}</Notes><MidiKey Value="${liveNumber(key)}" /></KeyTrack>`,
	);
	return `<KeyTracks>${keyTracks.join("")}</KeyTracks>`;
}
