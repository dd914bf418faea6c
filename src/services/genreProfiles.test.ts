import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { checkGenreFile } from "../core/genreFile.ts";
import { applicationRoot } from "./applicationRoot.ts";
import { getAllGenres, getCompliance, isValidGenreId } from "./genreProfiles.ts";

test("the shipped data serves eight genres in their order, and the limits of sound levels", () => {
	expect(getAllGenres().map((genre) => genre.id)).toEqual(
		"pop rock edm hiphop singerSongwriter soulRnb funk worship".split(" "),
	);
	expect(getCompliance().din15905_5_germany?.limit).toBe(99);
	expect([null, "edm", "constructor", 3].map(isValidGenreId)).toEqual([true, true, false, false]);
});

test.each([
	['"schemaVersion": "1.0.0"', '"schemaVersion": "2"', "mismatch (file=2, supported=1.0.0)"],
	['"confidence": "high"', '"trust": "high"', 'Genre "pop" fehlt Pflichtfeld "confidence"'],
	['"integratedLufs": -9,', '"integratedLufs": 0.5,', "außerhalb sinnvoller Range (-30..0): 0.5"],
	['"integratedLufs": -9,', '"integratedLufs": "-9",', "pop.loudness.integratedLufs muss Number sein"],
	['"drums": [-3, 0]', '"drums": [0, -3]', "pop.stems.drums low > high (0 > -3)"],
	['"drums": [-3, 0]', '"drums": [-3, 0, 1]', "pop.stems.drums muss [low, high]-Array sein"],
	['"strength": "moderate"', '"strength": "loud"', 'pop.frequencyProfile.subBass.strength ungültig: "loud"'],
	['"fohAvgDbA": 97', '"fohAvgDbA": 131', "pop.live.fohAvgDbA außerhalb 60..130 dB(A): 131"],
])("data with %s changed to %s is refused", (sound, broken, fault) => {
	const text = readFileSync(join(applicationRoot, "assets", "genre-profiles.json"), "utf8");
	expect(() => checkGenreFile(JSON.parse(text.replace(sound, broken)))).toThrow(fault);
});
