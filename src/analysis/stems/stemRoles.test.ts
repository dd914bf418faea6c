import { expect, test } from "vitest";
import { classifyStemRole } from "../../import/roles/stemRoleClassifier.ts";
import { ROLE_TAXONOMY } from "../../import/roles/stemTaxonomy.ts";
import { classifyRole } from "./stemRoles.ts";

test.each(ROLE_TAXONOMY)(
	"the import gives files of the role $role a slot that means it",
	({ role, anywhere }) => {
		const slot = classifyStemRole(`${anywhere[0]}.wav`).role;
		const stem = { assignedStemSlot: slot, detectedRole: slot, originalFileName: "" };
		expect(classifyRole(stem, { name: "" }, false)).toMatchObject({ role, source: "slot_mapping" });
	},
);

test.each([
	["Guitars", "a.wav", "Song", "instrumental", "slot_mapping"],
	["Guide Vocals", "a.wav", "Song", "cue", "slot_mapping"],
	["Percussion", "a.wav", "Song", "drums", "mapping"],
	["Misc", "Strings.wav", "Bass Ride", "instrumental", "filename"],
	["Misc", "a.wav", "Bass Ride", "drums", "folder"],
	["Misc", "Click Boom - Pad.wav", "Click Boom", "instrumental", "filename"],
	["Misc", "Click Boom - 3.wav", "Click Boom", "misc", "fallback_misc"],
	["Misc", "Click.wav", "Night Drive", "click", "filename"],
	["Misc", "other_2024-03-01.wav", "1979", "instrumental", "filename"],
	["Misc", "other.wav", "Master", "instrumental", "filename"],
	["Misc", "Master_(Other).wav", "Night Drive", "instrumental", "filename"],
	["Misc", "diverses_2024.wav", "1979", "misc", "fallback_misc"],
	["Misc", "Full Mix.wav", "1979", "master", "filename"],
])("a stem in the slot %s, %s of %s, is %s by %s", (slot, originalFileName, name, role, source) => {
	const stem = { assignedStemSlot: slot, detectedRole: "Drums", originalFileName };
	expect(classifyRole(stem, { name }, false)).toMatchObject({ role, source });
});

test("the only file of a song is the whole song, and the user's own choice counts first", () => {
	const stem = { assignedStemSlot: "Misc", detectedRole: "Misc", originalFileName: "a.wav" };
	const song = { name: "Night Drive" };
	expect(classifyRole(stem, song, true)).toMatchObject({ role: "master", source: "single_file_song" });
	expect(classifyRole({ ...stem, userOverrides: { role: "Bass" } }, song, true).role).toBe("bass");
	const dated = { ...stem, originalFileName: "Night Drive 2024.wav" };
	expect(classifyRole(dated, song, true)).toMatchObject({ role: "master", source: "filename" });
});
