export type SectionColorRole = "red" | "yellow" | "purple" | "white_or_grey";

/** Of the build plan's records alone: the set's section clips have theirs in `sectionControlPlan.ts`. */
const colorRules: [SectionColorRole, RegExp][] = [
	["red", /intro|chorus|hook/i],
	["yellow", /part|verse|instrumental/i],
	["purple", /acap|break|special/i],
];

/** The colour of a section by the words in its name; the first rule that hits wins. */
export function sectionColorRole(sectionName: string): SectionColorRole {
	return colorRules.find(([, words]) => words.test(sectionName))?.[0] ?? "white_or_grey";
}
