import type { TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import { placeSection, type SongRow } from "./planSongs.ts";

type SectionColorRole = "red" | "yellow" | "purple" | "white_or_grey";

/** Of the plan's record alone: the set's section clips have theirs in `sectionControlPlan.ts`. */
const COLOR_ROLES: readonly (readonly [SectionColorRole, RegExp])[] = [
	["red", /intro|chorus|hook/i],
	["yellow", /part|verse|instrumental/i],
	["purple", /acap|break|special/i],
];

/** A clip that the sections track should get. */
export interface SectionClipPlan {
	id: string;
	songId: string;
	sectionId: string | null;
	sectionName: string;
	targetTrack: string;
	absoluteStartBeat: number;
	absoluteEndBeat: number;
	localStartBeat: number;
	localEndBeat: number;
	colorRole: SectionColorRole;
	status: "planned";
}

export function buildSectionClipPlans(
	song: SongRow,
	{ enabled, targetTrack }: TemplateRoutingConfig["sectionConfig"],
): SectionClipPlan[] {
	if (!enabled) return [];
	return song.model.sections.map((section) => {
		const beats = placeSection(section, song);
		return {
			id: `scp_${song.songId}_${section.id ?? beats.localStartBeat}`,
			songId: song.songId,
			sectionId: section.id ?? null,
			sectionName: section.name || "Section",
			targetTrack,
			...beats,
			colorRole: sectionColorRole(section.name),
			status: "planned",
		};
	});
}

/** By the words in the section's name; the first rule that hits wins. */
export function sectionColorRole(sectionName: string): SectionColorRole {
	return COLOR_ROLES.find(([, words]) => words.test(sectionName))?.[0] ?? "white_or_grey";
}
