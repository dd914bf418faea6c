import { expect, test } from "vitest";
import { tell } from "../../core/messages.ts";
import { findClickFaultsOfSong } from "./clickOfSong.ts";
import { createSetlistSong, DEFAULT_CLICK } from "./setlistSong.ts";

test.each([
	["a little slower than it was heard", 124, true, 124],
	["so at half the count", 62, true, 124],
	["at the tempo that was heard", 120, true, null],
	["so at double the count", 240, true, null],
	["at another count, which the analysis missed", 80, true, null],
	["so in six eighths, by the dotted quarters of its score", 120, true, 180, "6/8"],
	["at a tapped tempo that is a tenth of a second late at its end", 120.07, true, 120.07],
	["at one that is half as late there", 120.03, true, null],
	["by hands that keep no tempo", 124, false, null],
])("a song is played %s", (_, bpm, isSteady, missedBpm, timeSignature = "4/4") => {
	const [drums, click] = ["Drums", "Click"].map((role) => {
		return { id: role, fileName: `${role}.wav`, path: `/${role}.wav`, role };
	});
	if (!drums || !click) return expect.fail();
	const heard = { bpm, meter: "4/4", isSteady };
	const typed = { bpm: 120, bpmSource: "user", timeSignature, durationSeconds: 180 } as const;
	const song = createSetlistSong({ name: "Neon", ...typed, heard, stems: [drums] });
	const told = (code: "click_at_other_tempo" | "bars_at_other_tempo") =>
		missedBpm ? [tell(code, { song: "Neon", bpm: 120, heard: missedBpm })] : [];
	expect(findClickFaultsOfSong(song, DEFAULT_CLICK)).toEqual(told("click_at_other_tempo"));
	// The song's own click stays with the music, but not the sections and cues.
	const withClick = { ...song, stems: [drums, click] };
	expect(findClickFaultsOfSong(withClick, DEFAULT_CLICK)).toEqual(told("bars_at_other_tempo"));
});

test.each([
	["4/4", 75, ["click_in_other_meter"]],
	["7/8", 75, []],
	["7/4", 150, []],
])(
	"a click in quarters is told from music in seven eighths, until its song counts them: %s at %f BPM",
	(timeSignature, bpm, codes) => {
		const heard = { bpm: 75, meter: "7/8" };
		const song = createSetlistSong({ name: "Neon", bpm, timeSignature, heard });
		expect(findClickFaultsOfSong(song, DEFAULT_CLICK).map(({ code }) => code)).toEqual(codes);
	},
);
