import type { TemplateRoutingConfig } from "../core/project/templateRoutingRecords.ts";
import { type SectionColorRole, sectionColorRole } from "../templates/sectionColorRules.ts";
import { placeSection, type SongRow } from "./planSongs.ts";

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
