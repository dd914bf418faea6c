/*
 * Runs resolveSectionsAfterAnalysis on small songs to check that only a non-empty list flagged as
 * edited withstands a new analysis, and that an empty analysis leaves the song alone.
 */
import { expect, test } from "vitest";
import { resolveSectionsAfterAnalysis } from "./sectionGuard.ts";

const own = [{ name: "Mine", startSeconds: 0, endSeconds: 60, confidence: 1, source: "user" }];
const found = [{ name: "Intro", startSeconds: 0, endSeconds: 9, confidence: 0.5 }];
/**
 * The found records carry no source, so normalizing fills in audio_engine; this list is also the
 * reset target where the user's sections stay.
 */
const detected = [{ ...found[0], source: "audio_engine" }];

test.each([
	["edited sections stay", { sections: own, sectionsUserEdited: true }, found, true, own],
	["an edited but empty list is filled", { sections: [], sectionsUserEdited: true }, found, true, detected],
	["untouched sections are replaced", { sections: own }, found, false, detected],
])("%s", (_, song, analysis, isProtected, sections) => {
	const decision = resolveSectionsAfterAnalysis(song, analysis);
	expect(decision).toEqual({ changed: true, protected: isProtected, sections, detectedSections: detected });
});

test("an analysis without sections changes nothing", () => {
	expect(resolveSectionsAfterAnalysis({ sections: own }, [])).toEqual({ changed: false });
});
