import { applyEdits, type TextEdit } from "./textEdits.ts";

/** One element of a set's text. Positions count from the start of the text that was searched. */
export interface TagBlock {
	start: number;
	end: number;
	/** The element's text with its tags. */
	content: string;
	/** One tag without a body; `appendToElement` opens it. */
	selfClosing: boolean;
}

interface Tag {
	start: number;
	end: number;
	/** What the tag does to the depth: 1 opens, -1 closes, 0 is a whole element. */
	step: 1 | 0 | -1;
}

const LESS_THAN = 0x3c;
const GREATER_THAN = 0x3e;
const SLASH = 0x2f;
const BLANK = 0x20;

const XML_ESCAPES = new Map([
	["&", "&amp;"],
	['"', "&quot;"],
	["<", "&lt;"],
	[">", "&gt;"],
]);
const XML_ENTITIES = new Map([
	["amp", "&"],
	["quot", '"'],
	["lt", "<"],
	["gt", ">"],
	["apos", "'"],
]);

/** Any value as the text between an attribute's double quotes, without the characters that XML forbids. */
export function escapeXmlAttr(value: string | number | boolean | null | undefined): string {
	return String(value ?? "")
		.replace(/[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu, "")
		.replace(/[&"<>]/g, (character) => XML_ESCAPES.get(character) ?? character);
}

/** An attribute's text as a person reads it. */
export function decodeXml(text: string): string {
	return text.replace(/&(?:(\w+)|#(\d{1,7})|#x([\da-f]{1,6}));/gi, (entity, name, decimal, hex) => {
		if (name) return XML_ENTITIES.get(name) ?? entity;
		const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
		return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
	});
}

/**
 * All tags of exactly this element name, in text order. It jumps from one mention of the name to the next,
 * which is as fast as searching the text for a word.
 */
export function* tagsNamed(text: string, name: string, from = 0): Generator<Tag> {
	let at = text.indexOf(name, from + 1);
	while (at !== -1) {
		const tag = tagAround(text, at, at + name.length);
		if (tag) yield tag;
		at = text.indexOf(name, tag?.end ?? at + 1);
	}
}

function tagAround(text: string, nameStart: number, nameEnd: number): Tag | undefined {
	const before = text.charCodeAt(nameStart - 1);
	const after = text.charCodeAt(nameEnd);
	if (before === LESS_THAN && (after <= BLANK || after === SLASH || after === GREATER_THAN)) {
		const end = tagEnd(text, nameEnd);
		if (end === 0) return undefined;
		return { start: nameStart - 1, end, step: text.charCodeAt(end - 2) === SLASH ? 0 : 1 };
	}
	if (before === SLASH && text.charCodeAt(nameStart - 2) === LESS_THAN && after === GREATER_THAN) {
		return { start: nameStart - 2, end: nameEnd + 1, step: -1 };
	}
	return undefined;
}

/** Just past the ">" that ends a tag (one inside an attribute's quotes does not); 0 when there is none. */
function tagEnd(text: string, from: number): number {
	const restOfTag = /[^>"']*(?:(?:"[^"]*"|'[^']*')[^>"']*)*>/y;
	restOfTag.lastIndex = from;
	return restOfTag.test(text) ? restOfTag.lastIndex : 0;
}

/**
 * The first element of this name that begins at or after `from`, up to the closing tag that balances it.
 * Search a track's own text, not the whole set's: a name that is missing costs a pass over all of it.
 */
export function findTagBlock(text: string, name: string, from = 0): TagBlock | undefined {
	let start = -1;
	let depth = 0;
	for (const tag of tagsNamed(text, name, Math.max(from, 0))) {
		if (start === -1) {
			if (tag.step === -1) continue;
			start = tag.start;
		}
		depth += tag.step;
		if (depth === 0) {
			const content = text.slice(start, tag.end);
			return { start, end: tag.end, content, selfClosing: tag.start === start };
		}
	}
	return undefined;
}

/** Every element of this name that lies in no other one of it. */
export function* findTagBlocks(text: string, name: string): Generator<TagBlock> {
	let block = findTagBlock(text, name);
	while (block) {
		yield block;
		block = findTagBlock(text, name, block.end);
	}
}

/** The attribute of the first element of this name that has it, as it stands between its double quotes. */
export function readAttrValue(text: string, element: string, attribute = "Value"): string | undefined {
	return attrValues(text, element, attribute).next().value;
}

/** The same as a number; missing when it is no whole one. */
export function readAttrInt(text: string, element: string, attribute = "Value"): number | undefined {
	const value = readAttrValue(text, element, attribute);
	return value !== undefined && isWholeNumber(value) ? Number(value) : undefined;
}

/** The whole numbers among the attributes of all elements of this name, in text order. */
export function collectTagValueInts(text: string, element: string, attribute = "Value"): number[] {
	return Array.from(attrValues(text, element, attribute))
		.filter(isWholeNumber)
		.map(Number);
}

/** The text with that attribute of the first element that has it set to a plain value. */
export function writeAttrValue(
	text: string,
	element: string,
	value: string | number | boolean,
	attribute = "Value",
): string {
	const span = attrSpans(text, element, attribute).next().value;
	return span ? text.slice(0, span.start) + escapeXmlAttr(value) + text.slice(span.end) : text;
}

function* attrValues(text: string, element: string, attribute: string): Generator<string, undefined> {
	for (const { start, end } of attrSpans(text, element, attribute)) yield text.slice(start, end);
}

/** What stands between the attribute's quotes; Live and this program write one blank before its name. */
function* attrSpans(
	text: string,
	element: string,
	attribute: string,
): Generator<{ start: number; end: number }, undefined> {
	const opening = ` ${attribute}="`;
	for (const { start: tagStart, end: tagEnd, step } of tagsNamed(text, element)) {
		const at = step === -1 ? -1 : text.slice(tagStart, tagEnd).indexOf(opening);
		if (at === -1) continue;
		const start = tagStart + at + opening.length;
		yield { start, end: text.indexOf('"', start) };
	}
}

function isWholeNumber(text: string): boolean {
	return /^-?\d+$/.test(text);
}

/** How many elements of this name there are, at any depth. */
export function countTag(text: string, name: string): number {
	let count = 0;
	for (const tag of tagsNamed(text, name)) if (tag.step !== -1) count += 1;
	return count;
}

/**
 * The edit that adds text at the end of an element's body. `offset` is where the text in which the element
 * was found begins in the text to edit: a track's `start` for elements found in its `xml`.
 */
export function appendToElement(block: TagBlock, text: string, offset = 0): TextEdit {
	if (block.selfClosing) {
		return { start: offset + block.start, end: offset + block.end, text: withBody(block.content, text) };
	}
	const bodyEnd = offset + block.start + block.content.lastIndexOf("</");
	return { start: bodyEnd, end: bodyEnd, text };
}

function withBody(selfClosingTag: string, body: string): string {
	const opening = selfClosingTag.slice(0, -2).trimEnd();
	const name = /[^\s<]+/.exec(opening)?.[0];
	return `${opening}>${body}</${name}>`;
}

/** Removes every element of this name that has a closing tag, with all that it holds. */
export function stripTagBlocks(text: string, name: string): { xml: string; removed: number } {
	const cuts: TextEdit[] = [];
	for (const { start, end, selfClosing } of findTagBlocks(text, name)) {
		if (!selfClosing) cuts.push({ start, end, text: "" });
	}
	return { xml: applyEdits(text, cuts), removed: cuts.length };
}

/** Removes every element of this name that is one self-closing tag. */
export function stripSelfClosing(text: string, name: string): { xml: string; removed: number } {
	const cuts: TextEdit[] = [];
	for (const { start, end, step } of tagsNamed(text, name)) {
		if (step === 0) cuts.push({ start, end, text: "" });
	}
	return { xml: applyEdits(text, cuts), removed: cuts.length };
}

/** The line of a position, counted from 1. */
export function lineFromIndex(text: string, position: number): number {
	return text.slice(0, Math.max(position, 0)).split("\n").length;
}
