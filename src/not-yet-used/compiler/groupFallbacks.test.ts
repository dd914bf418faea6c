/*
 * Checks, on the tracks of the bundled template, which track stands in when a group has none of
 * the wanted name.
 */
import { expect, test } from "vitest";
import { readAlsXml } from "../../live-set/setFile.ts";
import { collectTopLevelTracks } from "../../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { findAnyTrackByGroupFallback, findAudioTrackByGroupFallback } from "./groupFallbacks.ts";

const tracks = collectTopLevelTracks(readAlsXml(getBundledDefaultTemplateAssetPath()));

// There is no Drums 9, so the group's first track takes its place. For CLICK the two searches
// differ: the audio search passes over the track of that very name. KEYS finds nothing.
test.each([
	["DRUMS", "Drums 3", "Drums 3", "Drums 3"],
	["DRUMS", "Drums 9", "Drums 1", "Drums 1"],
	["11 CLICK", "CLICK", "Click Audio", "CLICK"],
	["KEYS", "Keys 1", undefined, undefined],
])("in %s, %s is played by the audio track %j or by any track %j", (group, name, audio, any) => {
	expect(findAudioTrackByGroupFallback(tracks, group, name)?.name).toBe(audio);
	expect(findAnyTrackByGroupFallback(tracks, group, name)?.name).toBe(any);
});
