import { makeId } from "../core/ids.ts";
import { mutateActiveSong } from "../page/song/songCommands.ts";
import type { SetlistSong } from "../planning/setlist/setlistSong.ts";

/** Words of the user's own at any point of a song. They wait for a control, and for a voice that speaks them. */
export interface SpokenCue {
	id: string;
	/** "1:30", from the song's start. */
	time: string;
	text: string;
	voice: string;
}

export interface SongWithCues extends SetlistSong {
	cues?: SpokenCue[];
}

export function addCue(): void {
	const cue = { id: makeId("cue"), time: "0:00", text: "Neuer Cue", voice: "Standard DE" };
	mutateActiveSong((song: SongWithCues) => {
		song.cues = [...(song.cues ?? []), cue];
	});
}

export function removeCue(id: string): void {
	mutateActiveSong((song: SongWithCues) => {
		song.cues = song.cues?.filter((cue) => cue.id !== id);
	});
}
