import { locatorsFromPlan, nameOnRuler } from "../compiler/arrangementLocators.ts";
import type { PlannedShow } from "../planning/plannedShow.ts";
import type { LocatorRow } from "../writers/locatorWriter.ts";
import { nameKey } from "./controlClips.ts";

interface KeyOptions {
	writeKeyAnnotations: boolean;
	minKeyConfidence: number;
}

/** Every song's start with its key, its sections and its stop; for AbleSet, what an export has on the ruler. */
export function planLocators(
	{ locatorPlan, songDeepAnalysis }: PlannedShow,
	{ writeKeyAnnotations, minKeyConfidence }: KeyOptions,
): LocatorRow[] {
	const sureKeys = songDeepAnalysis.songs.filter(({ keyConfidence }) => keyConfidence >= minKeyConfidence);
	const keys = new Map(writeKeyAnnotations ? sureKeys.map(({ songId, key }) => [songId, key]) : []);
	if (locatorPlan.ableSet) {
		return locatorsFromPlan(locatorPlan).map(({ type, songId, name, time }) => {
			const { annotation } = nameKey(name, type === "song_start" ? keys.get(songId) : undefined);
			// AbleSet would show the key as a part of the title.
			return { time, name: nameOnRuler(name), annotation };
		});
	}
	return locatorPlan.locatorPlan.map((locator) => {
		const { type, songId, name, beat: time } = locator;
		if (type === "section") return { time, name, annotation: `section:${locator.sectionName}` };
		return { time, ...nameKey(name, type === "song_start" ? keys.get(songId) : undefined) };
	});
}
