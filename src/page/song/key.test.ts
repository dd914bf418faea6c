import { expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { songKeyParts } from "./key.ts";

test.each([
	["F# Min", "F#", "Minor"],
	["a min", "A", "Minor"],
	["C#m", "C#", "Minor"],
	["Bb minor", "A#", "Minor"],
	["Cb major", "B", "Major"],
	["B", "B", "Major"],
	["unknown", "C", "Major"],
])("%s is shown as %s %s", (key, note, mode) => {
	expect(songKeyParts(createSetlistSong({ key }))).toEqual({ note, mode });
});
