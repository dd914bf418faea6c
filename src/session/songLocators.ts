import type { PlannedShow } from "../planning/plannedShow.ts";
import type { LocatorRow } from "../writers/locatorWriter.ts";
import { nameKey } from "./controlClips.ts";

interface KeyOptions {
	writeKeyAnnotations: boolean;
	minKeyConfidence: number;
}

/** Every song's start with its key, its sections and its stop. */
export function planLocators(
	{ locatorPlan, songDeepAnalysis }: PlannedShow,
	{ writeKeyAnnotations, minKeyConfidence }: KeyOptions,
): LocatorRow[] {
	const sureKeys = songDeepAnalysis.songs.filter(({ keyConfidence }) => keyConfidence >= minKeyConfidence);
	const keys = new Map(sureKeys.map(({ songId, key }) => [songId, key]));
	return locatorPlan.locatorPlan.map((locator) => {
		const { type, songId, name, beat: time } = locator;
		if (type === "section") return { time, name, annotation: `section:${locator.sectionName}` };
		const hasKey = type === "song_start" && writeKeyAnnotations;
		return { time, ...nameKey(name, hasKey ? keys.get(songId) : undefined) };
	});
}
