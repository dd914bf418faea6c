import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import type { LightshowManifest } from "../lightshow/lightshowRecords.ts";
import { cachingMixStem } from "../mixCache.ts";
import { MIX_PARAMS_DEFAULT } from "../mixRecords.ts";
import { mixSongs, type TellSong } from "../songMixes.ts";
import { CUEPOINTS, exportCuePointsBundle } from "./cuePointsBundle.ts";
import type { CuePointsExportResult, CuePointsOptions, CuePointsProject } from "./cuePointsRecords.ts";

/** Mixes every song where the operator gets it, and adds the cues. Never throws. */
export async function runCuePointsExportFlow(
	project: DeskProject,
	outputDir: string,
	options: CuePointsOptions,
	onSong: TellSong,
): Promise<CuePointsExportResult> {
	const { startTcHms, frameRate, slotMinutesOverride } = options;
	const mixOptions = {
		startTcHms,
		frameRate,
		slotMinutesOverride,
		targetSampleRate: options.sampleRate,
		targetBitDepth: options.bitDepth,
		targetPeakDbfs: MIX_PARAMS_DEFAULT.peakDbfs,
		gigloomVersion: null,
	};
	try {
		const lightshow = await mixSongs(project, outputDir, CUEPOINTS, mixOptions, {
			mixStem: cachingMixStem,
			onSong,
		});
		if (lightshow.songResults.length === 0) {
			return { ok: false, error: lightshow.error, cuepoints: null, lightshow };
		}
		const mixed = buildCuePointsProjectFromMix(project, lightshow);
		const cuepoints = await exportCuePointsBundle(mixed, outputDir, options);
		return { ok: cuepoints.ok, error: cuepoints.error, cuepoints, lightshow };
	} catch (error) {
		return { ok: false, error: errorMessage(error), cuepoints: null, lightshow: null };
	}
}

/** A song that could not be mixed keeps its cues. */
function buildCuePointsProjectFromMix(
	{ songs }: DeskProject,
	{ songsDir, songResults }: LightshowManifest,
): CuePointsProject {
	const mixed = songs.map(({ id, name, sections, hasOwnTimecode, durationSeconds }, index) => {
		const mix = songResults[index];
		return {
			id,
			name,
			durationSeconds: mix?.mixMeta?.output_duration_seconds ?? durationSeconds,
			sections,
			programWavPath: mix?.ok && songsDir ? join(songsDir, mix.filename) : null,
			hasOwnTimecode,
		};
	});
	return { songs: mixed };
}
