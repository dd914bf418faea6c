import { expect, test } from "vitest";
import { update } from "../page/store.ts";
import { createSetlistSong } from "../planning/setlist/setlistSong.ts";
import { addCue, removeCue, type SongWithCues } from "./spokenCues.ts";

test("a cue is added behind the others, and removed alone", () => {
	const song: SongWithCues = createSetlistSong({ id: "song" });
	update({ songs: [song], activeSongId: "song" });
	addCue();
	addCue();
	const [first, second] = song.cues ?? [];
	removeCue(first?.id ?? "");
	expect(song.cues).toEqual([second]);
	expect(second).toMatchObject({ time: "0:00", text: "Neuer Cue", voice: "Standard DE" });
});
