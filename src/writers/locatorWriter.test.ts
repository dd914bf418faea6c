import { expect, test } from "vitest";
import { findTagBlocks, readAttrValue } from "../live-set/tagBlocks.ts";
import { applyEdits } from "../live-set/textEdits.ts";
import { buildLocatorXml, locatorEdits } from "./locatorWriter.ts";

const rows = [
	{ time: 16, name: "> R&B" },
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
	const texts = rows.map((row) => buildLocatorXml(row, () => id++));
	const xml = applyEdits(set, locatorEdits(set, texts));
	const locators = Array.from(findTagBlocks(xml, "Locator"), ({ content }) =>
		["Time", "Name", "Annotation", "IsSongStart"].map((element) => readAttrValue(content, element)),
	);
	expect(locators).toEqual([
		["16", "&gt; R&amp;B", "", "false"],
		["4", "STOP", "section:Outro", "false"],
	]);
	expect(xml.match(/<Locator Id="(\d+)"/g)).toEqual(['<Locator Id="50"', '<Locator Id="51"']);
	expect(xml.startsWith(set.slice(0, 9))).toBe(true);
});

test("a set without a list for locators gets no edits", () => {
	expect(locatorEdits("<LiveSet />", ["<Locator />"])).toEqual([]);
});
