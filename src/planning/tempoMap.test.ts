/*
 * Checks both conversions against each other on one list of tempos: beats 90 to 112 take 10 beats
 * at 120, 10 at 60 and 2 at 30.
 */
import { expect, test } from "vitest";
import { beatAfter, secondsBetween } from "./tempoMap.ts";

const tempos = [
	{ startBeat: 4, bpm: 120 },
	{ startBeat: 100, bpm: 60 },
	{ startBeat: 110, bpm: 30 },
];

test.each([
	["before the first song", 0, 10, 5],
	["within one song", 100, 104, 4],
	["through three songs", 90, 112, 5 + 10 + 4],
])("beats and seconds %s", (_, fromBeat, toBeat, seconds) => {
	expect(secondsBetween(tempos, fromBeat, toBeat)).toBe(seconds);
	expect(beatAfter(tempos, fromBeat, seconds)).toBe(toBeat);
});
