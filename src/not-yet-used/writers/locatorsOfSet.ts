import type { IdSource } from "../../live-set/ids.ts";
import { applyEdits } from "../../live-set/textEdits.ts";
import { buildLocatorXml, type LocatorRow, locatorEdits } from "../../writers/locatorWriter.ts";
import type { SkipRecord, XmlWriteResult } from "./writeResult.ts";

// Waits for a tool that changes one thing in a set: the export joins all its edits.

/** The whole set with these locators in place of all others. */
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
