import { expect, test } from "vitest";
import { collectTopLevelTracks } from "../live-set/tracks.ts";
import { findTrackByPath } from "./trackPaths.ts";

const track = (type: string, id: number, name: string, group = -1) =>
	`<${type} Id="${id}"><Name><EffectiveName Value="${name}" /></Name><TrackGroupId Value="${group}" /></${type}>`;
const tracks = collectTopLevelTracks(
	`<LiveSet><Tracks>${[
		track("GroupTrack", 1, "DRUMS"),
		track("AudioTrack", 2, "Lane", 1),
		track("GroupTrack", 3, "R&amp;B "),
		track("AudioTrack", 4, "Lane", 3),
		track("GroupTrack", 5, "DRUMS"),
		track("AudioTrack", 6, "Kick/Snare", 5),
		track("AudioTrack", 7, "DRUMS"),
	].join("")}</Tracks></LiveSet>`,
);

test.each([
	["Lane", 2],
	["DRUMS/Lane", 2],
	[" R&B / Lane ", 4],
	["DRUMS/Kick/Snare", 6],
	["Kick/Snare", 6],
	["DRUMS", 7],
	["DRUMS/lane", undefined],
	["DRUMS/R&B/Lane", undefined],
	["", undefined],
])("'%s' names track %s", (path, id) => {
	const found = findTrackByPath(tracks, path);
	expect(found?.xml.includes(`Id="${id}"`)).toBe(id === undefined ? undefined : true);
});
