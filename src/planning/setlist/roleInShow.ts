import { classifyRole, type StemRole } from "../../analysis/stems/stemRoles.ts";
import type { SetlistSong, SetlistStem } from "./setlistSong.ts";

/** What the build takes a stem for. */
export function roleInShow({ fileName, role: slot }: SetlistStem, song: SetlistSong): StemRole {
	const stem = { originalFileName: fileName, assignedStemSlot: slot, detectedRole: slot };
	return classifyRole(stem, song, song.stems.length === 1).role;
}
