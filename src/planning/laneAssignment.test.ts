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
	const skipped = { stemId: "x", songId: "song1", songName: song, fileName: "Solo.mp3" };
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
		tell("stem_format_unsupported", { song, file: "Solo.mp3" }),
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
	["unwarped audio plays on at its own pace", "bass", false, 384 + 8],
	["warped audio follows", "bass", true, 400],
	["timecode plays on in any case", "ltc", true, 384 + 8],
])("under the tempo of an overlapping song, %s", (_, role, warpEnabled, durationBeats) => {
	const slower = placeSongs([{}, { gapBarsBefore: -4, bpm: 60 }]);
	const [clip] = assign([stem("a", role)], slower, warpEnabled).laneAssignments;
	expect(clip).toMatchObject({ durationBeats, durationSeconds: 200 });
});

test.each([
	["unmuted beside a stem", [stem("mix", "master"), stem("Keys", "instrumental")], 1],
	["muted", [stem("mix", "master", { muted: true }), stem("Keys", "instrumental")], 0],
	["beside a click", [stem("mix", "master"), stem("Click", "click")], 0],
	["beside a muted stem", [stem("mix", "master"), stem("Keys", "drums", { muted: true })], 0],
])("a full mix %s", (_, stems, warningCount) => {
	const { warnings } = assign(stems);
	expect(warnings).toEqual(Array(warningCount).fill(tell("full_mix_sounds_too", { song, file: "mix" })));
});
