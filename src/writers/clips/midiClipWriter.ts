import type { IdSource } from "../../live-set/ids.ts";
import { buildMidiClipXml, type PlannedMidiClip } from "./midiClipXml.ts";
import { type ClipWriteResult, writeClipsToTrack } from "./trackClips.ts";

/** Gives a MIDI track its clips in place of all that it held, so that writing again repeats nothing. */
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
