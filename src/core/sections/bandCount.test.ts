import { expect, test } from "vitest";
import { followClick } from "./bandCount.ts";

/** Moments with these gaps between them, from 0 on. */
function strikes(...gaps: number[]): number[] {
	let moment = 0;
	return [0, ...gaps.map((gap) => (moment += gap))];
}

test.each<[string, number[], { of?: number; count: number; inSet: number }]>([
	["becomes slower", strikes(1, 1, 1.25, 1.25), { count: 3.5, inSet: 3.875 }],
	["goes on after the last strike", strikes(1, 1, 1.25, 1.25), { count: 6, inSet: 7 }],
	["has a bar that is half a beat short", strikes(1, 1, 0.5, 1, 1), { count: 4, inSet: 3.5 }],
	["rests for four beats", strikes(1, 1, 4, 0.8, 0.8), { count: 7, inSet: 6.8 }],
	["has only every second beat", strikes(2, 2, 1.8, 1.8), { count: 7, inSet: 6.7 }],
	["has two strikes in each", strikes(0.5, 0.5, 0.5, 0.6, 0.6), { count: 2.5, inSet: 2.7 }],
	["counts sevens by quarters", strikes(1, 1, 1, 0.5, 1, 1, 1, 0.5), { of: 0.5, count: 7, inSet: 7 }],
	["begins slower than the song's tempo", strikes(1.6, 1.6, 1, 1, 1), { count: 3, inSet: 4.2 }],
	["begins in the second bar", [4.1, 8.1, 11.1, 14.1], { of: 4, count: 12, inSet: 11.1 }],
	["has two accents in eight bars", strikes(32), { of: 4, count: 16, inSet: 16 }],
	["begins with a pick-up of one beat", [1, 5, 9], { of: 4, count: 4, inSet: 5 }],
])("a band counts with a click that %s", (_, moments, { of = 1, count, inSet }) => {
	const band = followClick(moments, of, 60);
	expect(band.inSet(count)).toBeCloseTo(inSet);
	expect(band.counted(inSet)).toBeCloseTo(count);
	// The song begins with its files, and its count before them is the set's.
	expect([0, -3].map(band.inSet)).toEqual([0, -3]);
});
