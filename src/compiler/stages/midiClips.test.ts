/*
 * Compiles the sections of one song into MIDI clips and reads the clips back from the sections
 * track. The first case lowers one section's confidence to see it skipped; the table then alters a
 * single planned clip to see which plans from outside are turned down and for what reason. Both go
 * through the option that replaces the plan the stage would build itself.
 */
import { expect, test } from "vitest";
import { planShow } from "../../../test/plannedShow.ts";
import { editedSet, stageInput } from "../../../test/stageInput.ts";
import { setText } from "../../live-set/openSets.ts";
import { findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { findTrackByName } from "../../live-set/tracks.ts";
import { buildMidiControlPlan } from "../clips/sectionControlPlan.ts";
import type { CompileOptions } from "../compileStage.ts";
import { compileMidiClips } from "./midiClips.ts";

/**
 * Sections of 60 s at 120 bpm are 120 beats long each.
 */
const show = planShow([
	{
		bpm: 120,
		sections: [0, 60, 120].map((startSeconds) => {
			return { name: "Verse", startSeconds, endSeconds: startSeconds + 60, confidence: 1 };
		}),
	},
]);

function compile(options: CompileOptions = {}) {
	return editedSet(
		compileMidiClips,
		stageInput(show, { options: { allowUnverifiedMidiWrite: true, ...options } }),
	);
}

test("sections become clips with a note from end to end; an unsure one leaves its place empty", () => {
	const plan = buildMidiControlPlan(show);
	// 0.55 lies just under the stage's default limit of 0.6.
	const generatedClips = plan.generatedClips.map((clip) =>
		clip.name === "Verse 2" ? { ...clip, confidence: 0.55 } : clip,
	);
	const { xml, report } = compile({ midiControlPlan: { ...plan, generatedClips } });
	const track = findTrackByName(setText(xml).tracks, "SECTIONS +CC")?.xml ?? "";
	const clips = Array.from(findTagBlocks(track, "MidiClip"), ({ content }) => [
		...["Name", "CurrentStart", "CurrentEnd", "Color", "MidiKey"].map((element) =>
			readAttrValue(content, element),
		),
		readAttrValue(content, "MidiNoteEvent", "Time"),
		readAttrValue(content, "MidiNoteEvent", "Duration"),
	]);
	// The song starts at beat 4, so the first clip covers 4 to 124. The place from 124 to 244
	// stays empty instead of being filled by a neighbour. The last clip runs on past its 120 beats
	// to 404. Note times count from the start of their clip, hence 0 for both.
	expect(clips).toEqual([
		["Verse 1", "4", "124", "17", "50", "0", "120"],
		["Verse 3", "244", "404", "17", "50", "0", "160"],
	]);
	expect(report).toMatchObject({
		plannedMidiClipCount: 3,
		writtenMidiClipCount: 2,
		skippedLowConfidenceCount: 1,
		midiClipWriteStatus: "written_experimental",
		noStaleReferenceMidiClips: true,
	});
});

// The first row changes only the type, so the clip still aims at the sections track and no longer
// fits it. MIDI pitches end at 127, so 128 is invalid. In the last row type and track agree, and
// the clip is written.
test.each([
	[{ type: "click_midi" }, "failed_midi_target_track_mismatch"],
	[{ targetTrack: "Drums 1" }, "failed_midi_target_track_unknown"],
	[{ notes: [{ pitch: 128, velocity: 100, startBeat: 4, durationBeats: 1 }] }, "failed_midi_note_invalid"],
	[{ type: "loop_marker", targetTrack: "LOOP MARKER" }, undefined],
])("a plan from outside with %o: %s", (changes, reason) => {
	const plan = buildMidiControlPlan(show);
	const generatedClips = plan.generatedClips.slice(0, 1).map((clip) => ({ ...clip, ...changes }));
	const { report } = compile({ midiControlPlan: { ...plan, generatedClips } });
	// A clip that is turned down is reported with its reason while the stage itself still
	// succeeds.
	expect(report.failedClips?.map((clip) => clip.reason)).toEqual(reason ? [reason] : []);
	expect(report.writtenMidiClipCount).toBe(reason ? 0 : 1);
});
