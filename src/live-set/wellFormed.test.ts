import { expect, test } from "vitest";
import { isWellFormed } from "./wellFormed.ts";

test.each([
	['<Track Id="1">\n\t<Name Value="R&amp;B > &#x41;" /><Events></Events>\n</Track>\n<Track />', true],
	['<?xml version="1.0" encoding="UTF-8"?>\n<Ableton><Buffer>\n0A1F &lt;\n</Buffer></Ableton>\n', true],
	["<Name Value='\"Home\"' />", true],
	["", true],
	["<Track><Name></Track></Name>", false],
	["<Track>", false],
	["</Track>", false],
	['<Name Value="R&B" />', false],
	['<Name Value="a" b" />', false],
	["<Track /> <", false],
	["<Name>R&B</Name>", false],
])(`"%s" holds whole elements: %s`, (text, expected) => {
	expect(isWellFormed(text)).toBe(expected);
});
