import { statSync } from "node:fs";
import type { IdSource } from "../../live-set/ids.ts";
import { type AudioClip, rewriteClipXml } from "../../writers/clips/audioClipFromDonor.ts";
import { readDonor } from "../../writers/donors.ts";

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
	const file = readFileFacts(planned.path);
	const clip: AudioClip = {
		...planned,
		durationBeats: Math.max(planned.durationBeats, 1),
		fileSize: planned.fileSize || file.size,
		lastModDate: planned.lastModDate || Math.floor(file.mtimeMs / 1000),
		warped: false,
	};
	return rewriteClipXml(readDonor("audio_clip_template.xml"), clip, allocId);
}

/** A file that cannot be looked at may still be found by Live. */
function readFileFacts(path: string): { size: number; mtimeMs: number } {
	try {
		return statSync(path);
	} catch {
		return { size: 0, mtimeMs: 0 };
	}
}
