import { expect, test } from "vitest";
import { planShow } from "../../../test/plannedShow.ts";
import { findTagBlocks, readAttrValue } from "../../live-set/tagBlocks.ts";
import { writeLocators } from "./locatorsOfSet.ts";
import { buildLocatorRowsFromTimeline, normalizeGeneratedLocators } from "./locatorsOfTimeline.ts";

const section = { startSeconds: 20, endSeconds: 60, confidence: 0.7, source: "audio" };
const sections = [
	{ ...section, name: "Verse" },
	{ ...section, name: "Noise", startSeconds: 60, endSeconds: 90, confidence: 0.5 },
];
const { timelinePlan, songDeepAnalysis } = planShow([{ name: "Eis", bpm: 120, sections }, { name: "Feuer" }]);

test("a timeline tells where songs start and stop, and the analysis what lies between", () => {
	const rows = buildLocatorRowsFromTimeline(timelinePlan);
	expect(rows.map(({ name }) => name)).toEqual(["01 Eis", "STOP - Eis", "02 Feuer", "STOP - Feuer"]);
	const options = { sectionConfidenceThreshold: 0.65 };
	const locators = normalizeGeneratedLocators(songDeepAnalysis, timelinePlan, options);
	expect(locators.filter(({ type }) => type === "section")).toMatchObject([
		{ name: "01 VERSE", time: (timelinePlan.songs[0]?.contentStartBeat ?? 0) + 40, confidence: 0.7 },
	]);
});

test("a set gets all locators that have a place, and the others are named", () => {
	const rows = [{ name: "Somewhere", time: Number.NaN }, ...buildLocatorRowsFromTimeline(timelinePlan)];
	const { xml, written, skipped } = writeLocators("<Locators><Locators /></Locators>", rows, () => 7);
	const names = Array.from(findTagBlocks(xml, "Locator"), ({ content }) => readAttrValue(content, "Name"));
	expect([written, names[0]]).toEqual([4, "01 Eis"]);
	expect(skipped).toEqual([{ reason: "invalid_locator_row", row: rows[0] }]);
	expect(writeLocators("<LiveSet />", rows, () => 7)).toMatchObject({
		written: 0,
		skipped: [{ reason: "locators_container_missing" }],
	});
});
