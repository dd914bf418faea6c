import { expect, test } from "vitest";
import { readAlsXml } from "../../live-set/setFile.ts";
import { collectTopLevelTracks, parseTrackId, readTrackGroupId } from "../../live-set/tracks.ts";
import { getBundledDefaultTemplateAssetPath } from "../../templates/bundledDefaultTemplate.ts";
import { getGoldPlaybackProfile } from "./goldPlaybackProfile.ts";

test("the reference set has the tracks of the profile, each in its group and in this order", () => {
	const tracks = collectTopLevelTracks(readAlsXml(getBundledDefaultTemplateAssetPath()));
	const nameOf = (id: number | undefined) =>
		tracks.find(({ type, xml }) => parseTrackId(xml, type) === id)?.name ?? null;
	const inTemplate = tracks.map(
		({ type, name, xml }) => `${type} ${name} in ${nameOf(readTrackGroupId(xml))}`,
	);

	const types = {
		create_group_track: "GroupTrack",
		create_midi_track: "MidiTrack",
		create_audio_track: "AudioTrack",
	};
	const { operations } = getGoldPlaybackProfile();
	const inProfile = operations.map(({ type, name, parent }) => `${types[type]} ${name} in ${parent}`);
	expect(inProfile).toHaveLength(69);
	expect(inTemplate.filter((track) => inProfile.includes(track))).toEqual(inProfile);
});
