import { basename, dirname } from "node:path";
import { sanitizeAbleSetViewData } from "../live-set/ableSetViewData.ts";
import { sanitizeExternalDevices } from "../live-set/alsExternalDeviceSanitizer.ts";
import { createOpenSets, type OpenSets } from "../live-set/openSets.ts";
import { decodeXml } from "../live-set/tagBlocks.ts";
import { applyEdits } from "../live-set/textEdits.ts";
import {
	collectTopLevelTracks,
	findTrackByName,
	parseTrackId,
	readTrackGroupId,
	type TrackEntry,
} from "../live-set/tracks.ts";
import type { TrackWithDevices } from "./report/structureReport.ts";
import { writeSideFiles } from "./sideFiles.ts";

/** The devices that a show's set does not take over from the reference set. */
export const FORBIDDEN_DEVICE_TAGS: readonly string[] = [
	"PluginDevice",
	"AudioEffectGroupDevice",
	"MxDeviceAudioEffect",
	"DrumGroupDevice",
	"InstrumentGroupDevice",
	"OriginalSimpler",
	"MultiSampler",
	"Eq8",
	"Reverb",
	"Reverb2",
	"Delay",
	"AutoFilter",
	"Chorus2",
	"StereoGain",
];

/** Writes a set that Live can open and AbleSet shows under the show's name. */
export function writeAlsFromXml(
	path: string,
	xml: string,
	setName = "",
	sets: OpenSets = createOpenSets(),
): void {
	const projectPath = dirname(path);
	const sanitized = sanitizeExternalDevices(xml, { projectFolderPath: projectPath });
	const title = setName.trim() || basename(path).replace(/\.als$/i, "");
	sets.write(path, sanitizeAbleSetViewData(sanitized.xml, title).xml);

	const { stats, removedDevices } = sanitized;
	if (removedDevices.length === 0) return;
	writeSideFiles(projectPath, {
		"external-device-sanitizer-report.json": {
			stage: "writeAlsFromXml",
			outputPath: path,
			stats,
			removedDevices,
		},
	});
}

export function collectForbiddenDeviceUsage(
	tracks: readonly TrackEntry[],
	deviceTags: readonly string[] = FORBIDDEN_DEVICE_TAGS,
) {
	const remainingDeviceTags: Record<string, number> = {};
	const tracksWithRemainingDevices: TrackWithDevices[] = [];
	let remainingDeviceCount = 0;
	for (const { xml, name = null, type } of tracks) {
		const tags = Array.from(countElements(xml, deviceTags), ([tag, count]) => ({ tag, count })).filter(
			({ count }) => count > 0,
		);
		if (tags.length > 0) tracksWithRemainingDevices.push({ trackName: name, trackType: type, tags });
		for (const { tag, count } of tags) {
			remainingDeviceTags[tag] = (remainingDeviceTags[tag] ?? 0) + count;
			remainingDeviceCount += count;
		}
	}
	return { remainingDeviceCount, remainingDeviceTags, tracksWithRemainingDevices };
}

/** How many elements of each name there are, all counted in one pass. */
export function countElements(xml: string, names: readonly string[]): Map<string, number> {
	const counts = new Map(names.map((name) => [name, 0]));
	for (const [, name = ""] of xml.matchAll(new RegExp(`<(${names.join("|")})(?=[\\s/>])`, "g"))) {
		counts.set(name, (counts.get(name) ?? 0) + 1);
	}
	return counts;
}

/** A set for a local trial has none. */
export function findSoundcheck(tracks: readonly TrackEntry[]) {
	const group = findTrackByName(tracks, "SOUNDCHECK", "GroupTrack");
	return {
		soundcheckGroupPresent: group !== undefined,
		soundcheckChildTracksPresent: group ? namesOf(tracksInGroup(tracks, group)) : [],
		noSoundcheckGroup: group === undefined,
	};
}

/** Removes a group with everything in it: Live refuses tracks whose group is missing. */
export function removeGroupAndChildrenByName(xml: string, groupName: string) {
	const tracks = collectTopLevelTracks(xml);
	const group = findTrackByName(tracks, groupName, "GroupTrack");
	const removed = group ? [group, ...tracksInGroup(tracks, group)] : [];
	return {
		xml: applyEdits(
			xml,
			removed.map(({ start, end }) => ({ start, end, text: "" })),
		),
		removedGroup: group !== undefined,
		removedCount: removed.length,
		removedTrackNames: namesOf(removed),
	};
}

function namesOf(tracks: readonly TrackEntry[]): string[] {
	return tracks.flatMap(({ name }) => (name ? [decodeXml(name)] : []));
}

/** The members of a group and of the groups in it. */
function tracksInGroup(tracks: readonly TrackEntry[], group: TrackEntry): TrackEntry[] {
	const groupIds = new Set([parseTrackId(group.xml, "GroupTrack")]);
	// A group stands before its members, so one pass finds them at any depth.
	return tracks.filter(({ xml, type }) => {
		const groupId = readTrackGroupId(xml);
		const isMember = groupId !== undefined && groupIds.has(groupId);
		if (isMember && type === "GroupTrack") groupIds.add(parseTrackId(xml, type));
		return isMember;
	});
}
