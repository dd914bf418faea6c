import { expect, test } from "vitest";
import { placeSongs } from "../../test/setlists.ts";
import { tell } from "../core/messages.ts";
import { buildGoldLaneAssignmentPlan, type StemToPlace } from "./laneAssignment.ts";
import type { TimelinePlan } from "./setlistTimeline.ts";

/** The first one's title. */
const song = "Title 1";

function stem(fileName: string, role: string, more: Partial<StemToPlace> = {}): StemToPlace {
	return {
		stemId: fileName,
		songId: "song1",
		fileName,
		role,
		roleConfidence: 1,
		roleWarnings: [],
		durationSeconds: 200,
		muted: false,
		coveredByStems: false,
		isSpare: false,
		...more,
	};
}

function assign(stems: StemToPlace[], timeline: TimelinePlan = placeSongs([{}, {}]), warpEnabled = false) {
	const plan = buildGoldLaneAssignmentPlan({ stems, skippedStems: [] }, timeline, { warpEnabled });
	const lanes = plan.laneAssignments.map(({ stemId, targetTrack }) => `${stemId} → ${targetTrack}`);
	return { ...plan, lanes };
}

test("the stems of a song share the lanes of their group, effects and muted ones at the bottom", () => {
	const { lanes, laneAssignments, warnings } = assign([
		stem("Main FX", "background_vocals"),
		stem("Choir", "adlibs", { muted: true }),
		stem("Keys", "instrumental"),
		stem("Backing", "background_vocals"),
		stem("Guitars", "instrumental"),
		stem("Next", "instrumental", { songId: "song2" }),
	]);
	expect(lanes).toEqual([
		"Backing → BV 1",
		"Main FX → BV 2",
		"Choir → BV 3",
		"Keys → Inst 1",
		"Guitars → Inst 2",
		"Next → Inst 1",
	]);
	expect(laneAssignments[4]).toMatchObject({
		groupTarget: "INSTRUMENTAL",
		assignmentIndexForRole: 2,
		startBeat: 8,
		durationBeats: 400,
		durationSeconds: 200,
	});
	expect(warnings).toEqual([]);
});

test("whatever does not reach the set is named", () => {
	const stems = ["1", "2", "3", "4", "5", "6"].map((name) => stem(name, "drums"));
	const skipped = { stemId: "x", songId: "song1", songName: song, fileName: "Solo.m4a" };
	const plan = buildGoldLaneAssignmentPlan(
		{
			stems: [...stems, stem("Noise", "misc"), stem("A", "cue"), stem("B", "loop_guide")],
			skippedStems: [skipped],
		},
		placeSongs([{}]),
		{ warpEnabled: false },
	);
	expect(plan.overflowAssignments.map(({ stemId }) => stemId)).toEqual(["6", "B"]);
	expect(plan.reviewRequiredAssignments.map(({ stemId }) => stemId)).toEqual(["Noise"]);
	expect(plan.warnings).toEqual([
		tell("stem_format_unsupported", { song, file: "Solo.m4a" }),
		tell("stem_without_lane", { song, file: "6", group: "DRUMS" }),
		tell("stem_role_unknown", { song, file: "Noise" }),
		tell("stem_without_lane", { song, file: "B", group: "12 CUE" }),
	]);
});

test("an overlapping song takes free lanes first, then the lowest ones of the song that still plays", () => {
	const overlapping = placeSongs([{}, { gapBarsBefore: -4 }]);
	const stems = ["a", "b", "c"].map((name) => stem(name, "bass"));
	const next = ["A", "B", "C"].map((name) => stem(name, "bass", { songId: "song2" }));
	const { lanes, laneAssignments, warnings } = assign([...stems, ...next], overlapping);
	expect(lanes.slice(3)).toEqual(["A → Bass 3", "B → Bass 4", "C → Bass 5"]);
	// The next song starts at 392 and sounds from 396 on.
	expect(laneAssignments[2]).toMatchObject({ startBeat: 8, durationBeats: 388, durationSeconds: 194 });
	expect(warnings).toEqual([
		tell("stem_cut_by_next_song", { song, file: "c", nextSong: "Title 2", group: "BASS" }),
	]);
});

test.each([
	["a silent full mix", { coveredByStems: true, isSpare: true }, ["full_mix_silent"]],
	["an older version", { isSpare: true }, []],
])("between overlapping songs, %s neither takes a lane from a stem nor is missed", (_, reason, notes) => {
	const overlapping = placeSongs([{}, { gapBarsBefore: -4 }]);
	const silent = { muted: true, ...reason };
	const keys = ["a", "b", "c", "d"].map((name) => stem(name, "instrumental"));
	const next = [
		stem("A", "instrumental", { songId: "song2" }),
		stem("Mix 2", "master", { songId: "song2", ...silent }),
	];
	const { lanes, warnings } = assign([...keys, stem("e", "instrumental"), ...next], overlapping);
	expect(lanes.at(-1)).toBe("A → Inst 5");
	expect(warnings.map(({ code }) => code)).toEqual(["stem_cut_by_next_song", ...notes]);
	const mixFirst = assign([...keys, stem("Mix 1", "master", silent), ...next], overlapping);
	expect(mixFirst.warnings.map(({ code }) => code)).toEqual([...notes, ...notes]);
});

test("a muted stem has a lane before the older versions of others", () => {
	const stemsOf = (mix: string, values = {}) =>
		["Keys", "Guitar", "Strings"].map((name) => stem(`${mix} ${name}`, "instrumental", values));
	const older = stemsOf("old", { muted: true, isSpare: true });
	const { lanes, warnings } = assign([...older, ...stemsOf("new", { muted: true })]);
	expect(lanes.slice(0, 3).join()).toBe("new Keys → Inst 1,new Guitar → Inst 2,new Strings → Inst 3");
	expect(warnings).toEqual([]);
});

test.each([
	["unwarped audio plays on at its own pace", "bass", false, 384 + 8],
	["warped audio follows", "bass", true, 400],
])("under the tempo of an overlapping song, %s", (_, role, warpEnabled, durationBeats) => {
	const slower = placeSongs([{}, { gapBarsBefore: -4, bpm: 60 }]);
	const [clip] = assign([stem("a", role)], slower, warpEnabled).laneAssignments;
	expect(clip).toMatchObject({ durationBeats, durationSeconds: 200 });
});

test.each([
	["timecode", "ltc", {}, 395 - 8, 193.5],
	["a click", "click", {}, 396 - 8, 194],
	["a click before a song without one", "click", { clickOn: false }, 400, 200],
])("under an overlapping song, %s gives way to the next", (_, role, next, durationBeats, durationSeconds) => {
	// The next song's marker is at beat 392 and its audio begins at 396.
	const timeline = placeSongs([{}, { gapBarsBefore: -4, ...next }]);
	const { laneAssignments, warnings } = assign([stem("a", role)], timeline);
	expect(laneAssignments).toMatchObject([{ durationBeats, durationSeconds }]);
	expect(warnings).toEqual([]);
});

test("a muted timecode leaves its place to the generated one", () => {
	const muted = { muted: true };
	expect(assign([stem("a", "ltc", muted), stem("b", "click", muted)]).lanes).toEqual(["b → Click Audio"]);
});

test.each([true, false])("a click that runs on after its song ends before the next count-in", (clickOn) => {
	const timeline = placeSongs([{}, { gapBarsBefore: 2, clickOn }]);
	const [clip] = assign([stem("a", "click", { durationSeconds: 300 })], timeline).laneAssignments;
	expect(clip).toMatchObject({ durationBeats: 408, durationSeconds: 204 });
});

test.each([
	["unmuted beside an instrument", {}, stem("Keys", "instrumental"), ["full_mix_sounds_too"]],
	["muted", { muted: true }, stem("Keys", "instrumental"), []],
	["covered", { muted: true, coveredByStems: true }, stem("Keys", "instrumental"), ["full_mix_silent"]],
	["beside a voice", {}, stem("Vox", "lead_vocal"), []],
	["beside a muted stem", {}, stem("Keys", "drums", { muted: true }), []],
])("the notes on a full mix that is %s", (_, mix, other, codes) => {
	expect(assign([stem("mix", "master", mix), other]).warnings.map(({ code }) => code)).toEqual(codes);
});
