import { findTagBlock, readAttrValue } from "../../live-set/tagBlocks.ts";
import { findTrackByName, type TrackEntry } from "../../live-set/tracks.ts";
import { builtInDonors } from "../../writers/builtInDonors.ts";
import { readDonor } from "../../writers/donors.ts";

/** A clip to clone. One from the reference set is written as the user's own Live writes clips. */
export interface ClipDonor {
	source:
		| "reference"
		| "reference_track_donor"
		| "fallback_bundled_audio_clip_template"
		| "fallback_bundled_midi_clip_template";
	/** The track of the reference set that was looked at. */
	trackName: string | null;
	clipXml: string;
	clipName: string | null;
}

type ClipTrackType = "AudioTrack" | "MidiTrack";

/** The clip for an audio track: its own in the reference set, otherwise the application's. */
export function extractAudioClipDonorForTrack(
	referenceTracks: readonly TrackEntry[],
	targetTrackName: string,
): ClipDonor {
	const track = findTrackByName(referenceTracks, targetTrackName, "AudioTrack");
	const clipXml = track && firstClip(track, "AudioTrack");
	return clipXml
		? describeDonor("reference_track_donor", track, clipXml)
		: describeDonor("fallback_bundled_audio_clip_template", track, readFallbackAudioClipDonor());
}

export function extractAudioClipDonor(referenceTracks: readonly TrackEntry[]): ClipDonor {
	return (
		findDonor(referenceTracks, "AudioTrack", ["Inst 1", "BV 1"]) ??
		describeDonor("fallback_bundled_audio_clip_template", undefined, readFallbackAudioClipDonor())
	);
}

export function extractMidiClipDonor(referenceTracks: readonly TrackEntry[]): ClipDonor {
	return (
		findDonor(referenceTracks, "MidiTrack", ["SECTIONS +CC", "AbleSet", "KEY"]) ??
		describeDonor("fallback_bundled_midi_clip_template", undefined, readFallbackMidiClipDonor())
	);
}

/** The first clip of the first track that has one; these tracks come before all others. */
function findDonor(
	tracks: readonly TrackEntry[],
	type: ClipTrackType,
	preferredNames: readonly string[],
): ClipDonor | undefined {
	const preferred = preferredNames.flatMap((name) => findTrackByName(tracks, name, type) ?? []);
	for (const track of [...preferred, ...tracks]) {
		const clipXml = track.type === type && firstClip(track, type);
		if (clipXml) return describeDonor("reference", track, clipXml);
	}
	return undefined;
}

/** An audio clip without a sample is no donor. */
function firstClip({ xml }: TrackEntry, type: ClipTrackType): string | undefined {
	if (type === "MidiTrack") return findTagBlock(xml, "MidiClip")?.content;
	const clip = findTagBlock(xml, "AudioClip")?.content;
	return clip?.includes("<SampleRef") ? clip : undefined;
}

function describeDonor(
	source: ClipDonor["source"],
	track: TrackEntry | undefined,
	clipXml: string,
): ClipDonor {
	return {
		source,
		trackName: track?.name ?? null,
		clipXml,
		clipName: readAttrValue(clipXml, "Name") ?? null,
	};
}

export const readFallbackAudioClipDonor = () => readOwnDonor("audio_clip_template.xml", "<SampleRef");
export const readFallbackMidiClipDonor = () => readOwnDonor("midi_clip_template.xml", "<KeyTracks");
export const readFallbackLocatorDonor = () => readOwnDonor("locator_template.xml", "<Locator");

/** Also an installation that lost its donor files writes whole shows. */
function readOwnDonor(file: keyof typeof builtInDonors, part: string): string {
	try {
		const donor = readDonor(file);
		if (donor.includes(part)) return donor;
	} catch {
		// The built-in one is as good.
	}
	return builtInDonors[file];
}
