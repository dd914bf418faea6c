import { isRecord } from "../core/isRecord.ts";
import { applyEdits, replacementsOf } from "./textEdits.ts";

const CACHE_KEYS = ["as-activeCueMeta", "as-activeCueMetaLastChanged"];
const TITLE_KEY = "as-activeCueMetaName";

/** Inside an attribute in single quotes; JSON takes care of the double ones. */
const ESCAPES = new Map([
	["&", "&amp;"],
	["<", "&lt;"],
	[">", "&gt;"],
	["'", "&apos;"],
]);

/**
 * AbleSet keeps the cue list and the setlist title of the last show in the set's view data. The list goes
 * (AbleSet makes it anew from the locators), and the title becomes this show's.
 */
export function sanitizeAbleSetViewData(xml: string, setName = ""): { xml: string; changed: boolean } {
	const title = setName.trim().replace(/[&<>']/g, (character) => ESCAPES.get(character) ?? character);
	const viewData = /(<ViewData\s(?:[^>'"]|"[^"]*")*Value=')([^']*)/g;
	const edits = replacementsOf(
		xml,
		viewData,
		([, opening = "", json = ""]) => opening + withTitle(json, title),
	).filter(({ start, end, text }) => text !== xml.slice(start, end));
	return { xml: applyEdits(xml, edits), changed: edits.length > 0 };
}

/** Text that is no JSON object, or holds nothing of AbleSet, stays as it is. */
function withTitle(json: string, title: string): string {
	if (!json.includes("as-activeCueMeta")) return json;
	const viewData = parseRecord(json);
	if (!viewData) return json;
	const isClean = CACHE_KEYS.every((key) => !(key in viewData)) && (viewData[TITLE_KEY] ?? "") === title;
	if (isClean) return json;
	for (const key of CACHE_KEYS) delete viewData[key];
	if (title) viewData[TITLE_KEY] = title;
	else delete viewData[TITLE_KEY];
	return JSON.stringify(viewData);
}

function parseRecord(json: string): Record<string, unknown> | null {
	try {
		const value: unknown = JSON.parse(json);
		return isRecord(value) ? value : null;
	} catch {
		return null;
	}
}
