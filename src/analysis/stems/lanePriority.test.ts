import { expect, test } from "vitest";
import { lanePriorityTier } from "./lanePriority.ts";

test.each([
	["Vox_FX.wav", false, 1],
	["fx2.wav", false, 1],
	["SF/X.wav", false, 1],
	["effects.wav", false, 0],
	["fxbus.wav", false, 0],
	["Main FX.wav", true, 2],
])("%s, muted %s, lies on tier %i", (fileName, muted, tier) => {
	expect(lanePriorityTier({ fileName, muted, role: "background_vocals" })).toBe(tier);
});
