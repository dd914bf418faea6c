import { expect, test } from "vitest";
import { detectBpmFromText, detectKeyFromText } from "./nameHints.ts";

test.each([
	["Drums_128-bpm.wav", 128, "high"],
	["Track 98,5 BPM", 98.5, "high"],
	["Track 45bpm", 45, "medium"],
	["bpm=220.wav", 220, "medium"],
	["Track 261bpm", undefined, undefined],
	["Song_30bpm_(120).wav", 120, "high"],
	["Song (12) (120).wav", undefined, undefined],
	["T 120.wav", 120, "high"],
	["Don't 98.wav", undefined, undefined],
	["Intro @93", 93, "high"],
	["120 to 128 Mix", 120, "high"],
	["Take 1234 (1999).wav", undefined, undefined],
	["/Stems/Live 120bpm Set/Drums.wav", 120, "high"],
])("the tempo in '%s' is %s", (text, bpm, confidence) => {
	const hint = detectBpmFromText(text);
	expect([hint?.bpm, hint?.confidence]).toEqual([bpm, confidence]);
});

test.each([
	["Keys_8A_128.wav", "Am", "high"],
	["Night Drive 98.5bpm 10b.wav", "D major", "high"],
	["Amp 1A.wav", undefined, undefined],
	["Keys 128 05A.wav", undefined, undefined],
	["Bass - Cis-Moll.wav", "C# minor", "high"],
	["hmoll", "B minor", "high"],
	["B Dur.wav", "Bb major", "high"],
	["Song fis.wav", "F#", "medium"],
	["Lied des Jahres.wav", undefined, undefined],
	["Such As We Are.wav", undefined, undefined],
	["Wie es war Es-Dur.wav", "Eb major", "high"],
	["Bass As.wav", "Ab", "medium"],
	["F♯m", "F#m", "high"],
	["Song am.wav", undefined, undefined],
	["eb maj", "Eb major", "high"],
	["Song Key: f#.wav", "F#", "high"],
	["Track-Bb.wav", "Bb", "medium"],
	["Track_C.wav", undefined, undefined],
])("the key in '%s' is %s", (text, key, confidence) => {
	const hint = detectKeyFromText(text);
	expect([hint?.key, hint?.confidence]).toEqual([key, confidence]);
});
