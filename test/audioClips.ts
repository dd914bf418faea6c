import { createIdAllocator } from "../src/live-set/ids.ts";
import type { AudioClip } from "../src/writers/clips/audioClipFromDonor.ts";
import { writeAudioClipsToTrack } from "../src/writers/clips/audioClipWriter.ts";

/** A clip of 400 beats that plays 200 s, unless the values say otherwise. */
export function audioClip(values: Partial<AudioClip> = {}): AudioClip {
	return {
		name: "Stem",
		startBeat: 0,
		durationBeats: 400,
		path: "/Stem.wav",
		relativePath: null,
		fileSize: 0,
		lastModDate: 0,
		durationSeconds: 200,
		sampleRate: 48000,
		warped: false,
		...values,
	};
}

/** The set with these clips on an audio track, in place of all others. */
export function withAudioClips(xml: string, trackName: string, clips: readonly AudioClip[]): string {
	return writeAudioClipsToTrack(xml, trackName, clips, createIdAllocator(xml)).xml;
}
