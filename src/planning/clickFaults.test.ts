import { expect, test } from "vitest";
import { tell } from "../core/messages.ts";
import { NO_HEARD_CLICK } from "../core/project/songModel.ts";
import { findClickFaults } from "./clickFaults.ts";

const song = {
	title: "Neon",
	bpm: 120,
	meter: "4/4",
	durationSeconds: 60,
	clickOn: true,
	countInBars: 0,
	heardClick: NO_HEARD_CLICK,
	hasSectionCues: false,
};
const drums = {
	fileName: "Drums.wav",
	role: "drums",
	muted: false,
	endSeconds: 60,
	durationSeconds: 60,
} as const;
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
	["on the beats", 0.029, true, []],
	["before them", -0.04, true, ["click_beside_music"]],
	["between them, but no click is made", 0.25, false, []],
	["on every second beat", -0.5, true, []],
])("the band's click, which does not play, lies %s", (_, offsetSeconds, clickOn, codes) => {
	const heardClick = { ...NO_HEARD_CLICK, offsetSeconds };
	expect(codesOf({ ...song, heardClick, clickOn }, [drums])).toEqual(codes);
});

test.each([
	["is a count, and the only one", {}, []],
	["follows another count", { countInBars: 1 }, ["counted_in_twice"]],
	["is silent", { clickOn: false }, ["not_counted_in"]],
])("the click of two bars before the music %s", (_, settings, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, musicSeconds: 4 };
	const led = { ...song, heardClick: { ...NO_HEARD_CLICK, opening }, ...settings };
	expect(codesOf(led, [drums])).toEqual(codes);
	// The band's own click or guide speaks for itself.
	const guide = { ...drums, fileName: "Guide.wav", role: "cue" } as const;
	for (const own of [click, guide]) {
		expect(codesOf(led, [drums, own])).toEqual(codes.filter((code) => code !== "not_counted_in"));
	}
});

test.each([
	["a third of a bar of silence", { musicSeconds: 0.7 }, 0, []],
	["two bars, beside whose beats the music lies", { musicSeconds: 4.1 }, 0.1, ["click_beside_music"]],
])("%s is no count", (_, silence, offsetSeconds, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, ...silence };
	const counted = { ...song, countInBars: 1, heardClick: { ...NO_HEARD_CLICK, offsetSeconds, opening } };
	expect(codesOf(counted, [drums])).toEqual(codes);
	// Nobody is told to switch on what does not fit.
	expect(codesOf({ ...counted, clickOn: false }, [drums])).toEqual([]);
});

test.each([
	["a second count", {}, ["counted_in_twice"]],
	["silence after the count", { clickOn: false }, ["not_counted_in"]],
	["the beginning of a finished mix", { clickOn: false, countInBars: 0 }, []],
])("half a bar without music may be a whole one, and is %s", (_, settings, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, musicSeconds: 1.1 };
	const counted = { ...song, countInBars: 1, heardClick: { ...NO_HEARD_CLICK, opening } };
	expect(codesOf({ ...counted, ...settings }, [drums])).toEqual(codes);
});

test.each([
	["nothing", 0, ["not_counted_in"]],
	["a spoken count", 1, []],
])("%s leads to a click that begins with the music, after two bars of silence", (_, countInBars, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, clickSeconds: 4, firstBarSeconds: 4, musicSeconds: 4 };
	const silent = { ...song, heardClick: { ...NO_HEARD_CLICK, opening }, countInBars };
	expect(codesOf({ ...silent, clickOn: false }, [drums, click])).toEqual(codes);
	expect(codesOf(silent, [drums, click])).toEqual([]);
});

test.each([
	["drums", ["counted_in_twice"]],
	["bass", []],
] as const)("a click of four bars after a count may be another one before %s", (role, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, musicSeconds: 8 };
	const counted = { ...song, countInBars: 1, heardClick: { ...NO_HEARD_CLICK, opening } };
	expect(codesOf(counted, [{ ...drums, role }])).toEqual(codes);
});

test("a click beside the music is named, and so is one that counts for other music, whether it plays or not", () => {
	const early = { ...click, audioAnalysis: { clickLiesBeside: true } };
	expect(codesOf(song, [drums, early])).toEqual(["own_click_beside_music"]);
	const heardClick = { ...NO_HEARD_CLICK, strayFile: "Click.wav" };
	const old = { ...click, audioAnalysis: { clickFits: false } };
	expect(codesOf({ ...song, heardClick }, [drums])).toEqual(["click_of_other_music"]);
	const silent = { ...heardClick, opening: { ...heardClick.opening, musicSeconds: 4 } };
	const counted = { ...song, countInBars: 1, heardClick: silent };
	expect(codesOf(counted, [drums])).toEqual(["click_of_other_music", "counted_in_twice"]);
	expect(codesOf({ ...song, heardClick, clickOn: false }, [drums])).toEqual(["no_click_fits"]);
	expect(codesOf(song, [drums, old])).toEqual(["click_leaves_music"]);
});

test.each([
	["half a beat after its files", [0.26], null, ["click_may_lie_between"]],
	["there, but its beats are known", [0.26], 0, []],
	["with a beat", [0.5], null, []],
	["with a pick-up", [1.75], null, []],
	["with a guitar on the offbeats", [0.25, 8, 8], null, []],
	["half a beat late, but for a singer", [1.25, 1.25, 8], null, ["click_may_lie_between"]],
])("the place of the beats is not sure in music that begins %s", (_, starts, offsetSeconds, codes) => {
	const opening = { ...NO_HEARD_CLICK.opening, musicSeconds: Math.min(...starts) };
	const stems = starts.map((firstSoundSeconds) => ({ ...drums, audioAnalysis: { firstSoundSeconds } }));
	expect(codesOf({ ...song, heardClick: { ...NO_HEARD_CLICK, offsetSeconds, opening } }, stems)).toEqual(
		codes,
	);
});

test("a song is named whose first bar is only guessed, if the set counts in it", () => {
	const opening = { ...NO_HEARD_CLICK.opening, isGuess: true };
	const guessed = { ...song, heardClick: { ...NO_HEARD_CLICK, opening } };
	expect(codesOf(guessed, [drums])).toEqual(["first_bar_guessed"]);
	expect(codesOf({ ...guessed, clickOn: false }, [drums])).toEqual([]);
	expect(codesOf(guessed, [drums, click])).toEqual([]);
	expect(codesOf({ ...guessed, countInBars: 1 }, [drums, click])).toEqual(["first_bar_guessed"]);
	expect(codesOf({ ...guessed, hasSectionCues: true }, [drums, click])).toEqual(["first_bar_guessed"]);
});

test.each([
	["slower", [0, 12, 16], "4/4", ["counted_in_at_other_tempo"]],
	["on every second beat", [0, 15, 15], "4/4", []],
	["on each of six eighths", [0, 8, 32], "6/8", []],
	["in six eighths felt in two", [0, 12, 16], "6/8", []],
	["with few strokes by hand", [0, 3, 4], "4/4", []],
] as const)(
	"the count has the tempo in which the song's click begins, if that is %s",
	(_, beats, meter, codes) => {
		const counted = { ...song, meter, countInBars: 1 };
		const own = { ...click, audioAnalysis: { clickBeats: [beats, [17, 60, 86] as const] } };
		expect(codesOf(counted, [drums, own])).toEqual(codes);
		expect(codesOf({ ...counted, countInBars: 0 }, [drums, own])).toEqual([]);
	},
);

test.each([
	["quarters", 24, 90],
	["eighths", 48, 90],
	["every second beat", 12, 45],
])("a click that begins in %s and goes on at 140 BPM is told by its own tempo", (_, steps, tempoBpm) => {
	const audioAnalysis = { tempoBpm, clickBeats: [[0, 16, steps] as const, [16.4, 60, 102] as const] };
	const typed = { ...song, bpm: 140, countInBars: 1 };
	const told = tell("counted_in_at_other_tempo", { song: "Neon", bpm: 140, heard: tempoBpm });
	expect(findClickFaults(typed, [drums, { ...click, audioAnalysis }])).toEqual([told]);
});

test.each([
	["as long as the song", {}, ["click_outlasts_music"]],
	["that sounds", { muted: false }, []],
	["that is longer than the song", { durationSeconds: 70 }, []],
	["that ends with the stems", { durationSeconds: 42 }, []],
])("the click plays on after the stems beside a mix %s", (_, mix, codes) => {
	const full = {
		...drums,
		fileName: "Full Mix.wav",
		role: "master",
		muted: true,
		endSeconds: 40,
		...mix,
	} as const;
	expect(codesOf(song, [{ ...drums, role: "bass", endSeconds: 40 }, full])).toEqual(codes);
});

test.each([
	["at the tempo before the last", [120, 124], ["stem_at_other_tempo"]],
	["in triplets", [120, 180.1], []],
	["with all others, in a song that has the wrong tempo", [124, 124], []],
])("a stem drifts away that plays %s", (_, tempos, codes) => {
	const stems = tempos.map((tempoBpm) => ({ ...drums, audioAnalysis: { tempoBpm, tempoConfidence: 0.9 } }));
	expect(codesOf(song, stems)).toEqual(codes);
	const unsure = stems.map((stem) => ({
		...stem,
		audioAnalysis: { ...stem.audioAnalysis, tempoConfidence: 0.8 },
	}));
	expect(codesOf(song, unsure)).toEqual([]);
	const medley = { ...song, clickOn: false, heardClick: { ...NO_HEARD_CLICK, isLost: true } };
	expect(codesOf(medley, stems)).toEqual([]);
});

test.each([
	["in mid-sound", 45, 45, ["stem_truncated"]],
	["with a bar, as a loop does", 44, 44, []],
	["in silence", 44.8, 45, []],
	["with the last bars", 55, 55, []],
])("a stem is cut off whose file ends %s", (_, lastSoundSeconds, durationSeconds, codes) => {
	const bass = { ...drums, audioAnalysis: { lastSoundSeconds, durationSeconds } };
	expect(codesOf(song, [drums, bass])).toEqual(codes);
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
