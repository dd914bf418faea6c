import { expect, test } from "vitest";
import type { AudioEngineFileResult } from "../../analysis/engine/engineRecords.ts";
import { createStemMeasurement, NO_HEARD_CLICK } from "../../core/project/songModel.ts";
import { changingClickOf } from "./changingClick.ts";
import { createSetlistSong } from "./setlistSong.ts";
import { findOpening } from "./songOpening.ts";

/** What begins when in a song of one minute at 120 BPM, where a bar takes two seconds. */
function openingWith(...song: Parameters<typeof songWith>) {
	return findOpening(songWith(...song));
}

function songWith(measured: Record<string, Partial<AudioEngineFileResult>>, isReplaced = false) {
	const files = Object.entries(measured).map(([role, result]) => {
		const audioAnalysis = createStemMeasurement(result);
		return { id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role, audioAnalysis };
	});
	const ownClick = isReplaced ? files.find(({ role }) => role === "Click") : null;
	const stems = files.filter((file) => file !== ownClick);
	return createSetlistSong({ bpm: 120, durationSeconds: 60, stems, ownClick });
}

test.each<[string, { click: number; accent?: number; music: number }, number, number?]>([
	["is cut off by the files", { click: 0.2, accent: 1.2, music: 1.2 }, 1.2],
	["begins a bar before the music", { click: 1.2, accent: 1.2, music: 3.2 }, 1.2],
	["begins behind a pick-up", { click: 2, accent: 2, music: 1.5 }, 2],
	["begins half a bar after the music", { click: 1, accent: 2, music: 0 }, 0],
	["begins with the second bar of the music", { click: 2.3, accent: 2.3, music: 0.3 }, 0.3, 0.3],
	["sounds alike on all beats, from the music on", { click: 1.2, music: 1.2 }, 1.2],
	["does so and is cut off by the files", { click: 0.2, music: 0.7 }, 0.7],
	["does so before music that leaves out its first beat", { click: 0, music: 0.5 }, 0],
])(
	"a song is counted into the first bar of a click that %s",
	(_, { click, accent, music }, firstBar, led = click) => {
		const clickBeats = [[click, click + 60, 120] as const];
		const clickAccents = accent === undefined ? [] : [[accent, accent + 58, 29] as const];
		const opening = openingWith({ Click: { clickBeats, clickAccents }, Drums: { firstSoundSeconds: music } });
		expect(opening.firstBarSeconds).toBeCloseTo(firstBar);
		expect(opening.clickSeconds).toBeCloseTo(led);
		expect(opening.musicSeconds).toBe(music);
	},
);

test.each([
	["has no accents and the music begins within its bar", [], 2.5, true],
	["has none and the music begins with a bar", [], 4, false],
	["has none and the music begins with a pick-up", [], 3.5, false],
	["tells its bars", [[0, 60, 30] as const], 2.5, false],
])("the first bar is a guess if the click %s: %s", (_, clickAccents, music, isGuess) => {
	const click = { clickBeats: [[0, 60, 120] as const], clickAccents: [...clickAccents] };
	expect(openingWith({ Click: click, Drums: { firstSoundSeconds: music } })).toMatchObject({ isGuess });
});

test.each([
	["on the second beat", 0.51, true],
	["softly", 0.7, false],
	["with a pick-up", 1.5, false],
	["with one after a count", 3, false],
])("without a click, the first bar is a guess if the music begins %s: %s", (_, music, isGuess) => {
	expect(openingWith({ Drums: { firstSoundSeconds: music } })).toMatchObject({ firstBarSeconds: 0, isGuess });
});

test.each([
	["a little late", 0.09, true, true],
	["with the second beat", 0.5, false, true],
	["with the music", 0.01, false, false],
])(
	"until it is heard anew, an older show is counted into its files, also if the click begins %s",
	(_, first, isGuess, isGuessInOlderShow) => {
		const click = { clickBeats: [[first, 60, 119] as const], clickAccents: [[first, 58, 29] as const] };
		const song = songWith({ Click: click, Drums: { firstSoundSeconds: 0 } });
		expect(findOpening(song)).toMatchObject({ isGuess });
		delete song.stems[0]?.audioAnalysis?.clickLiesBeside;
		expect(findOpening(song)).toEqual({ ...NO_HEARD_CLICK.opening, isGuess: isGuessInOlderShow });
		expect(changingClickOf(song)).toBeNull();
	},
);

test("a click still tells where its count begins when the set's plays in its place", () => {
	const click = { clickBeats: [[4, 60, 112] as const] };
	const opening = { ...NO_HEARD_CLICK.opening, clickSeconds: 4, firstBarSeconds: 4, musicSeconds: 6 };
	expect(openingWith({ Click: click, Drums: { firstSoundSeconds: 6 } }, true)).toEqual(opening);
	const ofOtherMusic = { ...click, clickFits: false };
	expect(openingWith({ Click: ofOtherMusic, Drums: { firstSoundSeconds: 6 } }, true).firstBarSeconds).toBe(0);
});

test.each([
	["on a beat of the set", 0.5, 0.5],
	["beside its beats", 0.7, 0],
])(
	"a muted click that begins %s tells the first bar only if it has the beats of the set",
	(_, music, firstBar) => {
		const clickBeats = [[music, 60.2, 119] as const];
		const song = songWith({ Click: { clickBeats }, Drums: { firstSoundSeconds: music } });
		for (const stem of song.stems) stem.muted = stem.role === "Click";
		expect(findOpening(song).firstBarSeconds).toBe(firstBar);
	},
);

test.each([
	["two bars", 4, 2],
	["two bars but for a pick-up", 3.5, 2],
	["a bar, before music that leaves out a beat", 2.5, 1],
])("files that count in do so for %s", (_, music, countedBars) => {
	const song = songWith({ Drums: { firstSoundSeconds: music } });
	expect(findOpening(song).countedBars).toBe(0);
	expect(findOpening({ ...song, filesCountIn: true }).countedBars).toBe(countedBars);
});

test("a finished mix without the count of its stems does not tell when the music begins", () => {
	const stems = { "Full Mix": { firstSoundSeconds: 0 }, Drums: { firstSoundSeconds: 4 }, Bass: {} };
	expect(openingWith(stems).musicSeconds).toBe(4);
});

test("a click that sets in in the middle of a song leaves its beginning to the band", () => {
	const opening = openingWith({ Click: { firstSoundSeconds: 30 }, Drums: { firstSoundSeconds: 0.5 } });
	expect(opening).toEqual({ ...NO_HEARD_CLICK.opening, musicSeconds: 0.5 });
});
