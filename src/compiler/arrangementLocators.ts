import type { IdSource } from "../live-set/ids.ts";
import { findTagBlock } from "../live-set/tagBlocks.ts";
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

/** The set's own locators. Live keeps them in a list within a list of the same name. */
export function findLocatorList(xml: string) {
	const outer = findTagBlock(xml, "Locators")?.content;
	if (outer === undefined) return null;
	const inner = findTagBlock(outer, "Locators", 1)?.content;
	return inner === undefined
		? ({ content: outer, locatorPath: "LiveSet/Locators/Locator" } as const)
		: ({ content: inner, locatorPath: "LiveSet/Locators/Locators/Locator" } as const);
}

export function rewriteLocatorXmlFromDonor(
	donorLocatorXml: string,
	{ name, time }: GeneratedLocator,
	allocId: IdSource,
): string {
	return locatorFromDonor(donorLocatorXml, { name: nameOnRuler(name), time }, allocId);
}

export function nameOnRuler(name: string): string {
	return name.replaceAll('"', "'");
}
