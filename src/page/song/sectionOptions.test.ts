import { expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { update } from "../store.ts";
import { setAsetLoop, setSectionCue, setSectionOption } from "./sectionOptions.ts";
import { activeSong } from "./songCommands.ts";

test("a section's option is stored at its own start, and nobody else's changes", () => {
	const sections = [0, 30, 34].map((startSeconds, index) => ({
		name: `Part ${index}`,
		startSeconds,
		endSeconds: 60,
		confidence: 1,
	}));
	// The pause was set when its section began a little later.
	const sectionPause = { "31.2": true, "34.0": true };
	const song = createSetlistSong({ bpm: 120, durationSeconds: 60, sections, sectionPause });
	update({ songs: [song], activeSongId: song.id });

	setSectionOption("sectionPause", 1, null);
	expect(activeSong()?.sectionPause).toEqual({ "34.0": true });
	setSectionCue(1, "chorus");
	setSectionOption("sectionCueLeads", 1, "four_bars");
	setSectionCue(2, "solo");
	setSectionCue(1, "");
	setSectionCue(7, "verse");
	expect(activeSong()).toMatchObject({ sectionCues: { "34.0": "solo" }, sectionCueLeads: {} });
	const loops = ["3,5", "20", "4x", "-2", ""].map((entry) => {
		setAsetLoop(0, entry);
		return activeSong()?.sectionLoops?.["0.0"];
	});
	expect(loops).toEqual([4, 16, 16, undefined, undefined]);
});
