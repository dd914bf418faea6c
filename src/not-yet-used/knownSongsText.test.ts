import { expect, test } from "vitest";
import { extractRoleAndSectionAroundKnownSong, parseKnownSongsText } from "./knownSongsText.ts";

test("a list of known songs has a title a line, and counts each once", () => {
	const songs = parseKnownSongsText("Copper Sky|CSky\r\n\n | \ncopper  sky|Other\nEis");
	expect(songs).toMatchObject([
		{ id: "known_1", title: "Copper Sky", aliases: ["CSky"] },
		{ id: "known_2", title: "Eis", aliases: [] },
	]);
});

test.each([
	["Live_Copper Sky-Drums", { before: "live", after: "drums", remainder: "live drums" }],
	["Eis Drums", { before: "eis drums", after: "", remainder: "eis drums" }],
])("around the title, %s says %o", (fileName, context) => {
	expect(extractRoleAndSectionAroundKnownSong(fileName, "Copper Sky")).toEqual(context);
});
