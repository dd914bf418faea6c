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

/** What is put together from fragments, with all members of its parameters, and with the ids that Live wants. */
export function complete(xml: string): string {
	return numberTargets(spellOutParameters(xml));
}

/** The fragments write a parameter as one element, `<Name Manual="0" Min="-1" Max="1" />`; Live needs all its members. */
function spellOutParameters(xml: string): string {
	return xml.replace(
		/^(\t*)<(\S+) Manual="([^"]*)"(?: Min="([^"]*)" Max="([^"]*)")? \/>\n/gm,
		(_, indent: string, name: string, value: string, min?: string, max?: string) => {
			const isSwitch = value === "true" || value === "false";
			const members =
				min !== undefined && max !== undefined
					? fill("parameter", { name, value, min, max })
					: fill(isSwitch ? "switch" : "choice", { name, value });
			return indented(members, indent);
		},
	);
}

/** Above every other id: what automation can point at shares one row of numbers, the tracks have their own. */
const firstTargetId = 1000;

/** Turns every id "@" into a new number, every "@name" into the same one throughout, "@next" into the next free one. */
function numberTargets(xml: string): string {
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
