import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { placeSongs } from "../../../test/setlists.ts";
import { roundTo } from "../../core/numbers.ts";
import { createSongModel, NO_HEARD_CLICK, type SongModel } from "../../core/project/songModel.ts";
import type { SongToPlace } from "../../planning/setlistTimeline.ts";
import { applicationRoot } from "../../services/applicationRoot.ts";
import {
	buildCueClickNoteMaps,
	CLICK_TRACK,
	COUNTIN_TRACK,
	CUE_TRACK,
	planCueClickClips,
} from "./cueClickPlanner.ts";

const rack = (file: string) => readFileSync(join(applicationRoot, "assets/devices", file), "utf8");
const noteMaps = buildCueClickNoteMaps(
	new Map([
		[CLICK_TRACK, rack("clickRack.xml")],
		[COUNTIN_TRACK, rack("loopguideRack.xml")],
		[CUE_TRACK, rack("guideRack.xml")],
	]),
);
const sounds = {
	[CLICK_TRACK]: new Map(Object.entries(noteMaps.click)),
	[COUNTIN_TRACK]: noteMaps.countin,
	[CUE_TRACK]: noteMaps.cueById,
};

type Song = Partial<SongToPlace & Omit<SongModel, "bpm">>;

/** What the band hears, in the beats of the first song's audio: "-1 4" is the "four" before it begins. */
function plan(songs: Song[], ableSet = false, songsWithOwn: string[] = []) {
	const timeline = placeSongs(songs);
	const models = songs.map((song, index): SongModel => {
		const countIn = String(song.countInBars ?? 1);
		const click = { enabled: true, noteValue: "1/4", sound: "", countIn };
		return { ...createSongModel({ id: `song${index + 1}` }), click, ...song, bpm: null };
	});
	const songsById = new Map(models.map((song) => [song.id, song]));
	const own = new Set(songsWithOwn);
	const places = { songs: timeline.songs, songsById };
	const clips = planCueClickClips({ ...places, noteMaps, ownClicks: own, ownGuides: own, ableSet });
	const origin = timeline.songs[0]?.contentStartBeat ?? 0;
	const heard = (track: keyof typeof sounds) =>
		clips[track].flatMap(({ startBeat, notes }) =>
			notes.map(({ pitch, time }) => {
				const sound = [...sounds[track]].find(([, note]) => note === pitch)?.[0];
				return `${roundTo(3, startBeat + time - origin)} ${sound}`;
			}),
		);
	const inOrder = (notes: string[]) => notes.sort((a, b) => Number.parseFloat(a) - Number.parseFloat(b));
	return {
		clips,
		clicks: heard(CLICK_TRACK),
		counts: heard(COUNTIN_TRACK),
		cues: heard(CUE_TRACK),
		voices: inOrder([...heard(COUNTIN_TRACK), ...heard(CUE_TRACK)]),
	};
}

/** Sections as an analysis finds them, a little beside the beat. */
function sectionsAt(...starts: number[]) {
	return starts.map((startSeconds) => {
		return { name: "", startSeconds, endSeconds: startSeconds + 1, confidence: 0.8, source: "audio" };
	});
}

test.each([
	["4/4", 1, ["-4 intro", "-3 2", "-2 3", "-1 4"]],
	["4/4", 4, ["-4 intro", "-3 2", "-2 3", "-1 4"]],
	["4/4", 0, ["-4 intro"]],
	["3/4", 1, ["-3 intro", "-2 2", "-1 3"]],
	["6/8", 2, ["-6 intro", "-4.5 2", "-3 3", "-1.5 4"]],
	["6/8", 1, ["-6 intro", "-3 3", "-1.5 4"]],
	["12/8", 1, ["-6 intro", "-4.5 2", "-3 3", "-1.5 4"]],
	["5/4", 1, ["-5 intro", "-3 2", "-2 3", "-1 4"]],
])("a song in %s is counted in over %d bars on its own beats", (meter, countInBars, voices) => {
	expect(plan([{ meter, countInBars }]).voices).toEqual(voices);
});

test.each([
	["4/4", "1/4", ["0 up", "1 down", "2 down", "3 down", "4 up"]],
	["4/4", "1/8", ["0 up", "0.5 eighth", "1 down", "1.5 eighth", "2 down"]],
	["4/4", "1/16", ["0 up", "0.25 eighth", "0.5 eighth", "0.75 eighth", "1 down"]],
	["4/4", "1/1", ["0 up", "4 up", "8 up", "12 up", "16 up"]],
	["3/4", "1/2", ["0 up", "2 down", "3 up", "5 down", "6 up"]],
	["6/8", "1/8", ["0 up", "1.5 down", "3 up", "4.5 down", "6 up"]],
	["7/8", "1/8", ["0 up", "0.5 down", "1 down", "1.5 down", "2 down"]],
])("the click of a song in %s with %s", (meter, noteValue, clicks) => {
	const click = { enabled: true, noteValue, sound: "", countIn: "1" };
	expect(plan([{ meter, click }]).clicks.slice(0, 5)).toEqual(clicks);
});

test("the click ends with the audio, and one that is off leaves the count", () => {
	const song = { durationSeconds: 2.1 };
	expect(plan([song]).clicks.at(-1)).toBe("4 up");
	const click = { enabled: false, noteValue: "1/4", sound: "", countIn: "1" };
	expect(plan([{ ...song, click }])).toMatchObject({ clicks: [], counts: ["-3 2", "-2 3", "-1 4"] });
});

test("sections of a song in 6/8 are announced on its bar lines and counted on its beats", () => {
	const { cues, counts } = plan([
		{
			meter: "6/8",
			countInBars: 2,
			// At 120 BPM 3 s are two bars.
			sections: sectionsAt(0, 11.9, 24.2, 36),
			sectionCues: { "0.0": "verse", "11.9": "chorus", "24.2": "bridge", "36.0": "constructor" },
			sectionCueLeads: { "24.2": "four_bars" },
			sectionLoops: { "0.0": 2 },
			durationSeconds: 60,
		},
	]);
	expect(cues).toEqual(["-6 verse", "21 chorus", "36 bridge"]);
	expect(counts).toEqual(["-4.5 2", "-3 3", "-1.5 4", "21 repeat", "22.5 2", "43.5 2", "45 3", "46.5 4"]);
});

test.each([
	["in the bar of its count after a pause", {}, ["104 verse", "105.5 4", "107 chorus"]],
	[
		"in the last four bars of a song that it joins",
		{ gapBarsBefore: 0, countInBars: 0 },
		["24 verse", "37 2", "38 3", "39 4", "40 chorus"],
	],
])("the first section of a song in 6/8 is announced %s", (_, place, heard) => {
	const song = {
		...place,
		meter: "6/8",
		sections: sectionsAt(0, 6),
		sectionCues: { "0.0": "verse", "6.0": "chorus" },
		sectionCueLeads: { "0.0": "four_bars", "6.0": "four_bars" },
		durationSeconds: 20,
	};
	const { voices } = plan([{ durationSeconds: 20 }, song], true);
	expect(voices.slice(3, -3)).toEqual(heard);
});

test("a section repeats in its last bar, the last one up to the end of the song", () => {
	const song = {
		sections: sectionsAt(0, 8),
		sectionLoops: { "0.0": 1, "8.0": 4 },
		durationSeconds: 16.4,
		countInBars: 0,
	};
	expect(plan([song]).counts).toEqual(["32 repeat", "33 2", "34 3", "35 4"]);
	// AbleSet loops no further than to the next song's locator.
	const overlapped = plan([song, { gapBarsBefore: -1, countInBars: 0 }]);
	expect(overlapped.counts).toEqual(["28 repeat", "29 2", "30 3", "31 4"]);
	const later = { sections: sectionsAt(0, 8, 12, 14), sectionLoops: { "8.0": 4, "12.0": 4 } };
	const early = plan([
		{ ...song, ...later },
		{ gapBarsBefore: -4, countInBars: 0 },
	]);
	expect(early.counts).toEqual(["16 repeat", "17 2", "18 3", "19 4"]);
});

test("a section that the next song replaces is not announced, and takes no word from that song", () => {
	const song = {
		sections: sectionsAt(0, 8, 16, 18),
		sectionCues: { "8.0": "chorus", "16.0": "outro", "18.0": "ending" },
		sectionCueLeads: { "16.0": "four_bars" },
		durationSeconds: 20,
	};
	const next = {
		sections: sectionsAt(0),
		sectionCues: { "0.0": "verse" },
		gapBarsBefore: -2,
		countInBars: 0,
	};
	const { voices } = plan([song, next], true);
	expect(voices).toEqual(["-3 2", "-2 3", "-1 4", "12 chorus", "28 verse"]);
});

test("no name is heard before the section before it has begun, also between songs", () => {
	const long = (...starts: string[]) => Object.fromEntries(starts.map((start) => [start, "four_bars"]));
	const song = {
		sections: sectionsAt(0, 4, 10, 20, 26, 34),
		sectionCues: {
			"4.0": "build",
			"10.0": "verse",
			"20.0": "chorus",
			"26.0": "bridge",
			"34.0": "outro",
		},
		sectionCueLeads: long("4.0", "20.0", "26.0"),
		durationSeconds: 40,
	};
	const next = {
		sections: sectionsAt(0),
		sectionCues: { "0.0": "solo" },
		sectionCueLeads: long("0.0"),
		gapBarsBefore: 0,
		countInBars: 0,
	};
	// Three bars lie before the bridge and before the songs that follow.
	const { cues } = plan([song, next, { durationSeconds: 6 }, next]);
	expect(cues.join()).toBe(
		"-4 intro,0 build,16 verse,24 chorus,48 bridge,64 outro,76 solo,544 intro,556 solo",
	);
});

test("the first short bars of a song in 6/8 have room for the names of their sections", () => {
	const song = {
		meter: "6/8",
		countInBars: 2,
		sections: sectionsAt(0, 1.5, 6),
		sectionCues: { "1.5": "chorus", "6.0": "bridge" },
		sectionCueLeads: { "1.5": "four_bars", "6.0": "four_bars" },
	};
	const { voices } = plan([song], true);
	expect(voices.join()).toBe("-4.5 2,-3 3,-1.5 4,0 chorus,1.5 4,6 bridge,7.5 2,9 3,10.5 4");
});

test("AbleSet hears the count from the voice of the cues, and no intro", () => {
	const song = { sections: sectionsAt(0, 8), sectionCues: { "8.0": "chorus" }, sectionLoops: { "0.0": 2 } };
	expect(plan([song], true)).toMatchObject({
		cues: ["-3 2", "-2 3", "-1 4", "12 chorus"],
		counts: ["12 repeat", "13 2", "14 3", "15 4"],
	});
});

test("clips of one track never overlap, and no word gets lost between seamless songs", () => {
	const announced = {
		sections: sectionsAt(0),
		sectionCues: { "0.0": "verse" },
		sectionCueLeads: { "0.0": "four_bars" },
	};
	const looped = { sections: sectionsAt(0), sectionLoops: { "0.0": 2 } };
	const { clips, cues, counts, clicks } = plan([
		{ ...looped, durationSeconds: 20 },
		{ ...announced, gapBarsBefore: 0, durationSeconds: 20 },
		{ ...announced, gapBarsBefore: -2, durationSeconds: 20, meter: "3/4" },
	]);
	for (const track of Object.values(clips)) {
		expect(track).toHaveLength(3);
		const ends = track.map(({ startBeat, durationBeats }) => startBeat + durationBeats);
		expect(track.slice(1).every(({ startBeat }, index) => startBeat >= (ends[index] ?? 0))).toBe(true);
	}
	expect(cues).toEqual(["-4 intro", "28 verse", "40 intro", "67 verse", "76 intro"]);
	expect(counts.join()).toBe("-3 2,-2 3,-1 4,36 repeat,37 2,38 3,39 4,41 2,42 3,43 4,77 2,78 3");
	// The second song's click gives way to the third one's, although its audio still plays.
	expect(clicks.filter((click) => click.startsWith("79 "))).toEqual(["79 up"]);
});

test("a song with a click and a guide of its own is only counted in", () => {
	const announced = { sections: sectionsAt(0, 8), sectionCues: { "0.0": "verse", "8.0": "chorus" } };
	const song = { ...announced, sectionLoops: { "8.0": 2 }, durationSeconds: 20 };
	const { clicks, voices } = plan([song, { durationSeconds: 1 }], false, ["song1"]);
	expect(voices.slice(0, 5)).toEqual(["-4 verse", "-3 2", "-2 3", "-1 4", "104 intro"]);
	expect(clicks).toEqual(["108 up", "109 down"]);
});

test.each([
	["a beat after the files", 0.5, 0.5, "-3 intro,-2 2,-1 3,0 4", ""],
	["five beats after them", 2.5, 2.5, "1 intro,2 2,3 3,4 4", "1 up,2 down,3 down,4 down"],
	["a beat before its first bar", 1.6, 2.1, "0.2 intro,1.2 2,2.2 3,3.2 4", "0.2 up,1.2 down,2.2 down"],
	["at once", 0.2, 0.2, "-3.6 intro,-2.6 2,-1.6 3,-0.6 4", ""],
])(
	"the set counts and clicks into the first bar of a song's own click that begins %s",
	(_, clickSeconds, firstBarSeconds, voices, clicks) => {
		const opening = { ...NO_HEARD_CLICK.opening, clickSeconds, firstBarSeconds };
		const heardClick = { ...NO_HEARD_CLICK, opening };
		const heard = plan([{ heardClick, durationSeconds: 20 }], false, ["song1"]);
		expect([heard.voices.join(), heard.clicks.join()]).toEqual([voices, clicks]);
	},
);

test("the first section is named in the last bar of a count with which the files begin, also behind another song", () => {
	const opening = { ...NO_HEARD_CLICK.opening, countedBars: 2, musicSeconds: 4 };
	const named = { sections: sectionsAt(0), sectionCues: { "0.0": "verse" }, countInBars: 0 };
	const song = { ...named, heardClick: { ...NO_HEARD_CLICK, opening }, durationSeconds: 20 };
	expect(plan([song, { ...song, gapBarsBefore: 0 }]).cues).toEqual(["4 verse", "44 verse"]);
});

test("a song that joins one at another tempo is announced in its own bars, where its files begin with some", () => {
	const beats = [0, 0.5, 1, 1.5, 2, 2.625, 3.25, 3.875];
	const slowing = { changingClick: { beats, bars: [0, 2] }, durationSeconds: 4 };
	const joining = (musicSeconds: number) => {
		const first = { clickSeconds: musicSeconds, firstBarSeconds: musicSeconds, musicSeconds };
		const opening = { ...NO_HEARD_CLICK.opening, ...first };
		const heardClick = { ...NO_HEARD_CLICK, opening };
		return plan([slowing, { heardClick, gapBarsBefore: 0, countInBars: 0 }]).cues.at(-1);
	};
	expect([joining(0), joining(2)]).toEqual(["3.2 intro", "8 intro"]);
});

test("the voices follow a click of the song's own that has a short bar and another tempo", () => {
	// At 120 BPM the second bar is half a beat short, and from the fourth on, a beat is a quarter longer.
	const beats = [0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5, 3.75, 4.25, 4.75, 5.25, 5.75, 6.375, 7, 7.625, 8.25];
	const song = {
		changingClick: { beats, bars: [0, 2, 3.75, 5.75, 8.25] },
		// As heard on the even bars.
		sections: sectionsAt(0, 4, 8),
		sectionCues: { "4.0": "verse", "8.0": "chorus" },
		sectionCueLeads: { "4.0": "four_bars" },
		sectionLoops: { "4.0": 2 },
		countInBars: 0,
	};
	const voices = "-4 intro,0 verse,5 2,6 3,7 4,11.5 repeat,11.5 chorus,12.75 2,14 3,15.25 4";
	expect(plan([song]).voices.join()).toBe(voices);
});

test.each([
	["lasts into the count-in of one at its tempo", 120, "38 down,39 down,40 up"],
	["ends where the tempo changes", 90, "34 down,35 down,40 up"],
])("the click of a song that overlaps the next one %s", (_, bpm, clicks) => {
	const show = plan([{ durationSeconds: 20 }, { gapBarsBefore: -1, bpm }]);
	const next = show.clicks.indexOf("40 up");
	expect(show.clicks.slice(next - 2, next + 1).join()).toBe(clicks);
});

test.each([120, 90])("the click leads without a hole into a song of %i BPM that joins", (bpm) => {
	const { clicks } = plan([{ durationSeconds: 18.3 }, { gapBarsBefore: 0, countInBars: 0, bpm }]);
	expect(clicks.slice(36, 41).join()).toBe("36 up,37 down,38 down,39 down,40 up");
});

test("the click plays on to the end of its song, when the next one has none", () => {
	const click = { enabled: false, noteValue: "1/4", sound: "", countIn: "1" };
	const clicksBefore = (next: Song, own: string[]) =>
		plan([{ durationSeconds: 20 }, { gapBarsBefore: -4, ...next }], false, own).clicks.at(-1);
	expect(clicksBefore({ click }, [])).toBe("39 down");
	expect(clicksBefore({ click }, ["song2"])).toBe("27 down");
});
