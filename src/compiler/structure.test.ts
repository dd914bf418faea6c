/*
 * Checks how a set is written to disk, how a group is removed with its members, and how leftover
 * devices are counted. The writing case uses a real temporary project folder and reads both the
 * set and the side report back from it. The other two work on small track lists built as text,
 * where each track is named after its id.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { temporaryFolder } from "../../test/temporaryFolder.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import { readAlsXml } from "../live-set/setFile.ts";
import { collectTopLevelTracks } from "../live-set/tracks.ts";
import { collectForbiddenDeviceUsage, removeGroupAndChildrenByName, writeAlsFromXml } from "./structure.ts";

const project = temporaryFolder(afterAll);

const device = (path: string) =>
	`<MxDeviceAudioEffect><MxPatchRef><Path Value="${path}" /></MxPatchRef></MxDeviceAudioEffect>`;
/**
 * Holds the cue data and name of an earlier show; writing drops the first and replaces the second.
 */
const viewData = `<ViewData Value='{"as-activeCueMeta":[1],"as-activeCueMetaName":"Last show"}' />`;

test("a set is written under the show's name, without devices that Live would not find", () => {
	// The upper-case path shows that a device in the project folder is recognised whatever the
	// case of its path.
	const own = device(`${project.toUpperCase()}/Loop.amxd`);
	const als = join(project, "Tour.ALS");
	writeAlsFromXml(als, `<Devices>${own}${device("/Users/x/Fx.amxd")}</Devices>${viewData}`, " Sommer ");
	// The device outside the project folder is gone, and the set name has lost its surrounding
	// spaces.
	expect(readAlsXml(als)).toBe(
		`<Devices>${own}</Devices><ViewData Value='{"as-activeCueMetaName":"Sommer"}' />`,
	);
	const report = readFileSync(resolveWritePath(project, "external-device-sanitizer-report.json"), "utf8");
	expect(JSON.parse(report)).toMatchObject({
		outputPath: als,
		removedDevices: [{ path: "/Users/x/Fx.amxd" }],
	});

	// Without a set name the title comes from the file name. The extension is cut off in any case,
	// so "Tour.ALS" gives "Tour".
	writeAlsFromXml(als, viewData);
	expect(readAlsXml(als)).toContain('"Tour"');
});

function track(type: string, id: number, groupId: number, body = ""): string {
	const head = `<Name><EffectiveName Value="T${id}" /></Name><TrackGroupId Value="${groupId}" />`;
	return `<${type} Id="${id}">${head}${body}</${type}>`;
}
const makeSet = (...tracks: string[]) => `<LiveSet><Tracks>${tracks.join("")}</Tracks></LiveSet>`;

test("a group goes with its members and with the groups in it", () => {
	const before = track("AudioTrack", 1, -1);
	const after = track("AudioTrack", 6, -1);
	// Track 3 and group 4 are in group 2, and track 5, added below, is in group 4. Removing group
	// 2 therefore takes four tracks, over two levels.
	const group = [track("GroupTrack", 2, -1), track("AudioTrack", 3, 2), track("GroupTrack", 4, 2)];
	const xml = makeSet(before, ...group, track("AudioTrack", 5, 4), after);
	expect(removeGroupAndChildrenByName(xml, " T2 ")).toEqual({
		xml: makeSet(before, after),
		removedGroup: true,
		removedCount: 4,
		removedTrackNames: ["T2", "T3", "T4", "T5"],
	});
	// T3 exists but is an audio track, and only a group matches, so the text comes back unchanged.
	expect(removeGroupAndChildrenByName(xml, "T3")).toMatchObject({ xml, removedGroup: false });
});

test("devices are counted by their whole names, track by track", () => {
	// Reverb is the beginning of Reverb2, so a search for the bare prefix would count three
	// reverbs instead of two.
	const devices = "<Reverb2 Id='1'></Reverb2><Reverb /><Reverb Id='2'></Reverb>";
	const tracks = collectTopLevelTracks(
		makeSet(track("AudioTrack", 1, -1, devices), track("MidiTrack", 2, -1)),
	);
	// The tags follow the order of the device list, not of the text, where Reverb2 stands first.
	// T2 has no devices and does not appear.
	expect(collectForbiddenDeviceUsage(tracks)).toEqual({
		remainingDeviceCount: 3,
		remainingDeviceTags: { Reverb: 2, Reverb2: 1 },
		tracksWithRemainingDevices: [
			{
				trackName: "T1",
				trackType: "AudioTrack",
				tags: [
					{ tag: "Reverb", count: 2 },
					{ tag: "Reverb2", count: 1 },
				],
			},
		],
	});
});
