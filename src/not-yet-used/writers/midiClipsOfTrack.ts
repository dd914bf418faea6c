import type { IdSource } from "../../live-set/ids.ts";
import { buildMidiClipXml, type PlannedMidiClip } from "../../writers/clips/midiClipXml.ts";
import { type ClipWriteResult, writeClipsToTrack } from "./clipsOfTrack.ts";

// Waits for a tool that changes one thing in a set: the export joins all its edits.

/** The whole set with these clips on a MIDI track, and what kept others out. */
export function writeMidiClipsToTrack(
	xml: string,
	trackPath: string,
	plannedClips: readonly PlannedMidiClip[],
	allocId: IdSource,
): ClipWriteResult {
	return writeClipsToTrack(xml, trackPath, {
		type: "MidiTrack",
		plans: plannedClips,
		identify: ({ name }) => ({ name: name || null }),
		build: (plan, report) => (plan.name ? buildMidiClipXml(plan, allocId) : report("missing_name")),
	});
}
