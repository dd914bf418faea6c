import { createIdAllocator } from "../src/live-set/ids.ts";
import { applyEdits } from "../src/live-set/textEdits.ts";
import { collectTopLevelTracks, findTrackByName } from "../src/live-set/tracks.ts";
import { type AudioClip, rewriteClipXml } from "../src/writers/clips/audioClipFromDonor.ts";
import { replaceClips } from "../src/writers/clips/trackClips.ts";
import { readDonor } from "../src/writers/donors.ts";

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
	const track = findTrackByName(collectTopLevelTracks(xml), trackName, "AudioTrack");
	if (!track) throw new Error(`The set has no track "${trackName}".`);
	const allocId = createIdAllocator(xml);
	const texts = clips.map((clip) => rewriteClipXml(readDonor("audio_clip_template.xml"), clip, allocId));
	return applyEdits(xml, replaceClips(track, texts));
}
