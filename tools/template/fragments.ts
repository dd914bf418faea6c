// Live's complete element lists lie in xml/, one element per line, and are put together here.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { escapeXmlAttr } from "../../src/live-set/tagBlocks.ts";
import { applicationRoot } from "../../src/services/applicationRoot.ts";

export type Places = Record<string, string | number | boolean>;

/**
 * The fragment xml/NAME.xml with its {places} filled. A place on a line of its own stands for elements:
 * those given, else the fragment of that name, filled from the same places.
 */
export function fill(name: string, places: Places): string {
	return readFragment(name)
		.replace(/^(\t*)\{(\w+)\}\n/gm, (_, indent: string, place: string) =>
			indented(String(places[place] ?? fill(place, places)), indent),
		)
		.replace(/\{(\w+)\}/g, (_, place: string) => {
			if (places[place] === undefined) throw new Error(`Nothing fills {${place}} in ${name}.xml.`);
			return escapeXmlAttr(places[place]);
		});
}

/** Above every other id: what automation can point at shares one row of numbers, the tracks have their own. */
const firstTargetId = 1000;

/** Turns every id "@" into a new number, every "@name" into the same one throughout, "@next" into the next free one. */
export function numberTargets(xml: string): string {
	const named = new Map<string, number>();
	let next = firstTargetId;
	const numbered = xml.replace(/"@(?!next")(\w*)"/g, (_, name: string) => {
		const id = named.get(name) ?? next++;
		if (name) named.set(name, id);
		return `"${id}"`;
	});
	return numbered.replace('"@next"', `"${next}"`);
}

function readFragment(name: string): string {
	return readFileSync(join(applicationRoot, "tools/template/xml", `${name}.xml`), "utf8");
}

function indented(elements: string, indent: string): string {
	return elements.replace(/^(?=.)/gm, indent);
}
