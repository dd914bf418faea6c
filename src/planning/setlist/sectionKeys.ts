import { SECTION_FLAG_MAPS } from "../../core/sections/sectionEditing.ts";
import { migrateSectionFlagsFromIndex, type SectionFlag } from "../../core/sections/sectionFlags.ts";
import type { SetlistSong } from "./setlistSong.ts";

/** The song with its section options keyed in seconds; older projects keyed them by section index. */
export function migrateSongFlagsToSeconds(song: SetlistSong): SetlistSong {
	const migrated = SECTION_FLAG_MAPS.filter((name) => song[name]).map(
		(name) => [name, migrateSectionFlagsFromIndex<SectionFlag>(song[name], song.sections)] as const,
	);
	return { ...song, ...Object.fromEntries(migrated) };
}
