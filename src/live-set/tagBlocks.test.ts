import { expect, test } from "vitest";
import {
	appendToElement,
	collectTagValueInts,
	countTag,
	decodeXml,
	escapeXmlAttr,
	findTagBlock,
	readAttrInt,
	readAttrValue,
	stripSelfClosing,
	stripTagBlocks,
	writeAttrValue,
} from "./tagBlocks.ts";
import { applyEdits } from "./textEdits.ts";

test.each([
	["the balanced element", "<A><A></A></A><A/>", 0, "<A><A></A></A>"],
	["an inner element from a later start", "<A><A></A></A>", 1, "<A></A>"],
	["a self-closing tag inside", "<A><A/></A></A>", 0, "<A><A/></A>"],
	["a self-closing element", '<AB/></A><A x="1" />', 0, '<A x="1" />'],
	["a name with line breaks behind it", '<A\n\tx="1"></A>', 0, '<A\n\tx="1"></A>'],
	["a locator's name in an attribute", `<A x="> B" y='</A> "'></A>`, 0, `<A x="> B" y='</A> "'></A>`],
	["no longer names", "<AB><A.1></A.1></AB>", 0, undefined],
	["no element without its end", "<A><A></A>", 0, undefined],
])("finds %s", (_what, text, from, expected) => {
	expect(findTagBlock(text, "A", from)?.content).toBe(expected);
});

test("text goes into attributes and back without harm", () => {
	const name = `Rock & Pop <"live"> 'n' ü 🎸`;
	expect(escapeXmlAttr(name)).toBe("Rock &amp; Pop &lt;&quot;live&quot;&gt; 'n' ü 🎸");
	expect(decodeXml(escapeXmlAttr(name))).toBe(name);
	expect(decodeXml("&#39;&#x1F3B8;&bogus;&#9999999;")).toBe("'🎸&bogus;&#9999999;");
	expect(escapeXmlAttr("a\u0000b\u001Fc\uD800d\uFFFEe\tf")).toBe("abcde\tf");
	expect([escapeXmlAttr(null), escapeXmlAttr(12.5), escapeXmlAttr(false)]).toEqual(["", "12.5", "false"]);
});

test("attributes are read and written in the first element that has them", () => {
	const text = '<Name><NameX Value="no" /></Name><Name OtherValue="no" Value="7" /><Name Value="8" />';
	expect(readAttrValue(text, "Name")).toBe("7");
	expect(readAttrInt(text, "NameX")).toBeUndefined();
	expect(collectTagValueInts(text, "Name")).toEqual([7, 8]);
	expect(readAttrValue(writeAttrValue(text, "Name", "$1 <B>"), "Name")).toBe("$1 &lt;B&gt;");
	expect(writeAttrValue(text, "Missing", 1)).toBe(text);
});

test("elements are removed whole, also racks inside racks", () => {
	const text = "<Rack><Rack></Rack></Rack>-<Rack/>-<Racks></Racks>";
	expect(stripTagBlocks(text, "Rack")).toEqual({ xml: "-<Rack/>-<Racks></Racks>", removed: 1 });
	expect(stripSelfClosing(text, "Rack").xml).toBe("<Rack><Rack></Rack></Rack>--<Racks></Racks>");
	expect(countTag(text, "Rack")).toBe(3);
});

test("clips are added to full and to empty lists in one go", () => {
	const track = '<Track><Events><Clip /></Events><Other Id="1" /></Track>';
	const set = `<Set>${track}</Set>`;
	const edits = ["Events", "Other"].flatMap((name) => {
		const block = findTagBlock(track, name);
		return block ? [appendToElement(block, "<New />", "<Set>".length)] : [];
	});
	expect(applyEdits(set, edits.reverse())).toBe(
		'<Set><Track><Events><Clip /><New /></Events><Other Id="1"><New /></Other></Track></Set>',
	);
});

test("edits keep the order of insertions and refuse to overlap", () => {
	const cut = { start: 1, end: 3, text: "" };
	const insertions = ["x", "y"].map((text) => ({ start: 1, end: 1, text }));
	expect(applyEdits("abcd", [cut, ...insertions])).toBe("axyd");
	expect(() => applyEdits("abcd", [cut, { start: 2, end: 2, text: "z" }])).toThrow("overlap");
});
