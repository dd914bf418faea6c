/*
 * Pins which failures the stage gate returns, and in which order, for a stage, the stage last
 * verified in Live and the findings on an existing set.
 */
import { expect, test } from "vitest";
import type { ExistingIntegrity } from "./compileStage.ts";
import { findGateFailures } from "./stageGate.ts";

/**
 * A set that passes for the clip stages. The table fails 12 groups and passes 13, so together the
 * rows fix the limit that the profile asks for.
 */
const built: ExistingIntegrity = { finalFileEqualsDefault: false, groupTrackCount: 13 };

test.each<[Parameters<typeof findGateFailures>[0], string, ExistingIntegrity | null, string[]]>([
	["locators", "structure_clean", null, []],
	["locators", "final", null, []],
	["locators", "structure_repair", { ...built, remainingAudioClipCount: 0, audioClipCount: 3 }, []],
	["locators", "structure_clean", { ...built, midiClipCount: 1 }, ["existing_integrity_failed"]],
	["audio_clips", "locators", { ...built, audioClipCount: 3 }, []],
	["audio_clips", "analysis", built, ["manual_verify_required"]],
	[
		"midi_clips",
		"",
		{ ...built, missingRequiredGoldTracks: ["BASS"] },
		["manual_verify_required", "existing_integrity_failed"],
	],
	["automation", "midi_clips", { ...built, groupTrackCount: 12 }, ["existing_integrity_failed"]],
	["automation", "midi_clips", {}, ["existing_integrity_failed"]],
])("%s after %j was verified, on %j", (stage, verifiedStage, existingIntegrity, failures) => {
	const manualVerify = { verifiedByAbleton: true, verifiedStage };
	expect(findGateFailures(stage, { manualVerify, existingIntegrity, options: {} })).toEqual(failures);
});

// The override lifts the manual check alone. An empty integrity object still fails, because
// finalFileEqualsDefault must be exactly false, whereas null means that no set was inspected and
// passes.
test("a caller may write without the check in Live, but never on the wrong set", () => {
	const options = { allowUnverifiedClipWrite: true };
	const check = (existingIntegrity: ExistingIntegrity | null) =>
		findGateFailures("audio_clips", { manualVerify: null, existingIntegrity, options });
	expect([check(null), check({})]).toEqual([[], ["existing_integrity_failed"]]);
});
