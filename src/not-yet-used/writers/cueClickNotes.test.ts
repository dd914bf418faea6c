import { expect, test } from "vitest";
import { placeSongs } from "../../../test/setlists.ts";
import { planCueClickMidi } from "./cueClickNotes.ts";

test("a song's notes stand at its place in the arrangement", () => {
	const { songs } = placeSongs([{}, { bpm: 90 }]);
	const nobody = new Set<string>();
	const options = { songs, songsById: new Map(), ownClicks: nobody, ownGuides: nobody, ableSet: false };
	const { notes, byTrack } = planCueClickMidi(options);
	const start = songs[1]?.contentStartBeat ?? 0;
	const around = notes.filter(({ timeBeats }) => timeBeats >= start - 4 && timeBeats <= start);
	expect(around.map(({ track, pitch, timeBeats }) => [track, pitch, timeBeats - start])).toEqual([
		["CLICK", 36, 0],
		["Guide +GUIDE", 36, -4],
	]);
	expect([...byTrack.keys()]).toEqual(["CLICK", "Guide +GUIDE"]);
});
