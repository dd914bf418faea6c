import { gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { packAlsXml, unpackAlsXml } from "./setFile.ts";
import { collectTopLevelTracks, findTrackByName, parseTrackId, readTrackGroupId } from "./tracks.ts";

const SET = `<?xml version="1.0" encoding="UTF-8"?>
<Ableton>
	<LiveSet>
		<Tracks>
			<GroupTrack Id="17">
				<Name>
					<EffectiveName Value="R&amp;B" />
				</Name>
				<TrackGroupId Value="-1" />
			</GroupTrack>
			<AudioTrack Id="18">
				<Name>
					<EffectiveName Value="" />
					<UserName Value="Drums 1" />
				</Name>
				<TrackGroupId Value="17" />
				<AudioTrack Id="99" />
			</AudioTrack>
			<MidiTrack Id="x" />
		</Tracks>
		<Scenes />
	</LiveSet>
	<Tracks><AudioTrack Id="1" /></Tracks>
</Ableton>`;

test("lists the set's own tracks with their places, names and groups", () => {
	const tracks = collectTopLevelTracks(SET);
	expect(
		tracks.map(({ type, name, xml }) => [type, name, parseTrackId(xml, type), readTrackGroupId(xml)]),
	).toEqual([
		["GroupTrack", "R&amp;B", 17, -1],
		["AudioTrack", "Drums 1", 18, 17],
		["MidiTrack", undefined, undefined, undefined],
	]);
	for (const { start, end, xml } of tracks) expect(SET.slice(start, end)).toBe(xml);
	expect(findTrackByName(tracks, " R&B ")?.type).toBe("GroupTrack");
	expect(findTrackByName(tracks, "R&B", "AudioTrack")).toBeUndefined();
});

test.each([
	["without a list", "<LiveSet></LiveSet><Tracks><AudioTrack /></Tracks>"],
	["with an empty list", "<LiveSet><Tracks /></LiveSet>"],
])("a set %s has no tracks", (_what, xml) => {
	expect(collectTopLevelTracks(xml)).toEqual([]);
});

test("set files are read packed and plain", () => {
	expect(unpackAlsXml(packAlsXml("<Ä />"))).toBe("<Ä />");
	expect(unpackAlsXml(new TextEncoder().encode("<Ä />"))).toBe("<Ä />");
	expect(() => unpackAlsXml(gzipSync("<Ä />").subarray(0, 12))).toThrow();
});
