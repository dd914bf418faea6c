import { ABLESET_COLORS } from "../../live-set/ableSetNotation.ts";

const { red, yellow, green, blue, gray, pink, teal, orange } = ABLESET_COLORS;

/** Of the window alone: an export's clips have theirs in `sectionControlPlan.ts`. */
const COLORS: ReadonlyMap<string, string> = new Map([
	...["chorus", "hook", "refrain"].map((word) => [word, red] as const),
	...["verse", "part"].map((word) => [word, yellow] as const),
	...["bridge", "prechorus", "pre-chorus"].map((word) => [word, green] as const),
	...["outro", "end", "ending"].map((word) => [word, blue] as const),
	...["intro", "count"].map((word) => [word, gray] as const),
	["drop", pink],
	["break", teal],
	["solo", orange],
]);

/** By what a section is called, without its number. */
export function sectionColor(name: string): string {
	const label = name
		.toLowerCase()
		.replace(/\s*\d+\s*$/, "")
		.trim();
	const [firstWord = ""] = label.split(/\s+/);
	return COLORS.get(label) ?? COLORS.get(firstWord) ?? yellow;
}
