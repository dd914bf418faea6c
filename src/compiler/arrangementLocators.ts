import type { IdSource } from "../live-set/ids.ts";
import type { LocatorPlan, PlannedLocator } from "../planning/locatorPlan.ts";
import { locatorFromDonor } from "../writers/locatorWriter.ts";

/** A marker on the ruler above the arrangement. */
export interface GeneratedLocator extends Pick<PlannedLocator, "name" | "type" | "songId" | "source"> {
	/** In beats of the arrangement. */
	time: number;
	/** Of a section; null for a song's start and stop. */
	confidence: number | null;
}

/** All other sections of the plan show as clips on the sections track. */
export function locatorsFromPlan({ locatorPlan }: Pick<LocatorPlan, "locatorPlan">): GeneratedLocator[] {
	return locatorPlan
		.filter(({ arrangementLocator }) => arrangementLocator)
		.map((row) => ({
			name: row.name,
			time: row.beat,
			type: row.type,
			songId: row.songId,
			confidence: row.type === "section" ? row.confidence : null,
			source: row.source,
		}));
}

export function rewriteLocatorXmlFromDonor(
	donorLocatorXml: string,
	{ name, time }: GeneratedLocator,
	allocId: IdSource,
): string {
	return locatorFromDonor(donorLocatorXml, { name: name.replaceAll('"', "'"), time }, allocId);
}
