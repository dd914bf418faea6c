/*
 * Applies one edit to a three-section song, sets a loop afterwards and takes the edit back, to see
 * that options follow their sections both ways. Each row goes through one helper, which returns
 * the option keys right after the edit and the whole song after the undo.
 */
import { expect, test } from "vitest";
import {
	addSectionAt,
	deleteSection,
	moveBoundary,
	resetToDetected,
	type SectionEditResult,
	type SectionRecord,
} from "./sectionEditing.ts";
import { applySectionEdit, type SectionedSong, undoSectionEdit } from "./sectionedSong.ts";

const grid = { bpm: 120, meterBeats: 4, durationSeconds: 60 };
const list = (...starts: number[]) =>
	starts.map((startSeconds, index): SectionRecord => {
		return { name: "Part", startSeconds, endSeconds: starts[index + 1] ?? 60, confidence: 0.7 };
	});
/**
 * The keys at 10.4 lie a little beside the section that starts at 10, so both the edit and the
 * undo have to settle them. Scene 0 counts as set, which a check for truthiness would miss.
 */
const song: SectionedSong = {
	sections: list(0, 10, 30),
	sectionPause: { "10.4": true, "30.0": true },
	midiScenes: { amp: { "10.4": 0, "30.0": 5 } },
};

/** Makes the edit, then sets a loop at the start of a section, as another tab does. */
function edit(change: (sections: SectionRecord[]) => SectionEditResult, loopAt: string) {
	const made = applySectionEdit(song, change(song.sections ?? []));
	const { sectionPause, midiScenes } = made.after;
	const kept = [sectionPause, midiScenes?.amp].map((options) => Object.keys(options ?? {}).toSorted());
	const undone = undoSectionEdit({ ...song, ...made.after, sectionLoops: { [loopAt]: 4 } }, made);
	return { kept, undone };
}

// The last column is where the loop ends up after the undo. A split at 11 makes a section that had
// no earlier start, so its loop goes; deleting the first moves 10 to 0, so a loop at 0.0 returns
// to 10.0.
test.each<[string, (sections: SectionRecord[]) => SectionEditResult, string[], string, string | null]>([
	["moving", (sections) => moveBoundary(sections, 1, 20, grid), ["20.0", "30.0"], "20.0", "10.0"],
	["splitting", (sections) => addSectionAt(sections, 11, grid), ["10.0", "30.0"], "11.0", null],
	["deleting", (sections) => deleteSection(sections, 1), ["30.0"], "30.0", "30.0"],
	["deleting the first,", (sections) => deleteSection(sections, 0), ["0.0", "30.0"], "0.0", "10.0"],
	["resetting", () => resetToDetected(list(0, 12, 30)), ["12.0", "30.0"], "12.0", "10.0"],
])("%s keeps options with their sections, and so does undoing it", (_, change, kept, loopAt, loopAfter) => {
	const edited = edit(change, loopAt);
	expect(edited.kept).toEqual([kept, kept]);
	expect(edited.undone).toEqual({
		sections: song.sections,
		sectionsUserEdited: undefined,
		sectionPause: { "10.0": true, "30.0": true },
		midiScenes: { amp: { "10.0": 0, "30.0": 5 } },
		sectionLoops: loopAfter ? { [loopAfter]: 4 } : {},
	});
});
