import { expect, test } from "vitest";
import { resolveLoudnessTarget } from "./genres.ts";

test.each([
	[{ selectedGenreId: "edm" }, -9],
	[{ selectedGenreId: "singerSongwriter", loudnessTargetLufs: -12 }, -14],
	[{ selectedGenreId: "polka", loudnessTargetLufs: -12 }, -12],
	[{ loudnessTargetLufs: -30 }, -18],
])("%j aims at %d LUFS", (settings, target) => {
	expect(resolveLoudnessTarget(settings)).toBe(target);
});
