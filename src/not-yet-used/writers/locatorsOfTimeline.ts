import { type GeneratedLocator, locatorsFromPlan } from "../../compiler/arrangementLocators.ts";
import { buildGoldLocatorPlan, type SongWithSections } from "../../planning/locatorPlan.ts";
import type { TimelinePlan } from "../../planning/setlistTimeline.ts";
import type { LocatorRow } from "../../writers/locatorWriter.ts";

/** Where each song starts and stops, for a set whose show has no plan of locators. */
export function buildLocatorRowsFromTimeline(timelinePlan: Pick<TimelinePlan, "songs">): LocatorRow[] {
	return normalizeGeneratedLocators({ songs: [] }, timelinePlan).map(({ time, name }) => ({ time, name }));
}

/** The same with the sections that the analysis is sure of, which an export shows as clips. */
export function normalizeGeneratedLocators(
	songDeepAnalysis: { readonly songs: readonly SongWithSections[] },
	timelinePlan: Pick<TimelinePlan, "songs">,
	{ sectionConfidenceThreshold = 0.6 } = {},
): GeneratedLocator[] {
	const options = { minSectionConfidence: sectionConfidenceThreshold };
	const { locatorPlan } = buildGoldLocatorPlan(timelinePlan, songDeepAnalysis, options);
	return locatorsFromPlan({ locatorPlan: locatorPlan.map((row) => ({ ...row, arrangementLocator: true })) });
}
