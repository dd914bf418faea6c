import { normalizeRoleText } from "../../import/roles/stemTaxonomy.ts";

/** What a band misses first of its drums: the kick, or the whole kit in one file, and the snare. */
const MAIN_DRUMS = [
	/(?<![a-z])(?:kicks?|kick(?:in|out|sub|drum)|kik|bd|bass ?drum)(?![a-z])|(?:drums?|kit|schlagzeug|schlagwerk)(?: \d+ ?(?:bpm)?)?$/,
	/(?<![a-z])(?:snares?|snare(?:top|bottom)|snr|sd)(?![a-z])/,
];
const OTHERS = MAIN_DRUMS.length;
const EFFECTS = OTHERS + 1;
const MUTED = EFFECTS + 1;
const SPARE = MUTED + 1;

/** In which order the stems of a group get its lanes, from 0 on: where there are too few, the last ones get none. */
export function lanePriorityTier({
	muted,
	isSpare,
	fileName,
	role,
}: {
	muted: boolean;
	/** It is silent because other stems play the same. */
	isSpare?: boolean;
	fileName: string;
	role: string;
}): number {
	if (isSpare) return SPARE;
	if (muted) return MUTED;
	if (/(?<![a-z])fx(?![a-z])|f\/x/i.test(`${fileName} ${role}`)) return EFFECTS;
	if (role !== "drums") return OTHERS;
	const name = normalizeRoleText(fileName);
	const mainDrum = MAIN_DRUMS.findIndex((names) => names.test(name));
	return mainDrum === -1 ? OTHERS : mainDrum;
}
