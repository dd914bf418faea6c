import type { SongModel } from "../../core/project/songModel.ts";
import { hasSectionLocators } from "../../core/sections/ableSetFlags.ts";

/** Nobody is told to repeat what AbleSet does not loop. */
export function keepLoopsInSet(song: SongModel, ableSet: boolean): SongModel {
	return ableSet && hasSectionLocators(song) ? song : { ...song, sectionLoops: {} };
}
