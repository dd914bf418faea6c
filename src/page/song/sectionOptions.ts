import {
	deleteSectionFlagKey,
	type SectionFlag,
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
		Object.assign(song, { [name]: withOption<SectionFlag>(song, song[name], index, value || null) });
	});
}

/** The scene that a MIDI device has at a section, from 0 on. */
export function setMidiScene(deviceId: string, index: number, scene: number): void {
	mutateActiveSong((song) => {
		const scenes = withOption(song, song.midiScenes?.[deviceId], index, scene);
		song.midiScenes = { ...song.midiScenes, [deviceId]: scenes };
	});
}

function withOption<Value extends SectionFlag>(
	song: SetlistSong,
	flagsMap: SectionFlagMap<Value> | undefined,
	index: number,
	value: Value | null,
): SectionFlagMap<Value> {
	const sections = sectionsInShow(song);
	const start = sections[index]?.startSeconds;
	const key = sectionFlagKey(start);
	const others = deleteSectionFlagKey(settleSectionFlags(flagsMap, sections), start);
	return key === null || value === null ? others : { ...others, [key]: value };
}

/** How long before its section a cue is spoken has a meaning only where there is one. */
export function setSectionCue(index: number, cueId: string): void {
	setSectionOption("sectionCues", index, cueId);
	if (!cueId) setSectionOption("sectionCueLeads", index, null);
}

/** How often a section plays in all; 0 leaves it as it is. */
export function setAsetLoop(index: number, entry: string): void {
	const loops = enteredWhole(entry, 0, 16);
	if (loops !== null) setSectionOption("sectionLoops", index, loops);
}
