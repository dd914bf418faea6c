import { rmSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import type { DeskProject } from "../../planning/setlist/deskProject.ts";
import {
	exportLightshowBundleCached,
	LIGHTSHOW_DIR_NAME,
	SONGS_DIR_NAME,
	type TellSong,
} from "../lightshow/lightshowBundle.ts";
import type { LightshowManifest } from "../lightshow/lightshowRecords.ts";
import { MIX_PARAMS_DEFAULT } from "../mixRecords.ts";
import { exportCuePointsBundle } from "./cuePointsBundle.ts";
import type { CuePointsExportResult, CuePointsOptions, CuePointsSong } from "./cuePointsRecords.ts";

/** On the target's own disk, from where the mixes of a show are moved, not copied. */
const MIX_FOLDER = ".gigloom_cp_mix";

/** Mixes every song and hands the mixes over with their cues. Never throws. */
export async function runCuePointsExportFlow(
	project: DeskProject,
	outputDir: string,
	options: CuePointsOptions,
	onSong: TellSong,
): Promise<CuePointsExportResult> {
	const { startTcHms, frameRate, slotMinutesOverride } = options;
	const mixFolder = join(outputDir, MIX_FOLDER);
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
		// An export that was cut off leaves it behind.
		removeFolder(mixFolder);
		const lightshow = await exportLightshowBundleCached(project, mixFolder, mixOptions, onSong);
		if (lightshow.songResults.length === 0) {
			return { ok: false, error: lightshow.error, cuepoints: null, lightshow };
		}
		const songs = buildCuePointsProjectFromMix(project, lightshow, mixFolder);
		const cuepoints = await exportCuePointsBundle(songs, outputDir, options);
		return { ok: cuepoints.ok, error: cuepoints.error, cuepoints, lightshow };
	} catch (error) {
		return { ok: false, error: errorMessage(error), cuepoints: null, lightshow: null };
	} finally {
		removeFolder(mixFolder);
	}
}

function removeFolder(path: string): void {
	try {
		rmSync(path, { recursive: true, force: true });
	} catch {
		// The next export tries again.
	}
}

/** A song that could not be mixed keeps its cues. */
export function buildCuePointsProjectFromMix(
	{ songs }: DeskProject,
	{ songResults }: LightshowManifest,
	mixFolder: string,
): CuePointsSong[] {
	return songs.map(({ id, name, sections, hasOwnTimecode, durationSeconds }, index) => {
		const mix = songResults[index];
		return {
			id,
			name,
			durationSeconds: mix?.mixMeta?.output_duration_seconds ?? durationSeconds,
			sections,
			programWavPath: mix?.ok ? join(mixFolder, LIGHTSHOW_DIR_NAME, SONGS_DIR_NAME, mix.filename) : null,
			hasOwnTimecode,
		};
	});
}
