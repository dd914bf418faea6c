import { expect, test } from "vitest";
import { placeSongs } from "../../test/setlists.ts";
import { buildGoldLocatorPlan, type LocatorOptions, type SongWithSections } from "./locatorPlan.ts";
import type { SongToPlace } from "./setlistTimeline.ts";

const sections = [
	["Intro", 0, 0.6],
	["Verse", 20, 0.3],
	["pre-chorus 1", 24, 0.7],
	["Chorus", 60, 0.7],
] as const;

function planFor(
	options: LocatorOptions,
	song: Partial<SongWithSections> = {},
	place: Partial<SongToPlace> = {},
) {
	const timeline = placeSongs([{ title: " My Song ", ...place }, {}]);
	const row: SongWithSections = {
		songId: "song1",
		ableSet: {},
		sectionLoops: {},
		sectionPause: {},
		sectionLoopFull: {},
		sectionQuickJump: {},
		sections: sections.map(([name, startSeconds, confidence]) => ({
			name,
			startSeconds,
			startBeat: startSeconds * 2,
			endSeconds: null,
			confidence,
			source: "audio_engine",
		})),
		...song,
	};
	const plan = buildGoldLocatorPlan(timeline, { songs: [row] }, options);
	const locators = plan.locatorPlan.filter(({ songId }) => songId === "song1");
	const ruler = locators.filter(({ arrangementLocator }) => arrangementLocator).map(({ name }) => name);
	return { ...plan, rows: locators.map(({ name, beat }) => `${beat} ${name}`), ruler };
}

test("classic locators mark start and stop; the sections are there for their clips", () => {
	const plan = planFor({});
	expect(plan.rows).toEqual([
		"4 01 My Song",
		"8 01 INTRO",
		"56 01 PRE-CHORUS 1",
		"128 01 CHORUS",
		"408 STOP - My Song",
	]);
	expect(plan.ruler).toEqual(["01 My Song", "STOP - My Song"]);
	expect(plan.songsWithoutReliableSections).toEqual(["song2"]);
	expect(plan).toMatchObject({ songStartLocatorCount: 2, stopLocatorCount: 2, sectionLocatorCount: 3 });
});

test.each([
	[false, "55.7 01 PRE-CHORUS 1"],
	[true, "55 > Pre-Chorus 1 +PAUSE"],
])("between beats, where the music changes its tempo, no section lies for AbleSet: %s", (ableSet, chorus) => {
	const sections = [
		{ name: "pre-chorus 1", startBeat: 47.7, startSeconds: 23.85, confidence: 1, source: "" },
	];
	const song = { sections: sections.map((section) => ({ ...section, endSeconds: null })) };
	expect(planFor({ ableSet }, { ...song, sectionPause: { "23.9": true } }).rows[1]).toBe(chorus);
});

test("a loop is as many beats long as the band plays, also a little beside those of the set", () => {
	const sections = [16.05, 47.9].map((startBeat) => {
		return {
			name: "Vamp",
			startBeat,
			startSeconds: startBeat / 2,
			endSeconds: null,
			confidence: 1,
			source: "",
		};
	});
	const { rows } = planFor({ ableSet: true }, { sections, sectionLoops: { "8.0": 3 } });
	expect(rows.slice(1, 3)).toEqual(["24 > Vamp +LOOP:3", "56 01 VAMP"]);
});

test("a seamless transition has no stop", () => {
	const { songs } = placeSongs([{ title: "A" }, { title: "B", gapBarsBefore: 0 }]);
	const { locatorPlan } = buildGoldLocatorPlan({ songs }, { songs: [] });
	expect(locatorPlan.map(({ name }) => name)).toEqual(["01 A", "02 B", "STOP - B"]);
});

const pause = { sectionPause: { "62.5": true } };
const start = "My Song";
const end = "SONG END";

test.each<[string, LocatorOptions, Partial<SongWithSections>, string[]]>([
	["nothing to do", {}, {}, [start, end]],
	["a pause near a section", {}, pause, [start, "> Chorus +PAUSE", end]],
	[
		"a pause before the song, which comes before its count-in",
		{},
		{ sectionPause: { "0.0": true }, sectionLoops: { "0.0": 2 } },
		[`${start} +PAUSE`, "> Intro +LOOP:2", end],
	],
	["a pause too far from one", {}, { sectionPause: { "63.5": true } }, [start, end]],
	["a jump at an unsure section", {}, { sectionQuickJump: { "20.0": true } }, [start, ">> Verse", end]],
	[
		"a loop at the nearer of two neighbours",
		{},
		{ sectionLoops: { "23.0": 2 }, ableSet: { color: "red" } },
		[`${start} [red]`, "> Pre-Chorus 1 +LOOP:2", end],
	],
	[
		"all sections",
		{ sectionLocatorMode: "all" },
		pause,
		[start, "> Intro", "> Pre-Chorus 1", "> Chorus +PAUSE", end],
	],
	["all sections of songs that want them", { sectionLocatorMode: "all" }, {}, [start, end]],
	["no sections", { sectionLocatorMode: "none" }, pause, [start, end]],
	["the song's switch off", {}, { ...pause, ableSet: { writeSectionLocators: false } }, [start, end]],
])("AbleSet's ruler with %s", (_, options, song, ruler) => {
	expect(planFor({ ableSet: true, ...options }, song).ruler).toEqual(ruler);
});

test("on one beat stands one locator, and the song's end on a bar line", () => {
	const song = { sectionLoops: { "0.0": 4 }, ableSet: { color: "orange" } };
	const { locatorPlan } = planFor({ ableSet: true }, song, { countInBars: 0, durationSeconds: 100.7 });
	const ruler = locatorPlan.filter(
		({ songId, arrangementLocator }) => songId === "song1" && arrangementLocator,
	);
	expect(ruler.map(({ name, beat }) => `${beat} ${name}`)).toEqual([
		"4 My Song [orange] +LOOP:4",
		"208 SONG END",
	]);
});
