import { expect, test } from "vitest";
import { lanePriorityTier } from "./lanePriority.ts";

test("kick and snare go first, effects and muted stems last", () => {
	const files = "Claps,Kickstart - Hat,Snare Top,FX Loop,04_KickIn,Drums_120bpm,fxbus,SD,BD,Drums - Ride";
	const stems = files.split(",").map((name) => ({ fileName: `${name}.wav`, muted: false, role: "drums" }));
	const muted = { fileName: "Kick Sample.wav", muted: true, role: "drums" };
	const ranked = [muted, ...stems].sort((a, b) => lanePriorityTier(a) - lanePriorityTier(b));
	expect(ranked.map(({ fileName }) => fileName.replace(".wav", "")).join()).toBe(
		"04_KickIn,Drums_120bpm,BD,Snare Top,SD,Claps,Kickstart - Hat,fxbus,Drums - Ride,FX Loop,Kick Sample",
	);
	expect(lanePriorityTier({ fileName: "Kick.wav", muted: false, role: "bass" })).toBe(
		lanePriorityTier(stems[0] ?? muted),
	);
});
