import { remapIdsInBlock } from "../live-set/alsIdRemap.ts";
import type { IdSource } from "../live-set/ids.ts";
import { appendToElement, findTagBlock, findTagBlocks } from "../live-set/tagBlocks.ts";
import { cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { readDonor } from "./donors.ts";
import { setValues } from "./donorValues.ts";

export interface LocatorRow {
	/** In beats of the arrangement. */
	time: number;
	name: string;
	/** Playback would begin here whatever place the user has chosen. */
	isSongStart?: boolean;
	annotation?: string;
}

export function buildLocatorXml(row: LocatorRow, allocId: IdSource): string {
	return locatorFromDonor(readDonor("locator_template.xml"), row, allocId);
}

export function locatorFromDonor(
	donor: string,
	{ time, name, isSongStart = false, annotation = "" }: LocatorRow,
	allocId: IdSource,
): string {
	const values = { Time: time, Name: name, Annotation: annotation, IsSongStart: isSongStart };
	return remapIdsInBlock(setValues(donor, values), allocId);
}

/** The edits after which the set has these locators and no others; none when it has no list for them. */
export function locatorEdits(xml: string, locators: readonly string[]): TextEdit[] {
	const outer = findTagBlock(xml, "Locators");
	if (!outer) return [];
	// Live keeps the list in an element of the same name.
	const inner = findTagBlock(outer.content, "Locators", 1);
	const text = locators.join("");
	const addition = inner ? appendToElement(inner, text, outer.start) : appendToElement(outer, text);
	return [...cutsOf(findTagBlocks(outer.content, "Locator"), outer.start), addition];
}
