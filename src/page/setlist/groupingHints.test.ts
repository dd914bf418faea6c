import { expect, test } from "vitest";
import { createSetlistSong } from "../../planning/setlist/setlistSong.ts";
import { state, update } from "../store.ts";
import { allOpenGroupHints, dismissGroupHints } from "./groupingHints.ts";

test("a hint is shown until it is confirmed or its files are gone, and again when its song gets another name", () => {
	const groupHints = [{ code: "length_outlier" as const, stems: ["Kick.wav"] }];
	const stems = [{ id: "kick", fileName: "Kick.wav", path: "/Kick.wav", role: "Drums" }];
	const song = createSetlistSong({ name: "Slow Burner", stems, groupConfidence: "yellow", groupHints });
	update({ songs: [song, createSetlistSong({ groupHints })] });
	expect(allOpenGroupHints()).toEqual([
		{
			id: "Slow Burner::length_outlier",
			text: "“Slow Burner”: stems with differing length – please check.",
			files: ["Kick.wav"],
		},
	]);
	dismissGroupHints(allOpenGroupHints());
	expect(allOpenGroupHints()).toEqual([]);
	expect(state.dismissedHints).toEqual(["Slow Burner::length_outlier"]);
	song.name = "Last Light";
	expect(allOpenGroupHints()).toHaveLength(1);
	song.stems = [];
	expect(allOpenGroupHints()).toEqual([]);
});
