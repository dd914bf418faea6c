/*
 * Compiles locators for a show of two songs that differ in tempo and meter, and reads the ruler
 * and the main track back from the set text. One case runs the stage on its own output to prove
 * that locators are replaced and ids stay unique. The table at the end changes one part of a valid
 * input at a time and expects the matching refusal.
 */
import { expect, test } from "vitest";
import { planShow } from "../../../test/plannedShow.ts";
import { readAutomation, readManual } from "../../../test/setAutomation.ts";
import { editedSet, stageInput } from "../../../test/stageInput.ts";
import { findMaxIdInUse, readNextPointeeId } from "../../live-set/ids.ts";
import { setText } from "../../live-set/openSets.ts";
import { decodeXml, findTagBlock } from "../../live-set/tagBlocks.ts";
import { listSetLocators } from "../../templates/setLocators.ts";
import type { StageInput } from "../compileStage.ts";
import { compileLocators } from "./locators.ts";

/**
 * Song one lasts 40 s at 90 bpm, which is 60 beats. Song two lasts 60 s at 130 bpm, which is 130
 * beats.
 */
const show = planShow([
	{ name: 'Rock & "Roll"', bpm: 90, timeSignature: "6/8", durationSeconds: 40 },
	{ name: "Zwei", bpm: 130, durationSeconds: 60 },
]);
const input = stageInput(show, { options: { allowUnverifiedLocatorWrite: true } });

const compile = (changes: Partial<StageInput> = {}) => editedSet(compileLocators, { ...input, ...changes });

test("the ruler shows the plan's locators and no others, however often the stage runs", () => {
	const again = compile({ set: setText(compile().xml) });
	const locators = listSetLocators(again.xml).map(({ name = "", time }) => [decodeXml(name), Number(time)]);
	// Song one runs from 12 to 12 + 60 = 72. Song two begins at 88, and its 130 beats would end at
	// 218, but its stop stands on the next full bar of four, at 220. Double quotes in a title
	// arrive as single ones.
	expect(locators).toEqual([
		["01 Rock & 'Roll'", 12],
		["STOP - Rock & 'Roll'", 72],
		["02 Zwei", 88],
		["STOP - Zwei", 220],
	]);
	// The second run removes exactly the four locators that the first one inserted.
	expect(again.report).toMatchObject({ removedReferenceLocatorCount: 4, insertedLocatorCount: 4 });
	expect(readNextPointeeId(again.xml)).toBeGreaterThan(findMaxIdInUse(again.xml));
});

test("the set begins at the first song's tempo and meter", () => {
	const { xml, report } = compile();
	const main = findTagBlock(xml, "MainTrack")?.content ?? "";
	expect([readManual(main, "Tempo"), readAutomation(main, "Tempo")]).toEqual(["90", ["-63072000:90"]]);
	// The 6/8 value holds from boot time, and the second song's meter takes over at beat 72, where
	// the first song stops, not at 88.
	expect([readManual(main, "TimeSignature"), readAutomation(main, "TimeSignature")]).toEqual([
		"302",
		["-63072000:302", "72:201"],
	]);
	// The second song's 130 bpm is not written by this stage, so the report calls the song tempos
	// deferred.
	expect(report).toMatchObject({
		insertedProjectTimeSignatureCount: 2,
		meterWriteStatus: "written_experimental",
		tempoWriteStatus: "deferred_per_song_tempo",
	});
});

test.each<[string, Partial<StageInput>]>([
	[
		"failed_low_confidence_timeline",
		{ show: { ...show, timelinePlan: { ...show.timelinePlan, fixedDurationFallbackUsed: true } } },
	],
	["failed_structure_not_verified", { options: {} }],
	["failed_locator_container_missing", { set: setText("<LiveSet />") }],
])("%s", (failureCode, change) => {
	// The stage is called directly here because a refusal carries a failure code and no edited
	// set.
	expect(compileLocators({ ...input, ...change })).toMatchObject({ failureCode });
});
