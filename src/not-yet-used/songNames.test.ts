import { expect, test } from "vitest";
import { nameSimilarity } from "./songNames.ts";

test("names are compared without artist, year and track number", () => {
	const options = { boilerplate: new Set(["ode"]) };
	expect(nameSimilarity("01 Ode Night Drive 2024", "night drive", options)).toBe(1);
	expect(nameSimilarity("Night Drive 2", "Night Drive")).toBeCloseTo(0.909, 3);
	expect(nameSimilarity("Drum Song", "Bass Song")).toBeLessThan(0.85);
});
