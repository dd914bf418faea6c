/*
 * Reads facts back from set files on disk, so that records rest on what was written and not on
 * what was planned. One half identifies a file by size, hash and time; the other searches its
 * tracks for forbidden devices or a soundcheck. Both scans get their tracks through readTracks and
 * the caller's OpenSets, and report by a flag whether the set could be read at all.
 */
import { statSync } from "node:fs";
import {
	collectForbiddenDeviceUsage,
	FORBIDDEN_DEVICE_TAGS,
	findSoundcheck,
} from "../../compiler/structure.ts";
import type { OpenSets } from "../../live-set/openSets.ts";
import type { TrackEntry } from "../../live-set/tracks.ts";
import { sha256File } from "../../services/digest.ts";

/** By which support tells whether a report and a set belong together. */
export interface FileIdentity {
	finalAlsPath: string;
	finalAlsExists: boolean;
	finalAlsSizeBytes: number;
	/**
	 * Null where there is no file.
	 */
	finalAlsSha256: string | null;
	finalAlsLastModified: string | null;
}

export function getFileIdentity(path: string): FileIdentity {
	// A missing file gives undefined here instead of throwing, and then size 0 with null hash and
	// date. An empty file also has size 0, so finalAlsExists is what tells the two apart.
	const file = statSync(path, { throwIfNoEntry: false });
	return {
		finalAlsPath: path,
		finalAlsExists: file !== undefined,
		finalAlsSizeBytes: file?.size ?? 0,
		finalAlsSha256: file ? sha256File(path) : null,
		finalAlsLastModified: file?.mtime.toISOString() ?? null,
	};
}

export interface ReferenceIdentity {
	sourceReferenceAlsPath: string | null;
	sourceReferenceAlsSha256: string | null;
}

export function getReferenceIdentity(path: string | null): ReferenceIdentity {
	// Without a path the disk is not touched. A path that leads to no file is kept in the result,
	// with a null hash.
	const sourceReferenceAlsSha256 = path === null ? null : getFileIdentity(path).finalAlsSha256;
	return { sourceReferenceAlsPath: path, sourceReferenceAlsSha256 };
}

/** Click and cues bring some of their own. */
const INSTRUMENT_TAGS = ["DrumGroupDevice", "InstrumentGroupDevice", "OriginalSimpler", "MultiSampler"];
const SCANNED_TAGS = FORBIDDEN_DEVICE_TAGS.filter((tag) => !INSTRUMENT_TAGS.includes(tag));

/** Looks in a written set for devices that a show must not depend on. */
export function scanForbiddenDevicesInAls(path: string, sets: OpenSets) {
	// A set that cannot be read is scanned as an empty list, so the counts below mean something
	// only where finalAlsForbiddenDeviceScanPerformed is true. Per track, tags with counts 2 and 1
	// make a total of 3.
	const tracks = readTracks(path, sets);
	const { remainingDeviceCount, remainingDeviceTags, tracksWithRemainingDevices } =
		collectForbiddenDeviceUsage(tracks ?? [], SCANNED_TAGS);
	return {
		finalAlsForbiddenDeviceScanPerformed: tracks !== null,
		finalAlsForbiddenDeviceTagCounts: remainingDeviceTags,
		finalAlsTracksWithForbiddenDevices: tracksWithRemainingDevices.map(({ trackName, tags }) => ({
			trackName: trackName ?? "(unknown)",
			tags: Object.fromEntries(tags.map(({ tag, count }) => [tag, count])),
			total: tags.reduce((sum, { count }) => sum + count, 0),
		})),
		finalAlsRemainingDeviceCount: remainingDeviceCount,
		finalAlsForbiddenDeviceCount: remainingDeviceCount,
	};
}

export type SoundcheckScan = ReturnType<typeof scanSoundcheckInAls>;

/** Looks in a written set for the tracks of the soundcheck. */
export function scanSoundcheckInAls(path: string, sets: OpenSets) {
	// As in the device scan, null becomes an empty list, and soundcheckFinalXmlScanPerformed says
	// whether the answer comes from a set that was read.
	const tracks = readTracks(path, sets);
	const { soundcheckGroupPresent, soundcheckChildTracksPresent } = findSoundcheck(tracks ?? []);
	return {
		soundcheckFinalXmlScanPerformed: tracks !== null,
		soundcheckGroupPresentInFinalAls: soundcheckGroupPresent,
		soundcheckChildTracksPresentInFinalAls: soundcheckChildTracksPresent,
		failedBecauseSoundcheckPresent: soundcheckGroupPresent,
	};
}

/**
 * Turns a failed read into null, so that a broken or missing set leads to a report instead of
 * ending the build.
 */
function readTracks(path: string, sets: OpenSets): readonly TrackEntry[] | null {
	try {
		return sets.read(path).tracks;
	} catch {
		return null;
	}
}
