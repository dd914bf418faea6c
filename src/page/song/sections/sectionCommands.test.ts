import { beforeEach, expect, test, vi } from "vitest";
import { createStemMeasurement, type EvenRun } from "../../../core/project/songModel.ts";
import type { SectionRecord } from "../../../core/sections/sectionEditing.ts";
import { sectionsInShow } from "../../../planning/setlist/sectionsInShow.ts";
import { createSetlistSong } from "../../../planning/setlist/setlistSong.ts";
import { state, update, updateSectionsEditor } from "../../store.ts";
import { setSectionOption } from "../sectionOptions.ts";
import { activeSong, chooseTempo } from "../songCommands.ts";
import { movePlayhead } from "./player.ts";
import {
	addAtPlayhead,
	chooseType,
	deleteSelected,
	moveStart,
	nameSection,
	nudgeStart,
	resetSections,
	swapNames,
	undoEdit,
} from "./sectionCommands.ts";
import { CLOSED_SECTIONS_EDITOR } from "./sectionsEditor.ts";

const heard = ["Section 1", "Section 2"].map((name, index) => {
	return {
		name,
		startSeconds: index * 20,
		endSeconds: index * 20 + 20,
		confidence: 0.5,
		source: "audio_engine",
	};
});

beforeEach(() => {
	const song = createSetlistSong({
		bpm: 120,
		durationSeconds: 40,
		sections: heard,
		detectedSections: heard,
		sectionPause: { "20.0": true },
	});
	update({
		songs: [song],
		activeSongId: song.id,
		sectionsEditor: { ...CLOSED_SECTIONS_EDITOR, selected: 1 },
	});
});

const describeSection = ({ name, startSeconds }: SectionRecord) => `${startSeconds} ${name}`;
const sections = () => activeSong()?.sections?.map(describeSection);

test("a section moves from beat to beat of the band's click, also where the set has others", () => {
	const song = activeSong();
	const click = { id: "click", fileName: "Click.wav", path: "/Click.wav", role: "Click" };
	const clickBeats: EvenRun[] = [
		[0, 10, 20],
		[10.3, 40, 99],
	];
	song?.stems.push({ ...click, audioAnalysis: createStemMeasurement({ clickBeats }) });
	const starts = [1, 1, 1, -1].map((steps) => {
		nudgeStart(1, steps as 1 | -1);
		return activeSong()?.sections?.[1]?.startSeconds;
	});
	expect(starts).toEqual([19.9, 20.2, 20.5, 20.2]);
	moveStart(1, 30.3);
	expect(activeSong()?.sections?.[1]?.startSeconds).toBe(30.4);
	expect(song && sectionsInShow(song)[1]?.startSeconds).toBe(30.4);
});

test("edits of a song can be taken back, and leave what was set elsewhere", () => {
	const song = activeSong();
	nudgeStart(1, 1);
	chooseType(1, "Chorus");
	movePlayhead(10.1);
	addAtPlayhead();
	expect(sections()).toEqual(["0 Section 1", "10 Neue Section", "20.5 Chorus 1"]);
	expect(state.sectionsEditor.selected).toBe(1);
	deleteSelected();
	expect(state.sectionsEditor.message).toEqual({ text: "Neue Section deleted", canUndo: true });
	expect(song).toMatchObject({ sectionsUserEdited: true, sectionPause: { "20.5": true } });
	update({ songs: state.songs.map((song) => Object.assign(song, { sectionLoops: { "20.5": 4 } })) });
	for (let step = 0; step < 5; step += 1) undoEdit();
	expect(sections()).toEqual(["0 Section 1", "20 Section 2"]);
	expect(song).toMatchObject({ sectionPause: { "20.0": true }, sectionLoops: { "20.0": 4 } });
	expect(song?.sectionsUserEdited).toBeUndefined();
	expect(state.sectionsEditor.message).toBeNull();
});

test("a reset gives the sections back to the analysis until it is undone", () => {
	moveStart(1, 30);
	resetSections();
	expect(sections()).toEqual(["0 Section 1", "20 Section 2"]);
	expect(activeSong()?.sectionsUserEdited).toBe(false);
	undoEdit();
	expect(sections()).toEqual(["0 Section 1", "30 Section 2"]);
	expect(activeSong()).toMatchObject({ sectionsUserEdited: true, sectionPause: { "30.0": true } });
});

test("a reset names the sections that it removes with what was set for them, until it is undone", () => {
	const song = Object.assign(activeSong() ?? expect.fail("no song"), { detectedSections: heard.slice(0, 1) });
	resetSections();
	expect(sections()).toEqual(["0 Section"]);
	const text = "Gone, with what you had set for them: Section 2";
	expect(state.sectionsEditor.message).toEqual({ text, canUndo: true });
	expect(song.sectionPause).toEqual({});
	undoEdit();
	expect(song).toMatchObject({ sections: heard, sectionPause: { "20.0": true } });
	song.sectionPause = {};
	resetSections();
	expect(state.sectionsEditor.message).toBeNull();
});

test("a section that is named while another tempo is tried out leaves every start where it was", () => {
	const starts = () => sectionsInShow(activeSong() ?? expect.fail("no song")).map(describeSection);
	const atFirst = ["0 Section 1", "20 Section 2"];
	chooseTempo(97);
	expect(starts()).toEqual(["0 Section 1", "19.794 Section 2"]);
	nameSection(1, "Chorus 2");
	swapNames(0, 1);
	nudgeStart(0, 1);
	expect(starts()).toEqual(["0 Chorus 2", "19.794 Section 1"]);
	chooseTempo(120);
	expect(starts()).toEqual(["0 Chorus 2", "20 Section 1"]);
	for (let step = 0; step < 3; step += 1) undoEdit();
	expect(sections()).toEqual(atFirst);

	chooseTempo(97);
	nudgeStart(1, 1);
	undoEdit();
	chooseTempo(120);
	expect(starts()).toEqual(atFirst);
});

test("a name that the user chose stays one when another section is moved", () => {
	nameSection(0, "Refrain");
	moveStart(1, 24);
	expect(activeSong()?.sections?.[0]).toMatchObject({ name: "Refrain", nameSource: "user" });
});

test("edits of a shortened song keep the sections beyond its end for the longer version", () => {
	const shortened = { durationSeconds: 20, sectionPause: { "0.0": true, "20.0": true } };
	update({ songs: state.songs.map((song) => Object.assign(song, shortened)) });
	const song = activeSong() ?? expect.fail("no song");
	expect(sectionsInShow(song)).toHaveLength(1);
	nameSection(0, "Intro");
	movePlayhead(18);
	addAtPlayhead();
	setSectionOption("sectionPause", 1, true);
	expect(sections()).toEqual(["0 Intro", "18 Neue Section", "20 Section 2"]);
	expect(song.sectionPause).toEqual({ "0.0": true, "18.0": true, "20.0": true });
	undoEdit();
	expect(sections()).toEqual(["0 Intro", "20 Section 2"]);
	resetSections();
	expect(sections()).toEqual(["0 Section", "20 Section 2"]);
});

test("a section needs a beat of its own, and the first one takes the whole song", () => {
	vi.useFakeTimers();
	movePlayhead(20.2);
	addAtPlayhead();
	expect(sections()).toHaveLength(2);
	expect(state.sectionsEditor.message?.canUndo).toBe(false);
	vi.advanceTimersByTime(5999);
	updateSectionsEditor({});
	expect(state.sectionsEditor.message).not.toBeNull();
	vi.advanceTimersByTime(1);
	expect(state.sectionsEditor.message).toBeNull();
	vi.useRealTimers();

	update({ songs: state.songs.map((song) => Object.assign(song, { sections: [] })) });
	addAtPlayhead();
	expect(activeSong()?.sections).toMatchObject([{ name: "Section 1", startSeconds: 0, endSeconds: 40 }]);
});

test("forty edits can be taken back", () => {
	for (let edit = 0; edit < 41; edit += 1) nameSection(0, `Part ${edit}`);
	for (let step = 0; step < 50; step += 1) undoEdit();
	expect(activeSong()?.sections?.[0]?.name).toBe("Part 0");
});

test("sections that are moved fit the song's new stems, and those that are only named may not", () => {
	const stem = { id: "drums", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums", durationSeconds: 44 };
	const longerNow = { stems: [stem], madeFor: { sections: { seconds: 40 } } };
	const song = Object.assign(activeSong() ?? expect.fail("no song"), longerNow);
	const madeFor = () => song.madeFor?.sections?.seconds;
	nameSection(1, "Refrain");
	expect(madeFor()).toBe(40);
	moveStart(1, 24);
	expect(madeFor()).toBe(44);
	undoEdit();
	expect(madeFor()).toBe(40);
});
