/*
 * Tests the section clips of whole planned shows, and the division into even parts on its own. At
 * 120 bpm a second lasts two beats, and the first song starts at beat 4, so second 20 of it is
 * expected at beat 44.
 */
import { expect, test } from "vitest";
import { planShow, type SongOfShow } from "../../../test/plannedShow.ts";
import { buildMidiControlPlan, buildStructuralFallbackSections } from "./sectionControlPlan.ts";

/** Name, start and end of every clip. */
function planSections(songs: readonly SongOfShow[]) {
	const { generatedClips } = buildMidiControlPlan(planShow(songs));
	return generatedClips.map(({ name, startBeat, durationBeats }) => {
		return [name, startBeat, startBeat + durationBeats];
	});
}

/**
 * The end given here does not bound the clip: below, "pre-chorus" starts at second 40 and still
 * lasts 240 beats, up to the next section.
 */
const section = (name: string, startSeconds: number) => {
	return { name, startSeconds, endSeconds: startSeconds + 20, confidence: 1, source: "user" };
};

test("sections of older plans are called as their locators are", () => {
	const show = planShow([{ bpm: 120, sections: [section("Verse 1", 20)] }]);
	// Without `clipName` the planner falls back on `sectionName`, which is expected in capitals.
	// "Intro" stays as it is, because it comes from no locator.
	for (const locator of show.locatorPlan.locatorPlan) if (locator.type === "section") delete locator.clipName;
	expect(buildMidiControlPlan(show).generatedClips.map(({ name }) => name)).toEqual(["Intro", "VERSE 1"]);
});

test("a song's sections follow each other, from its first beat to its last bar", () => {
	const sections = [section("VERSE 1", 20), section("pre-chorus", 40)];
	const show = planShow([{ bpm: 120, sections: [...sections, section("Ending", 160)] }]);
	const { generatedClips, skippedControls } = buildMidiControlPlan(show);
	expect(
		generatedClips.map(({ name, startBeat, durationBeats, color, notes }) => {
			return [name, startBeat, durationBeats, color, notes[0]?.pitch];
		}),
	).toEqual([
		["Intro", 4, 40, 1, 48],
		["Verse 1", 44, 40, 17, 50],
		["Pre-Chorus", 84, 240, 14, 52],
		["Ending", 324, 80, 5, 60],
	]);
	// Only the first entry depends on the song, whose key is not sure enough; the other three are
	// in every plan.
	expect(skippedControls.map(({ type }) => type)).toEqual([
		"autotune_key",
		"ableset",
		"retune_speed",
		"bypass",
	]);
});

test("a section ends where the next song takes over", () => {
	const sections = [section("Verse", 0), section("Chorus", 100), section("Outro", 190)];
	const songs = [
		{ bpm: 120, sections },
		{ bpm: 120, sections, placementGapBars: -10 },
	];
	// The second song starts at beat 364. That cuts the first one's chorus short and drops its
	// outro, which would begin at 4 + 380 = 384. No "Intro" appears, since the verse starts on the
	// song's first beat.
	expect(planSections(songs).slice(0, 3)).toEqual([
		["Verse", 4, 204],
		["Chorus", 204, 364],
		["Verse", 364, 564],
	]);
});

// 31 beats are seven whole bars, too few to divide. 36 beats make nine bars of four and two parts,
// but twelve bars of three and three parts.
test.each([
	[2, 4, ["SONG 0"]],
	[31, 4, ["SONG 0"]],
	[36, 4, ["INTRO 0", "OUTRO 16"]],
	[48, 4, ["INTRO 0", "PART 16", "OUTRO 32"]],
	[256, 4, ["INTRO 0", "PART 1 64", "PART 2 128", "OUTRO 192"]],
	[36, 3, ["INTRO 0", "PART 12", "OUTRO 24"]],
])("%d beats in bars of %d are %j", (beats, barBeats, expected) => {
	const spans = buildStructuralFallbackSections(0, beats, barBeats);
	expect(spans.map(({ name, startBeat }) => `${name} ${startBeat}`)).toEqual(expected);
});

test("without sure sections, the parts cover the whole song", () => {
	// From beat 4 to 248 there are 61 bars, so four parts of 15 bars; the outro takes the bar left
	// over and lasts 64 beats instead of 60.
	expect(planSections([{ bpm: 120, durationSeconds: 121 }])).toEqual([
		["INTRO", 4, 64],
		["PART 1", 64, 124],
		["PART 2", 124, 184],
		["OUTRO", 184, 248],
	]);
});
