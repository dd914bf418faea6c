import { expect, test } from "vitest";
import { tell } from "../core/messages.ts";
import { NO_HEARD_CLICK } from "../core/project/songModel.ts";
import { findClickFaults } from "./clickFaults.ts";

const song = {
	title: "Neon",
	bpm: 120,
	meter: "4/4",
	clickOn: true,
	countInBars: 0,
	heardClick: NO_HEARD_CLICK,
	hasSectionCues: false,
};
const drums = { fileName: "Drums.wav", role: "drums", muted: false, endSeconds: 60 } as const;
const click = { ...drums, fileName: "Click.wav", role: "click" } as const;

const codesOf = (...show: Parameters<typeof findClickFaults>) =>
	findClickFaults(...show).map(({ code }) => code);

test.each([
	["with the last four bars", { endSeconds: 52 }, []],
	["before them", { endSeconds: 51.9 }, ["click_ends_early"]],
	["somewhere", { endSeconds: 0 }, []],
	["early, and is muted", { endSeconds: 30, muted: true }, []],
])("a click of the song's own that ends %s", (_, own, codes) => {
	const stems = [drums, { ...click, ...own }];
	expect(codesOf(song, stems)).toEqual(codes);
	// No other one would take its place.
	expect(codesOf({ ...song, clickOn: false }, stems)).toEqual(codes.map((code) => `only_${code}`));
	// Nor does the generated one fit music that changes its tempo.
	const told = "muted" in own ? ["click_loses_music"] : codes.map((code) => `changing_${code}`);
	expect(codesOf({ ...song, heardClick: { ...NO_HEARD_CLICK, isLost: true } }, stems)).toEqual(told);
});

test.each([
	["on the beats", false, 0.029, true, []],
	["before them", true, -0.04, true, ["click_beside_music"]],
	["between them, but no click is made", true, 0.25, false, []],
	["on every second beat", false, -0.5, true, []],
])("the band's click lies %s", (_, isBeside, offsetSeconds, clickOn, codes) => {
	const heard = { heardClick: { ...NO_HEARD_CLICK, offsetSeconds }, clickOn };
	expect(codesOf({ ...song, ...heard }, [drums])).toEqual(codes);
	expect(codesOf({ ...song, ...heard }, [drums, click])).toEqual([]);
	// Where the song brings its click, the count leads to the files and not to its beats.
	const countedIn = codesOf({ ...song, ...heard, clickOn: true, countInBars: 1 }, [drums, click]);
	expect(countedIn).toEqual(isBeside ? ["count_in_beside_click"] : []);
	const led = { heardClick: { ...heard.heardClick, silentLeadSeconds: 1.2 }, countInBars: 1 };
	expect(codesOf({ ...song, ...led }, [drums, click])).toEqual([]);
});

test("a click that counts for other music is named, whether it plays or not", () => {
	const heardClick = { ...NO_HEARD_CLICK, strayFile: "Click.wav" };
	const old = { ...click, audioAnalysis: { clickFits: false } };
	expect(codesOf({ ...song, heardClick }, [drums])).toEqual(["click_of_other_music"]);
	expect(codesOf(song, [drums, old])).toEqual(["click_leaves_music"]);
});

test("a playback with the click on one side is named, unless it is muted", () => {
	const playback = { ...drums, fileName: "Home.mp3", audioAnalysis: { clickOnOneSide: true } };
	expect(findClickFaults(song, [playback])).toEqual([
		tell("click_on_one_side", { song: "Neon", file: "Home.mp3" }),
	]);
	expect(findClickFaults(song, [{ ...playback, muted: true }, drums])).toEqual([]);
});

test("cues that a guide of the song's own silences are named, unless it is muted", () => {
	const guide = { ...drums, fileName: "Guide.wav", role: "cue" } as const;
	const withCues = { ...song, hasSectionCues: true };
	expect(codesOf(withCues, [drums, guide])).toEqual(["guide_instead_of_cues"]);
	expect(codesOf(withCues, [drums, { ...guide, muted: true }])).toEqual([]);
	expect(codesOf(song, [drums, guide])).toEqual([]);
});

test("cues that leave the music are named where no click tells its beats, and no other note does", () => {
	const lost = { ...song, hasSectionCues: true, heardClick: { ...NO_HEARD_CLICK, isLost: true } };
	expect(codesOf({ ...lost, clickOn: false }, [drums])).toEqual(["cues_lose_music"]);
	expect(codesOf(lost, [drums])).toEqual(["click_loses_music"]);
	const read = { ...click, audioAnalysis: { clickBeats: [[0, 60, 90] as const] } };
	expect(codesOf({ ...lost, clickOn: false }, [drums, { ...read, muted: true }])).toEqual([]);
	expect([read, click].map((own) => codesOf(lost, [drums, own]))).toEqual([[], ["cues_lose_music"]]);
	const old = { ...click, muted: true, audioAnalysis: { ...read.audioAnalysis, clickFits: false } };
	expect(codesOf({ ...lost, clickOn: false }, [drums, old])).toEqual(["cues_lose_music"]);
	expect(codesOf({ ...lost, clickOn: false, hasSectionCues: false }, [drums])).toEqual([]);
});
