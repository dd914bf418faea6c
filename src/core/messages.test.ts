import { expect, test } from "vitest";
import { createIssue } from "./issues.ts";
import { messageOfError, messageOfIssue, tell, wordMessage, wordNotes } from "./messages.ts";

test("a message names its song in the reader's language, whatever songs and files are called", () => {
	const message = tell("source_missing", { song: "{file}", file: "$&.wav" });
	expect(wordMessage(message, "de")).toBe("Song „{file}“: Quelldatei fehlt: $&.wav");
	expect(wordMessage(message, "en")).toBe("Song “{file}”: Source file is missing: $&.wav");
});

test("what the whole show lacks is read first, and songs or stems that lack the same share a line", () => {
	const missing = (song: string, file: string) => tell("source_missing", { song, file });
	const notes = [
		missing("Opener", "Kick.wav"),
		tell("stem_truncated", { song: "Opener", file: "Bass.wav" }),
		missing("Ballad", "Keys.wav"),
		missing("Opener", "Snare.wav"),
		missing("Opener", "Kick.wav"),
		tell("timecode_without_room", { song: "Ballad" }),
		tell("timecode_without_room", { song: "Encore" }),
		tell("timecode_without_track"),
	];
	expect(wordNotes(notes, "en")).toEqual([
		expect.stringMatching(/^The set has no timecode/),
		expect.stringMatching(/^Song “Ballad”: The song has no timecode.*\(Also: Encore\)$/),
		"Song “Opener”: Source file is missing: Kick.wav (Also: Snare.wav)",
		"Song “Ballad”: Source file is missing: Keys.wav",
		expect.stringMatching(/^Song “Opener”: “Bass.wav” is cut off/),
	]);
});

test("what many songs lack is one line, which names each file", () => {
	const files = ["Home.m4a", "Sky (Live).m4a", "Keys.m4a", "Pad.m4a", "Pad.m4a"];
	const songs = ["Home", "Sky", "Rain", "Wind", "Snow"];
	const notes = files.map((file, index) => tell("source_missing", { song: songs[index], file }));
	expect(wordNotes(notes, "en")).toEqual([
		"Song “Home”: Source file is missing: Home.m4a (Also: Sky (Live).m4a, Rain: Keys.m4a, Wind: Pad.m4a, Snow: Pad.m4a)",
	]);
	expect(wordNotes(notes.slice(0, 3), "en")).toHaveLength(3);
});

test("an issue that has no text in both languages keeps its own", () => {
	const about = { entityName: "Pad.wav", details: { song: "Intro" } };
	expect(wordMessage(messageOfIssue(createIssue("stem_without_slot", about)), "en")).toBe(
		"Song “Intro”: “Pad.wav” has no role. Choose one in the song.",
	);
	const unknown = createIssue("constructor", { message: "Manifest fehlt.", suggestion: "Neu erzeugen." });
	expect(wordMessage(messageOfIssue(unknown), "en")).toBe("Manifest fehlt. Neu erzeugen.");
});

test("an error of the disk says what that means, and any other keeps its words", () => {
	const inEnglish = (error: string) => wordMessage(messageOfError(error), "en");
	const full = "ENOSPC: no space left on device, write";
	expect(inEnglish(full)).toBe(`There is no room left on the disk. (${full})`);
	expect(inEnglish(`Failed to write info files: ${full}`)).toBe(inEnglish(full));
	const held = "EBUSY: open in another program, rename 'C:\\Tour\\Don't Stop.als'";
	expect(inEnglish(held)).toMatch(/^“Don't Stop\.als” is open in another program/);
	expect(inEnglish("There are no stems.")).toBe("There are no stems.");
});
