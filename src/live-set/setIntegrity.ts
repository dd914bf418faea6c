/*
 * Judges a finished set file by its hash and by the names and types of its tracks. The lists of
 * required names are derived once, when the module loads, from the playback profile and the stem
 * groups. An inspection starts from a result that says "not ok", fills it in step by step and
 * decides last, so a failure on the way leaves `ok` false and puts its message into `error`
 * instead of throwing.
 */
import { existsSync } from "node:fs";
import { errorMessage } from "../core/errorMessage.ts";
import { sha256File } from "../services/digest.ts";
import { GOLD_PLAYBACK_PROFILE_ID, getGoldPlaybackProfile } from "./goldPlaybackProfile.ts";
import { createOpenSets, type OpenSets, type SetText } from "./openSets.ts";
import { stemGroups } from "./showTracks.ts";
import { countTag } from "./tagBlocks.ts";
import { plainName, type TrackType } from "./tracks.ts";

/** A set can do without the group that steers other programs. */
const OPTIONAL_GROUPS = ["CONTROLS", "AUTO TUNE"];

const { operations } = getGoldPlaybackProfile();
/**
 * Holds the optional groups too; `hasGoldLayout` measures the number of groups against this longer
 * list.
 */
const groups = operations.filter(({ type }) => type === "create_group_track").map(({ name }) => name);
export const GOLD_GROUPS: readonly string[] = groups.filter((name) => !OPTIONAL_GROUPS.includes(name));

/**
 * Only the first member of each stem group is required. A group without members adds nothing, and
 * the set below drops names that occur twice.
 */
const firstTracks = Object.values(stemGroups).flatMap(({ members: [first] }) => first?.name ?? []);
/** What every set needs that shows are written into. */
export const GOLD_REQUIRED_TRACKS: readonly string[] = Array.from(new Set([...GOLD_GROUPS, ...firstTracks]));

/** The tracks of an empty Live set. */
export const STARTER_TRACKS = ["1-MIDI", "2-MIDI", "3-Audio", "4-Audio"];

/** How the direct set writer names its tracks, one for each song. */
export const DIRECT_WRITER_PREFIX = "GIG LOOM - ";

export interface FinalAlsIntegrity {
	finalAlsPath: string | null;
	defaultAlsPath: string | null;
	profile: string;
	finalFileHash: string | null;
	defaultHash: string | null;
	/**
	 * Null when there was no default set to compare with, which does not count against the set.
	 */
	finalFileEqualsDefault: boolean | null;
	groupTrackCount: number;
	audioTrackCount: number;
	midiTrackCount: number;
	returnTrackCount: number;
	audioClipCount: number;
	defaultStarterTracksPresent: string[];
	goldRequiredTracksPresent: string[];
	/**
	 * Filled for the gold profile only; under another one an empty list does not mean that all are
	 * there.
	 */
	missingRequiredGoldTracks: string[];
	goldStructureDetected: boolean;
	gigLoomPrefixTrackCount: number;
	ok: boolean;
	error: string | null;
}

/** Whether a set was really built, rather than copied from the default set, and has the reference layout. */
export function inspectFinalAlsIntegrity({
	finalAlsPath = null,
	defaultAlsPath = null,
	profile = GOLD_PLAYBACK_PROFILE_ID,
	sets = createOpenSets(),
}: {
	finalAlsPath?: string | null;
	defaultAlsPath?: string | null;
	profile?: string;
	/**
	 * Pass the export's own sets to save unpacking the file again. The file must be on the disk
	 * all the same, since its existence and its hash are checked there.
	 */
	sets?: OpenSets;
}): FinalAlsIntegrity {
	const integrity: FinalAlsIntegrity = {
		finalAlsPath,
		defaultAlsPath,
		profile,
		finalFileHash: null,
		defaultHash: null,
		finalFileEqualsDefault: null,
		groupTrackCount: 0,
		audioTrackCount: 0,
		midiTrackCount: 0,
		returnTrackCount: 0,
		audioClipCount: 0,
		defaultStarterTracksPresent: [],
		goldRequiredTracksPresent: [],
		missingRequiredGoldTracks: [],
		goldStructureDetected: false,
		gigLoomPrefixTrackCount: 0,
		ok: false,
		error: null,
	};
	if (!finalAlsPath || !existsSync(finalAlsPath)) return { ...integrity, error: "final_als_missing" };
	try {
		// Reading comes first: a file that cannot be unpacked gets no hash.
		const set = sets.read(finalAlsPath);
		integrity.finalFileHash = sha256File(finalAlsPath);
		if (defaultAlsPath && existsSync(defaultAlsPath)) {
			integrity.defaultHash = sha256File(defaultAlsPath);
			// Compares packed bytes, so the same XML packed differently counts as another file.
			integrity.finalFileEqualsDefault = integrity.defaultHash === integrity.finalFileHash;
		}
		inspectTracks(integrity, set);
		// Needs the counts and lists that `inspectTracks` has just filled in.
		integrity.ok =
			!integrity.finalFileEqualsDefault && (profile !== GOLD_PLAYBACK_PROFILE_ID || hasGoldLayout(integrity));
	} catch (error) {
		integrity.error = errorMessage(error) || "final_als_inspect_failed";
	}
	return integrity;
}

/** Looks at the tracks' own names: a stem may be called "Song 4-Audio.wav". */
function inspectTracks(integrity: FinalAlsIntegrity, { xml, tracks }: SetText): void {
	const count = (type: TrackType) => tracks.filter((track) => track.type === type).length;
	integrity.groupTrackCount = count("GroupTrack");
	integrity.audioTrackCount = count("AudioTrack");
	integrity.midiTrackCount = count("MidiTrack");
	integrity.returnTrackCount = count("ReturnTrack");
	integrity.audioClipCount = countTag(xml, "AudioClip");

	// One list for all the checks below, which compare whole names except for the prefix.
	const names = tracks.map(plainName);
	integrity.gigLoomPrefixTrackCount = names.filter((name) => name.startsWith(DIRECT_WRITER_PREFIX)).length;
	integrity.defaultStarterTracksPresent = STARTER_TRACKS.filter((name) => names.includes(name));
	if (integrity.profile !== GOLD_PLAYBACK_PROFILE_ID) return;
	integrity.goldRequiredTracksPresent = GOLD_REQUIRED_TRACKS.filter((name) => names.includes(name));
	integrity.missingRequiredGoldTracks = GOLD_REQUIRED_TRACKS.filter((name) => !names.includes(name));
	integrity.goldStructureDetected = integrity.missingRequiredGoldTracks.length === 0;
}

/**
 * Having all required names is not enough: a set with twelve groups fails where the profile
 * creates thirteen, even if only an optional one is lacking.
 */
function hasGoldLayout(integrity: FinalAlsIntegrity): boolean {
	return (
		integrity.goldStructureDetected &&
		integrity.groupTrackCount >= groups.length &&
		integrity.defaultStarterTracksPresent.length === 0 &&
		integrity.gigLoomPrefixTrackCount === 0
	);
}
