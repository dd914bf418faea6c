import { expect, test } from "vitest";
import { createStemMeasurement, type EvenRun } from "../../core/project/songModel.ts";
import { changingClickOf } from "./changingClick.ts";
import { createSetlistSong } from "./setlistSong.ts";

const changing: EvenRun[] = [
	[0, 2, 4],
	[2.75, 5, 3],
];
const beats = [0, 0.5, 1, 1.5, 2, 2.75, 3.5, 4.25, 5];

test.each([
	[
		"changes its tempo",
		{ clickBeats: changing, clickAccents: [[0, 2, 1]] as EvenRun[] },
		{ beats, bars: [0, 2] },
	],
	["has no accents", { clickBeats: changing, clickAccents: [] }, { beats, bars: [0, 2, 5] }],
	["keeps its tempo", { clickBeats: [[0, 180, 360]] as EvenRun[] }, null],
	["belongs to other music", { clickBeats: changing, clickFits: false }, null],
])("where the music has its bars, beside a click that %s", (_, measured, changingClick) => {
	const click = { id: "click", fileName: "Click.wav", path: "/Click.wav", role: "Click", muted: true };
	const stems = [{ ...click, audioAnalysis: createStemMeasurement(measured) }];
	const found = changingClickOf(createSetlistSong({ stems }));
	expect(found).toEqual(changingClick);
});

test.each([
	["between the beats of the set", 1.2, [1.2, 3.2], null],
	["on one of its beats", 1.5, [1.5, 3.5], [1.5, 3.5]],
	["on one of its bars", 2, null, null],
])(
	"the music has the bars of an even click that begins %s, also muted where those are beats of the set",
	(_, firstBar, bars, whenMuted) => {
		const clickBeats: EvenRun[] = [[firstBar - 1, firstBar + 3, 8]];
		const clickAccents: EvenRun[] = [[firstBar, firstBar + 2, 1]];
		const audioAnalysis = createStemMeasurement({ clickBeats, clickAccents });
		const click = { id: "click", fileName: "Click.wav", path: "/Click.wav", role: "Click", audioAnalysis };
		const barsWith = (muted: boolean) =>
			changingClickOf(createSetlistSong({ bpm: 120, stems: [{ ...click, muted }] }))?.bars ?? null;
		expect([barsWith(false), barsWith(true)]).toEqual([bars, whenMuted]);
	},
);
