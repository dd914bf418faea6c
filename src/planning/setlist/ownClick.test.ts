import { expect, test } from "vitest";
import { createStemMeasurement, type EvenRun } from "../../core/project/songModel.ts";
import { settleOwnClick } from "./ownClick.ts";
import { createSetlistSong, type SetlistStem } from "./setlistSong.ts";

const steady: EvenRun[] = [[0, 180, 360]];
const sevens = Array.from({ length: 103 }, (_, bar): EvenRun => [1.75 * bar, 1.75 * bar + 1.5, 3]);
const felt: EvenRun[] = [[0, 180, 240]];

// Three minutes at 120 BPM, unless it says otherwise.
test.each<
	[
		string,
		boolean,
		{
			beats?: EvenRun[];
			accents?: EvenRun[];
			fits?: false;
			bpm?: number;
			in?: string;
			besideSteadyMusic?: true;
			isOnlyOne?: true;
			music?: number;
		},
	]
>([
	["plays the same", false, { beats: steady, accents: [[0, 180, 90]] }],
	["counts every second beat", false, { beats: [[0, 180, 180]] }],
	["counts eighths that all sound alike", false, { beats: [[0, 180, 720]] }],
	[
		"rests in a break",
		false,
		{
			beats: [
				[0, 60, 120],
				[76, 180, 208],
			],
		},
	],
	["changes after the end of the song", false, { beats: [...steady, [180.7, 181.6, 1]] }],
	["only counts in", false, { beats: [[0, 2, 3]], bpm: 100 }],
	["belongs to other music", false, { beats: steady, fits: false, bpm: 126 }],
	["counts six eighths in two", false, { beats: felt, in: "6/8" }],
	["does so at the tempo of its score", true, { beats: felt, in: "6/8", bpm: 80 }],
	["counts seven eighths by their quarters", true, { beats: sevens, in: "7/8" }],
	["lies beside a rounded tempo", true, { beats: steady, bpm: 119.9 }],
	[
		"has a bar of seven eighths",
		true,
		{
			beats: [
				[0, 60, 120],
				[60.25, 180.25, 240],
			],
		},
	],
	[
		"has a bar of two quarters",
		true,
		{
			beats: steady,
			accents: [
				[0, 60, 30],
				[61, 179, 59],
			],
		},
	],
	["counts three quarters", true, { beats: steady, accents: [[0, 180, 120]] }],
	[
		"slows down in its last bar",
		true,
		{
			beats: [
				[0, 176, 352],
				[176.6, 177.3, 1],
			],
		},
	],
	["begins between two beats", true, { beats: [[0.25, 179.75, 359]] }],
	["begins on a second beat, and sounds alike on all", true, { beats: [[0.5, 180, 359]] }],
	["sounds alike on all beats, and may have its bars elsewhere", true, { beats: steady, music: 0.5 }],
	["has no beats that can be heard", true, {}],
	["has none beside steady music", false, { besideSteadyMusic: true }],
	["is the only one", true, { beats: steady, isOnlyOne: true }],
	["is the only one, and belongs to other music", false, { beats: steady, fits: false, isOnlyOne: true }],
])(
	"a click that %s is played itself: %s",
	(_, isPlayed, {
		beats,
		accents,
		fits,
		bpm = 120,
		in: meter = "4/4",
		besideSteadyMusic: isSteady,
		isOnlyOne,
		music,
	}) => {
		const heard = { clickBeats: beats, clickAccents: accents, clickFits: fits, lastSoundSeconds: 180 };
		const drums: SetlistStem = { id: "drums", fileName: "Drums.wav", path: "/Drums.wav", role: "Drums" };
		const click: SetlistStem = { ...drums, id: "click", role: "Click", isOwnClick: true };
		click.audioAnalysis = createStemMeasurement(heard);
		drums.audioAnalysis = createStemMeasurement({ firstSoundSeconds: music });
		const song = createSetlistSong({ bpm, timeSignature: meter, durationSeconds: 180, stems: [drums] });
		song.heard = { bpm, meter, isSteady };
		song.click = { enabled: !isOnlyOne };
		song.ownClick = click;
		settleOwnClick(song);
		expect(song).toMatchObject(
			isPlayed ? { stems: [drums, click], ownClick: null } : { stems: [drums], ownClick: click },
		);
		// What the user decides about it holds at every tempo.
		click.muted = false;
		song.bpm = isPlayed ? null : 77;
		settleOwnClick(song);
		expect(song.stems.includes(click)).toBe(isPlayed);
	},
);

test("nobody knows of a click that was not heard whether the generated one plays the same", () => {
	const click = { id: "click", fileName: "Click.wav", path: "/Click.wav", role: "Click", isOwnClick: true };
	const song = createSetlistSong({ bpm: 120, durationSeconds: 180, ownClick: click });
	settleOwnClick(song);
	expect(song).toMatchObject({ stems: [click], ownClick: null });
});
