import { expect, test } from "vitest";
import { readStemOfSong, roleOfStem } from "./stemNames.ts";

test.each([
	["Counting Stars", "Counting Stars - Lead Vocals", "Main Vocals"],
	["Counting Stars", "Counting Stars", "MidHighs"],
	["Dancing with Myself", "02_DancingWithMyself_BGV", "Backing Vocals"],
	["Major Tom", "Tom 1", "Drums"],
	["Lonely Boy", "The Black Keys - Lonely Boy - Vox", "Main Vocals"],
	["Kids", "Kids Brass", "MidHighs"],
	["Kids", "Brass - Kids", "MidHighs"],
	["Bass", "Synth Bass", "Bass"],
	["Time", "Time Code", "LTC"],
])("beside the stems of %s, %s is %s", (title, name, role) => {
	expect(roleOfStem(readStemOfSong(`${name}.wav`, title), title).role).toBe(role);
});
