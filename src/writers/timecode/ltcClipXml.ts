import type { IdSource } from "../../live-set/ids.ts";
import { builtInDonors } from "../builtInDonors.ts";
import { rewriteClipXml } from "../clips/audioClipFromDonor.ts";
import { setValues } from "../donorValues.ts";

export interface LtcClip {
	filePath: string;
	relativePath?: string;
	startBeat: number;
	durationBeats: number;
	/** The length of the WAV file. */
	durationSeconds: number;
	fileSize: number;
	allocId: IdSource;
	name?: string;
}

const SAMPLE_RATE = 48_000;
const COLOR = 9;

/** A clip that plays a timecode file as it is, without the fades that would bend its first edges. */
export function buildLtcAudioClipXml({
	filePath,
	relativePath = "",
	name = "LTC Timecode",
	allocId,
	...clip
}: LtcClip): string {
	const donor = setValues(builtInDonors["audio_clip_template.xml"], {
		Color: COLOR,
		Fade: false,
		IsDefaultFadeIn: false,
		IsDefaultFadeOut: false,
	});
	const file = { path: filePath, relativePath, lastModDate: 0, sampleRate: SAMPLE_RATE };
	return rewriteClipXml(donor, { ...clip, ...file, name, warped: false }, allocId);
}
