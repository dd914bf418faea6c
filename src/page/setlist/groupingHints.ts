import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { state, update } from "../store.ts";
import { tExact } from "../texts/texts.ts";

/** Something about a song's stems that the import was not sure of and nobody has confirmed yet. */
export interface OpenHint {
	id: string;
	text: string;
	/** Those of the song's files that it is about. */
	files: string[];
}

export function openHintsForSong({ name, stems, groupConfidence, groupHints }: SetlistSong): OpenHint[] {
	if (groupConfidence !== "yellow") return [];
	return groupHints
		.map(({ code, stems: fileNames }) => ({
			id: `${name}::${code}`,
			text: tExact(`grouphints.${code}`, { song: name }) ?? "",
			files: fileNames.filter((file) => stems.some(({ fileName }) => fileName === file)),
		}))
		.filter(({ id, files }) => files.length > 0 && !state.dismissedHints.includes(id));
}

export function allOpenGroupHints(): OpenHint[] {
	return state.songs.flatMap(openHintsForSong);
}

export function dismissGroupHints(hints: readonly OpenHint[]): void {
	update({ dismissedHints: [...new Set([...state.dismissedHints, ...hints.map(({ id }) => id)])] });
}
