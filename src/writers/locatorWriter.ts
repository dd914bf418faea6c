import { remapIdsInBlock } from "../live-set/alsIdRemap.ts";
import type { IdSource } from "../live-set/ids.ts";
import { appendToElement, findTagBlock, findTagBlocks } from "../live-set/tagBlocks.ts";
import { applyEdits, cutsOf, type TextEdit } from "../live-set/textEdits.ts";
import { readDonor } from "./donors.ts";
import { setValues } from "./donorValues.ts";
import type { SkipRecord, XmlWriteResult } from "./writeResult.ts";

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

/** The whole set with these locators in place of all others. The export joins its edits instead. */
export function writeLocators(xml: string, rows: readonly LocatorRow[], allocId: IdSource): XmlWriteResult {
	if (rows.length === 0) return { xml, written: 0, skipped: [] };
	const skipped: SkipRecord[] = [];
	const locators: string[] = [];
	for (const row of rows) {
		if (Number.isFinite(row.time)) locators.push(buildLocatorXml(row, allocId));
		else skipped.push({ reason: "invalid_locator_row", row });
	}
	if (locators.length === 0) return { xml, written: 0, skipped };
	const edits = locatorEdits(xml, locators);
	if (edits.length === 0) return { xml, written: 0, skipped: [{ reason: "locators_container_missing" }] };
	return { xml: applyEdits(xml, edits), written: locators.length, skipped };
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
