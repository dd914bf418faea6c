import { SECTION_PITCH, triggerNote } from "../../session/controlClips.ts";
import type { PlannedMidiNote } from "../../writers/clips/midiClipXml.ts";

/** For sets with one clip for all sections of a song: a note where each begins, in beats from the clip's start. */
export function generateSectionsCcNotes(
	sections: readonly { startBeat: number }[],
	changes: Partial<Omit<PlannedMidiNote, "time">> = {},
): PlannedMidiNote[] {
	return sections.map(({ startBeat }) => ({
		...triggerNote(SECTION_PITCH, Math.max(0, startBeat)),
		...changes,
	}));
}
