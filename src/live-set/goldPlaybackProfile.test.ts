/*
 * Holds the track counts of the layout, which leave out the optional tracks, and the order of its
 * steps.
 */
import { expect, test } from "vitest";
import { countProfileTracks, getGoldPlaybackProfile } from "./goldPlaybackProfile.ts";

test("sets of the reference layout stay sound when the shipped one gains tracks", () => {
	expect([countProfileTracks("group"), countProfileTracks("audio"), countProfileTracks("midi")]).toEqual([
		13, 46, 10,
	]);
	// A group comes directly before its members, at every depth, so a parent exists by the time a
	// step names it.
	const { operations } = getGoldPlaybackProfile();
	expect(operations.slice(9, 13)).toEqual([
		{ type: "create_group_track", name: "CONTROLS", parent: null },
		{ type: "create_midi_track", name: "AbleSet", parent: "CONTROLS" },
		{ type: "create_group_track", name: "AUTO TUNE", parent: "CONTROLS" },
		{ type: "create_midi_track", name: "BYPASS", parent: "AUTO TUNE" },
	]);
});
