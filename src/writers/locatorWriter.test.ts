import { expect, test } from "vitest";
import { findTagBlocks, readAttrValue } from "../live-set/tagBlocks.ts";
import { writeLocators } from "./locatorWriter.ts";

const rows = [
	{ time: 16, name: "> R&B" },
	{ time: Number.NaN, name: "nowhere" },
	{ time: 4, name: "STOP", annotation: "section:Outro" },
];

test.each([
	["an empty list", "<LiveSet><Locators><Locators /></Locators><Scenes /></LiveSet>"],
	[
		"a list with other locators",
		'<Locators><Locators><Locator Id="1"><Time /></Locator></Locators></Locators>',
	],
	["one list alone", "<Locators />"],
])("%s then holds exactly the new locators", (_what, set) => {
	let id = 50;
	const { xml, written, skipped } = writeLocators(set, rows, () => id++);
	const locators = Array.from(findTagBlocks(xml, "Locator"), ({ content }) =>
		["Time", "Name", "Annotation", "IsSongStart"].map((element) => readAttrValue(content, element)),
	);
	expect(locators).toEqual([
		["16", "&gt; R&amp;B", "", "false"],
		["4", "STOP", "section:Outro", "false"],
	]);
	expect([written, skipped]).toEqual([2, [{ reason: "invalid_locator_row", row: rows[1] }]]);
	expect(xml.match(/<Locator Id="(\d+)"/g)).toEqual(['<Locator Id="50"', '<Locator Id="51"']);
	expect(xml.startsWith(set.slice(0, 9))).toBe(true);
});

test("a set without a list for locators stays as it is", () => {
	const result = writeLocators("<LiveSet />", rows, () => 1);
	expect(result).toEqual({
		xml: "<LiveSet />",
		written: 0,
		skipped: [{ reason: "locators_container_missing" }],
	});
});
