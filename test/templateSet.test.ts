/*
 * Checks the shipped template in two ways: against the files that its generator makes now, and
 * against the profile that names an output for each track. For the second, the routing is followed
 * from track to track through the set's XML until it reaches an output. The track list is read
 * once and shared by the lookups.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readAlsXml, unpackAlsXml } from "../src/live-set/setFile.ts";
import { findTagBlock, readAttrValue } from "../src/live-set/tagBlocks.ts";
import {
	collectTopLevelTracks,
	findTrackByName,
	parseTrackId,
	readTrackGroupId,
	type TrackEntry,
} from "../src/live-set/tracks.ts";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { GIG_LOOM_TEMPLATE_PROFILE } from "../src/templates/gigLoomAbletonTemplateProfile.ts";
import { templateFiles } from "../tools/template/files.ts";

const assets = join(applicationRoot, "assets");
const tracks = collectTopLevelTracks(readAlsXml(join(assets, "templates/default/GIG_LOOM_Default.als")));

test("the shipped template set and donors are what their program makes", () => {
	const changed = Object.entries(templateFiles()).filter(([place, content]) => {
		// Compares unpacked text, so a difference in compression alone does not count as a change.
		const made = typeof content === "string" ? content : unpackAlsXml(content);
		return unpackAlsXml(readFileSync(join(assets, place))) !== made;
	});
	expect(changed.map(([place]) => place)).toEqual([]);
});

test("every lane, bus and technical track is heard on the output that the profile names", () => {
	const { stemGroups, busTracks, technicalTracks } = GIG_LOOM_TEMPLATE_PROFILE;
	const lanes = stemGroups
		.filter(({ required }) => required)
		.flatMap(({ laneNames, output }) => laneNames.map((name) => ({ name, output })));
	const expected = [...lanes, ...busTracks, ...technicalTracks].map(({ name, output }) => [name, output]);
	const heard = expected.map(([name = ""]) => [name, outputOf(findTrackByName(tracks, name))]);
	expect(heard).toEqual(expected);
});

/** Follows a track through its groups and its bus to the interface. */
function outputOf(track: TrackEntry | undefined): string {
	const routing = findTagBlock(track?.xml ?? "", "AudioOutputRouting")?.content ?? "";
	const target = readAttrValue(routing, "Target") ?? "";
	if (!track || target === "") return "missing";
	if (target === "AudioOut/None") return "Sends Only";
	// A track in a group is heard where its group is heard, so the search goes on from there.
	if (target === "AudioOut/GroupTrack") return outputOf(trackWithId(readTrackGroupId(track.xml)));
	const [, busId] = /^AudioOut\/Track\.(\d+)\/TrackIn$/.exec(target) ?? [];
	if (busId) {
		const bus = trackWithId(Number(busId));
		// A bus passes on what it receives only with this monitoring state, so a correct route
		// into it is not enough.
		const hears = bus && readAttrValue(bus.xml, "MonitoringEnum") === "0";
		return hears ? outputOf(bus) : "a bus that does not listen";
	}
	const [, port, index] = /^AudioOut\/External\/([SM])(\d+)$/.exec(target) ?? [];
	// Indexes start at 0 and count pairs for S but single channels for M: S3 is "7/8" and M3 is
	// "4".
	const channel = Number(index) + 1;
	return port === "S" ? `${2 * channel - 1}/${2 * channel}` : String(channel);
}

function trackWithId(id: number | undefined): TrackEntry | undefined {
	return tracks.find((track) => parseTrackId(track.xml, track.type) === id);
}
