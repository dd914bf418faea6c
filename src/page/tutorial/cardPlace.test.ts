import { expect, test } from "vitest";
import { placeCard } from "./cardPlace.ts";

const card = { width: 340, height: 170 };
const window = { width: 1280, height: 800 };

test.each([
	[
		"a tab",
		{ left: 600, top: 180, width: 80, height: 28 },
		{ side: "below", left: 470, top: 224, beak: 170 },
	],
	[
		"a button at the bottom",
		{ left: 100, top: 700, width: 200, height: 40 },
		{ side: "above", left: 30, top: 514, beak: 170 },
	],
	[
		"a button in the corner",
		{ left: 1200, top: 740, width: 60, height: 40 },
		{ side: "above", left: 928, top: 554, beak: 302 },
	],
	[
		"a high list",
		{ left: 8, top: 84, width: 304, height: 640 },
		{ side: "right", left: 328, top: 319, beak: 85 },
	],
	["the whole window", { left: 0, top: 0, ...window }, { side: "below", left: 470, top: 618, beak: 170 }],
])("the card stands beside %s, in the window, and points at it", (_, target, place) => {
	expect(placeCard(target, card, window)).toEqual(place);
});
