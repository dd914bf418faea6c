import { expect, test } from "vitest";
import { createIssue } from "./issues.ts";
import { messageOfIssue, tell, wordMessage } from "./messages.ts";

test("a message names its song in the reader's language, whatever songs and files are called", () => {
	const message = tell("source_missing", { song: "{file}", file: "$&.wav" });
	expect(wordMessage(message, "de")).toBe("Song „{file}“: Quelldatei fehlt: $&.wav");
	expect(wordMessage(message, "en")).toBe("Song “{file}”: Source file is missing: $&.wav");
});

test("an issue that has no text in both languages keeps its own", () => {
	const about = { entityName: "Pad.wav", details: { song: "Intro" } };
	expect(wordMessage(messageOfIssue(createIssue("stem_without_slot", about)), "en")).toBe(
		"Song “Intro”: “Pad.wav” has no role. Choose one in the song.",
	);
	const unknown = createIssue("constructor", { message: "Manifest fehlt.", suggestion: "Neu erzeugen." });
	expect(wordMessage(messageOfIssue(unknown), "en")).toBe("Manifest fehlt. Neu erzeugen.");
});
