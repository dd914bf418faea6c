import { statSync } from "node:fs";
import type { IdSource } from "../live-set/ids.ts";
import { type AudioClip, audioClipFromDonor } from "./audioClipFromDonor.ts";
import { readDonor } from "./donors.ts";

/** A clip to write; what the plan does not know of the file (0) is read from the disk. */
export interface AudioClipPlan extends Omit<AudioClip, "warped" | "lastModDate"> {
	stemId?: string | null;
	lastModDate?: number;
}

/** An unwarped clip of at least one beat. Throws for a plan without a name or a file. */
export function buildAudioClipXml(planned: AudioClipPlan, allocId: IdSource): string {
	if (!planned.name || !planned.path) {
		throw new Error("buildAudioClipXml: missing required planned fields (name, path)");
	}
	const file = statSync(planned.path, { throwIfNoEntry: false });
	const clip: AudioClip = {
		...planned,
		durationBeats: Math.max(planned.durationBeats, 1),
		fileSize: planned.fileSize || (file?.size ?? 0),
		lastModDate: planned.lastModDate || Math.floor((file?.mtimeMs ?? 0) / 1000),
		warped: false,
	};
	return audioClipFromDonor(readDonor("audio_clip_template.xml"), clip, allocId);
}
