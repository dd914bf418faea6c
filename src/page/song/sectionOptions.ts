import {
	deleteSectionFlagKey,
	type SectionFlagMap,
	sectionFlagKey,
	settleSectionFlags,
} from "../../core/sections/sectionFlags.ts";
import { sectionsInShow } from "../../planning/setlist/sectionsInShow.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { enteredWhole } from "../helpers/numbers.ts";
import { mutateActiveSong } from "./songCommands.ts";

type OptionMap = "sectionCues" | "sectionCueLeads" | "sectionLoops" | "sectionPause" | "sectionQuickJump";
type Option<Name extends OptionMap> = NonNullable<SetlistSong[Name]>[string];

/** Of the section with this place in the show. An empty value takes the option away. */
export function setSectionOption<Name extends OptionMap>(
	name: Name,
	index: number,
	value: Option<Name> | null,
): void {
	mutateActiveSong((song) => {
		const sections = sectionsInShow(song);
		const start = sections[index]?.startSeconds;
		const key = sectionFlagKey(start);
		if (key === null) return;
		const flagsMap: SectionFlagMap | undefined = song[name];
		const others = deleteSectionFlagKey(settleSectionFlags(flagsMap, sections), start);
		Object.assign(song, { [name]: value ? { ...others, [key]: value } : others });
	});
}

/** How long before its section a cue is spoken has a meaning only where there is one. */
export function setSectionCue(index: number, cueId: string): void {
	setSectionOption("sectionCues", index, cueId);
	if (!cueId) setSectionOption("sectionCueLeads", index, null);
}

/** How often a section plays in all; 0 leaves it as it is. */
export function setAsetLoop(index: number, entry: string): void {
	setSectionOption("sectionLoops", index, enteredWhole(entry, 0, 16));
}
