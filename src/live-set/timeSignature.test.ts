import { expect, test } from "vitest";
import { encodeLiveTimeSignature, parseTimeSignature } from "./timeSignature.ts";

test.each([
	[2, 4, 199],
	[3, 4, 200],
	[4, 4, 201],
	[5, 8, 301],
	[12, 8, 308],
	[99, 1, 98],
	[1, 16, 396],
])("%i/%i is Live's number %i", (numerator, denominator, value) => {
	expect(encodeLiveTimeSignature(numerator, denominator)).toBe(value);
});

test("what is no time signature becomes the nearest that Live has", () => {
	expect(encodeLiveTimeSignature(7, 3)).toBe(204);
	expect(encodeLiveTimeSignature(0, 4)).toBe(201);
	expect(encodeLiveTimeSignature(150, 4)).toBe(296);
});

test("a time signature is read from its text", () => {
	expect([" 6 / 8", "7/16"].map(parseTimeSignature)).toEqual([
		{ numerator: 6, denominator: 8 },
		{ numerator: 7, denominator: 16 },
	]);
	expect(["", "4", "0/4", "4/3", "3/4 time"].map(parseTimeSignature)).toEqual(Array(5).fill(undefined));
});
