import { existsSync } from "node:fs";
import { isAnalysisFile } from "../../core/text.ts";
import type { IdSource } from "../../live-set/ids.ts";
import { type AudioClipPlan, buildAudioClipXml } from "./audioClipXml.ts";
import { type ClipWriteResult, writeClipsToTrack } from "./clipsOfTrack.ts";

// Waits for a tool that changes one thing in a set: the export joins all its edits.

/**
 * Gives an audio track its clips in place of all that it held. A clip whose file is missing is written with a
 * warning, so that the user can find the file in Live.
 */
export function writeAudioClipsToTrack(
	xml: string,
	trackPath: string,
	plannedClips: readonly AudioClipPlan[],
	allocId: IdSource,
): ClipWriteResult {
	return writeClipsToTrack(xml, trackPath, {
		type: "AudioTrack",
		plans: plannedClips,
		identify: ({ stemId = null }) => ({ stemId }),
		build: (plan, report) => {
			const { path } = plan;
			if (!path) return report("missing_path");
			if (isAnalysisFile(path)) return report("asd_source", { path });
			if (!existsSync(path)) report("source_file_missing_warning", { path });
			return buildAudioClipXml(plan, allocId);
		},
	});
}
