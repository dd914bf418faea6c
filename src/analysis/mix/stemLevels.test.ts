import { expect, test } from "vitest";
import type { StemRole } from "../stems/stemRoles.ts";
import { type MeasuredStem, proposeStemLevels } from "./stemLevels.ts";

function stem(role: StemRole, loudnessLufs: number | null, peakDbfs: number | null): MeasuredStem {
	return { role, loudnessLufs, peakDbfs };
}

test.each([
	["a lead vocal", -10, [stem("lead_vocal", -16, -6)], [2], null],
	["two drum stems", -10, [stem("drums", -12, -2), stem("drums", -12, -2)], [-3, -3], null],
	["a soft hi-hat beside its kick", -10, [stem("drums", -14, -6), stem("drums", -34, -20)], [2, 2], null],
	[
		"a kit whose snare would clip",
		-10,
		[stem("drums", -30, -2), stem("drums", -30, -9)],
		[1, 1],
		"peak_limited",
	],
	["a bass that is far too soft", -10, [stem("bass", -30, -20)], [6], "clamped_boost"],
	["a stem that would clip", -10, [stem("instrumental", -20, -2)], [1], "peak_limited"],
	["a stem that is far too loud", -30, [stem("instrumental", -2, null)], [-24], "clamped_cut"],
	["a click", -10, [stem("click", -3, 0)], [0], null],
	["a stem without a measurement", -10, [stem("bass", null, null)], [0], "no_stem_lufs"],
	["eleven stems of one role", -10, Array(11).fill(stem("drums", -12, null)), Array(11).fill(-10.4), null],
])("%s gets its level", (_, songLufs, stems, volumes, warning) => {
	const levels = proposeStemLevels(songLufs, stems);
	expect(levels).toEqual(volumes.map((volumeDb) => ({ volumeDb, warning })));
});
