import { mapSectionOptions } from "../../core/sections/sectionedSong.ts";
import { migrateSectionFlagsFromIndex } from "../../core/sections/sectionFlags.ts";
import type { SetlistSong } from "./setlistSong.ts";

/** The song with its section options keyed in seconds; older projects keyed them by section index. */
export function migrateSongFlagsToSeconds(song: SetlistSong): SetlistSong {
	const migrated = mapSectionOptions(song, (flagsMap) =>
		migrateSectionFlagsFromIndex(flagsMap, song.sections),
	);
	return Object.assign({ ...song }, migrated);
}
