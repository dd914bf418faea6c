import { expect, test } from "vitest";
import { collectTopLevelTracks } from "../live-set/tracks.ts";
import { resolveAudioTrackByGroupAndName } from "./targetTracks.ts";

const track = (type: string, id: number, group: number, name: string) =>
	`<${type} Id="${id}"><Name><EffectiveName Value="${name}" /></Name><TrackGroupId Value="${group}" /></${type}>`;

const tracks = collectTopLevelTracks(
	`<LiveSet><Tracks>${[
		track("GroupTrack", 1, -1, "KEYS &amp; PADS "),
		track("AudioTrack", 2, 1, "Pad 1"),
		track("AudioTrack", 3, 1, "pad 2"),
		track("GroupTrack", 4, -1, "11 CLICK"),
		track("MidiTrack", 5, 4, "Click Audio"),
		track("AudioTrack", 6, 4, "My Click"),
		track("AudioTrack", 7, -1, "Pad 3"),
		track("GroupTrack", 8, -1, "12 CUE"),
		track("MidiTrack", 9, 8, "Guide +GUIDE"),
	].join("")}</Tracks></LiveSet>`,
);

test.each([
	["KEYS & PADS", " Pad 1 ", "Pad 1", null],
	["KEYS & PADS", "PAD 2", "pad 2", null],
	["KEYS & PADS", "Pad 3", undefined, "track_missing"],
	["11 CLICK", "Click Audio", "My Click", null],
	["12 CUE", "Guide Audio", undefined, "track_missing"],
	["DRUMS", "Drums 1", undefined, "group_missing"],
])("in %s, %j is the track %j (%s)", (group, name, found, reason) => {
	const resolution = resolveAudioTrackByGroupAndName(tracks, group, name);
	expect([resolution.track?.name, resolution.reason]).toEqual([found, reason]);
});
