import { expect, test } from "vitest";
import { applySongAnalysis } from "./analysedSong.ts";
import { sectionsInShow } from "./sectionsInShow.ts";
import { mayNoLongerFit, noteThatItFits, SET_FOR_STEMS } from "./setByHand.ts";
import { createSetlistSong, type SetlistSong } from "./setlistSong.ts";

const PATH = "/Drums.wav";

interface Bounce {
	bars: number;
	bpm: number;
	/** Where it is not what the engine hears. */
	heardBpm?: number;
	/** The bars on which sections are heard. */
	sections?: number[];
}

function analyse(song: SetlistSong, bounce: Bounce): void {
	const { bars, bpm, heardBpm = bpm, sections: sectionBars = [0, bars / 2] } = bounce;
	const durationSeconds = (bars * 240) / bpm;
	const sections = sectionBars.map((bar) => {
		return { name: "Verse", startSeconds: (bar * 240) / bpm, endSeconds: durationSeconds, confidence: 0.7 };
	});
	const heard = { ok: true, tempoBpm: heardBpm, tempoConfidence: 0.9, durationSeconds, sections };
	applySongAnalysis(song, song.stems, { [PATH]: heard });
}

/** Of 40 bars, the last 24 of which the user has named. */
function setUp(heardBpm: number, values: Partial<SetlistSong>): SetlistSong {
	const stem = { id: "drums", fileName: "Drums.wav", path: PATH, role: "Drums" };
	const song = createSetlistSong({ stems: [stem] });
	analyse(song, { bars: 40, bpm: 96, heardBpm });
	const sections = ["Verse", "Refrain"].map((name, index) => {
		return { name, startSeconds: index * 40, endSeconds: 40 + index * 60, confidence: 1, source: "user" };
	});
	Object.assign(song, { bpm: 96, sections, ...values });
	for (const what of SET_FOR_STEMS) noteThatItFits(song, what);
	return song;
}

const own: Partial<SetlistSong> = { bpmSource: "user", sectionsUserEdited: true };
const looped: Partial<SetlistSong> = { sectionLoops: { "40.0": 4 } };
const lost: Partial<SetlistSong> = { sectionLoops: { "70.0": 4 } };

test.each<[string, number, Partial<SetlistSong>, Bounce, string[]]>([
	["louder", 96, own, { bars: 40, bpm: 96 }, []],
	["with another intro", 96, own, { bars: 44, bpm: 96 }, ["sections"]],
	["with another intro before a loop", 96, looped, { bars: 44, bpm: 96 }, ["sections"]],
	["with another intro, as it was found", 96, {}, { bars: 44, bpm: 96 }, []],
	["with another intro after a loop lost its section", 96, lost, { bars: 44, bpm: 96 }, []],
	["faster", 96, { ...own, bpmSource: "audio" }, { bars: 40, bpm: 103 }, []],
	["faster than the user's own tempo", 48, own, { bars: 40, bpm: 103 }, ["tempo"]],
	["so that the user's own tempo is heard", 64, own, { bars: 40, bpm: 96 }, []],
	["faster and longer", 96, own, { bars: 44, bpm: 103 }, ["tempo", "sections"]],
])(
	"what the user has to check in a song that was bounced again %s",
	(_, heardBpm, values, bounce, expected) => {
		const song = setUp(heardBpm, values);
		analyse(song, bounce);
		expect(SET_FOR_STEMS.filter((what) => mayNoLongerFit(song, what))).toEqual(expected);
	},
);

test("sections stay on their bars at another tempo, with all that was set for them", () => {
	const song = setUp(48, { ...own, ...looped, midiScenes: { synth: { "0.0": 1, "40.0": 2 } } });
	analyse(song, { bars: 40, bpm: 120 });
	expect(song).toMatchObject({
		sections: [{ startSeconds: 0 }, { startSeconds: 32, endSeconds: 80 }],
		sectionLoops: { "32.0": 4 },
		midiScenes: { synth: { "0.0": 1, "32.0": 2 } },
	});
});

/** At 96 BPM, a bar lasts 2.5 seconds. */
test.each<[string, Bounce, number[], string[]]>([
	["a longer intro", { bars: 44, bpm: 96, sections: [0, 12, 20, 33] }, [0, 30, 55, 80], []],
	["a shorter intro", { bars: 36, bpm: 96, sections: [0, 4, 12, 24] }, [0, 10, 35, 60], []],
	[
		"sections that are heard a bar later",
		{ bars: 40, bpm: 96, sections: [0, 9, 17, 29] },
		[0, 20, 45, 70],
		["sections"],
	],
	["no sections heard at a faster tempo", { bars: 40, bpm: 120, sections: [] }, [0, 16, 36, 56], []],
	["a longer end", { bars: 48, bpm: 96, sections: [0, 8, 16, 28, 40] }, [0, 20, 45, 70], ["sections"]],
	[
		"another part behind the intro",
		{ bars: 48, bpm: 96, sections: [0, 8, 16, 24, 36] },
		[0, 20, 45, 70],
		["sections"],
	],
	["a part less", { bars: 32, bpm: 96, sections: [0, 8, 20] }, [0, 20, 45, 70], ["sections"]],
	[
		"other music of the same length",
		{ bars: 40, bpm: 96, sections: [0, 4, 12, 22, 32] },
		[0, 20, 45, 70],
		["sections"],
	],
])("sections that the user edited, and their options, in a mix with %s", (_, bounce, starts, toCheck) => {
	const song = setUp(96, {});
	analyse(song, { bars: 40, bpm: 96, sections: [0, 8, 16, 28] });
	const sections = [0, 20, 45, 70].map((startSeconds) => {
		return { name: "Part", startSeconds, endSeconds: 100, confidence: 1, source: "user" };
	});
	const sectionCues = { "0.0": "intro", "20.0": "verse", "70.0": "chorus" };
	Object.assign(song, { sections, sectionsUserEdited: true, sectionCues });
	analyse(song, bounce);
	expect(song.sections?.map(({ startSeconds }) => startSeconds)).toEqual(starts);
	const cued = [0, 1, 3].map((index) => starts[index]?.toFixed(1));
	expect(Object.keys(song.sectionCues ?? {})).toEqual(cued);
	expect(SET_FOR_STEMS.filter((what) => mayNoLongerFit(song, what))).toEqual(toCheck);
});

test.each<[string, Bounce]>([
	["no other", { bars: 40, bpm: 96, sections: [0] }],
	["no other, and is longer", { bars: 40.4, bpm: 96, sections: [0] }],
	["one where another loop was left", { bars: 40, bpm: 96, sections: [0, 28] }],
	["one a bar later", { bars: 40, bpm: 96, sections: [0, 17] }],
])("a section keeps its loop when the next mix has %s", (_, bounce) => {
	const song = setUp(96, { sectionLoops: { "40.0": 4, "70.0": 2 } });
	analyse(song, bounce);
	expect(song).toMatchObject({ sections: [{}, { startSeconds: 40 }], sectionLoops: { "40.0": 4 } });
	expect(song.detectedSections).toHaveLength(bounce.sections?.length ?? 0);
});

test("new sections fit the tempo that the user finds for new stems", () => {
	const song = setUp(96, { bpmSource: "user" });
	analyse(song, { bars: 40, bpm: 139 });
	song.bpm = 139;
	expect(sectionsInShow(song)).toMatchObject([{ startSeconds: 0 }, { startSeconds: 34.532 }]);
});

test("sections of which one was moved before the new stems were heard are to be checked at another tempo", () => {
	const song = setUp(96, { ...own, bpmSource: "audio" });
	song.analysisStale = true;
	song.stems = song.stems.map((stem) => ({ ...stem, durationSeconds: (40 * 240) / 103 }));
	noteThatItFits(song, "sections");
	analyse(song, { bars: 40, bpm: 103 });
	expect(mayNoLongerFit(song, "sections")).toBe(true);
});

test("a tempo that was entered before any was heard needs no check once it is heard", () => {
	const song = setUp(96, own);
	song.madeFor = { ...song.madeFor, tempo: { seconds: 80 } };
	analyse(song, { bars: 40, bpm: 96 });
	expect(mayNoLongerFit(song, "tempo")).toBe(false);
});
