import { expect, test } from "vitest";
import {
	type ArrangedStem,
	describeArrangement,
	hasBuildableStems,
	isSkeletonBuildableSong,
} from "./songArrangement.ts";

const on = (...slots: string[]): ArrangedStem[] => slots.map((assignedStemSlot) => ({ assignedStemSlot }));
const technical = (technicalRole: string): ArrangedStem => ({ technicalRole });

test.each<[string, ArrangedStem[], string]>([
	["nothing", [], "unknown_review"],
	["only ignored stems", [...on("Ignore"), { userOverrides: { status: "Ignorieren" } }], "unknown_review"],
	["click and cue", [technical("click"), technical("cue")], "technical_only"],
	["a soundcheck track", [{ stemCategory: "technical" }], "technical_only"],
	["one instrumental", on("MidHighs"), "instrumental_only"],
	["one backing track", on("Backing Track"), "backing_track"],
	["one full mix", on("Full Mix"), "single_file"],
	["music and timecode", [...on("Drums"), technical("Timecode")], "playback_bundle"],
	["a full mix beside stems", on("Drums", "Backing Track", "Full Mix"), "fullmix"],
	["a backing track beside stems", on("Drums", "Backing Track"), "backing_track"],
	["stems", on("Drums", "Bass"), "stemmed"],
])("%s", (_, stems, type) => {
	expect(describeArrangement(stems).songArrangementType).toBe(type);
});

test("the description counts and flags what a song brings along", () => {
	const stems = [...on("Drums", "Backing Track"), technical("click"), technical("ltc"), technical("guide")];
	expect(describeArrangement(stems)).toEqual({
		songArrangementType: "playback_bundle",
		isSingleFileSong: false,
		isPlaybackBundle: true,
		hasBackingTrack: true,
		hasClick: true,
		hasCue: false,
		hasLtc: true,
		technicalFileCount: 3,
		buildableFileCount: 2,
		arrangementConfidence: "medium",
		arrangementReason: "buildable_plus_technical",
	});
});

test("a song without stems needs tempo and length to be built", () => {
	const click = { stemAssignments: [technical("click")], bpm: 120 };
	expect(isSkeletonBuildableSong({ ...click, durationSeconds: 180 })).toBe(true);
	expect(isSkeletonBuildableSong({ ...click, lengthTime: 180 })).toBe(true);
	expect(isSkeletonBuildableSong({ ...click, durationSeconds: 0, lengthTime: 180 })).toBe(false);
	expect(isSkeletonBuildableSong({ bpm: null, durationSeconds: 180 })).toBe(false);
	expect(hasBuildableStems({ stems: on("Drums") })).toBe(true);
});
