import { rmSync } from "node:fs";
import { join, relative } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { twoDigits } from "../../core/text.ts";
import { makeFolder } from "../../import/projectFs.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import {
	framesPerSecondForRate,
	resolveLightshowSlotPlan,
	type SongSlot,
} from "../../writers/timecode/slotPlanner.ts";
import { readLastExport, removeOutdatedFiles, writeSideFile } from "../outdatedFiles.ts";
import type { DeskBundle } from "../songMixes.ts";
import type {
	CuePointsManifest,
	CuePointsOptions,
	CuePointsSong,
	CuePointsSongResult,
} from "./cuePointsRecords.ts";
import { buildCueRows, type CueSheetInput, formatCueCsv, formatCueTab } from "./cueSheet.ts";
import { buildImportGuide } from "./importGuide.ts";
import { defaultStripeLtc } from "./ltcStriper.ts";

export const CUEPOINTS_BUNDLE_VERSION = 1;

export const CUEPOINTS: DeskBundle = { folder: "CuePoints", record: "manifest.json" };

const CUES = join(CUEPOINTS.folder, "Cues");

/**
 * Writes what the cue-point tool imports beside the songs' audio: for each a sheet with a cue for every section. A
 * song that fails does not keep the others back.
 */
export async function exportCuePointsBundle(
	songs: readonly CuePointsSong[],
	outputDir: string,
	options: CuePointsOptions,
): Promise<CuePointsManifest> {
	const { startTcHms, frameRate, slotMinutesOverride } = options;
	const slotPlan = resolveLightshowSlotPlan(songs.length, {
		startTcHms,
		frameRate,
		slotMinutesOverride,
		songs,
	});
	const manifest: CuePointsManifest = {
		bundleVersion: CUEPOINTS_BUNDLE_VERSION,
		createdAt: nowIso(),
		options,
		ok: false,
		error: slotPlan.error,
		outputDir,
		songs: [],
		warnings: slotPlan.warnings,
	};
	if (slotPlan.error) return manifest;
	manifest.slotPlan = slotPlan;
	try {
		makeFolder(join(outputDir, CUES));
	} catch (error) {
		return { ...manifest, error: `Cannot create output dirs: ${errorMessage(error)}` };
	}
	const slotSeconds = (slotPlan.slotMinutes ?? 0) * 60;
	for (const slot of slotPlan.songSlots) {
		const song = songs[slot.slotIndex];
		if (song) manifest.songs.push(await exportSong(song, slot, slotSeconds, outputDir, options));
	}
	manifest.ok = manifest.songs.some(({ ok }) => ok);
	if (!manifest.ok) manifest.error = manifest.songs[0]?.error ?? null;

	const manifestPath = join(outputDir, CUEPOINTS.folder, CUEPOINTS.record);
	removeOutdatedFiles(
		join(outputDir, CUES),
		// With its folders, in the way of the system that wrote it.
		readLastExport(manifestPath).songs.map(({ cueFile }) =>
			String(cueFile).replace(/^CuePoints[\\/]Cues[\\/]/, ""),
		),
		slotPlan.songSlots.map((slot) => cueSheetName(slot, options.format)),
	);
	const guidePath = join(outputDir, CUEPOINTS.folder, "README_CuePoints_Import.txt");
	writeSideFile(guidePath, buildImportGuide(slotPlan, songs, options));
	writeSideFile(manifestPath, JSON.stringify(manifest, null, 2));
	return manifest;
}

async function exportSong(
	song: CuePointsSong,
	slot: SongSlot,
	slotSeconds: number,
	outputDir: string,
	options: CuePointsOptions,
): Promise<CuePointsSongResult> {
	const { frameRate, cueType, fade, format } = options;
	const { slotIndex, songName, tcStart } = slot;
	const { sections, durationSeconds: songSeconds, hasOwnTimecode } = song;
	const framesPerSecond = framesPerSecondForRate(frameRate) ?? frameRate;
	const timing = { slot, slotSeconds, framesPerSecond, songSeconds };
	const { rows, warnings } = buildCueRows({ ...timing, sections, cueType, fade });
	if (hasOwnTimecode) warnings.push("brings its own timecode, which the set plays in place of this one");
	const result: CuePointsSongResult = {
		slotIndex,
		songName,
		tcStart,
		cueFile: null,
		cueCount: rows.length,
		songWav: null,
		trackOffsetTc: tcStart.hms,
		frameRate,
		ok: false,
		warnings,
		error: null,
	};
	try {
		const { missing, ...audio } = await finishAudio(song, timing, options);
		if (missing) warnings.push(missing);
		else Object.assign(result, { songWav: relative(outputDir, song.programWavPath ?? ""), ...audio });
		const cueFile = join(CUES, cueSheetName(slot, format));
		writeFileSafely(join(outputDir, cueFile), format === "tab" ? formatCueTab(rows) : formatCueCsv(rows));
		result.cueFile = cueFile;
		result.ok = true;
	} catch (error) {
		result.error = errorMessage(error);
	}
	return result;
}

/** The mix is where it belongs. Where its timecode has to be on it and is not, there is no audio. */
async function finishAudio(
	{ programWavPath, durationSeconds }: CuePointsSong,
	{ slot, slotSeconds, framesPerSecond }: Pick<CueSheetInput, "slot" | "slotSeconds" | "framesPerSecond">,
	{ stripeLtc, ltcChannel: channel }: CuePointsOptions,
): Promise<{ missing?: string; stripeMeta?: object }> {
	if (!programWavPath) return { missing: "no programWavPath — no track audio delivered" };
	if (!stripeLtc) return {};
	if (durationSeconds <= 0) return { missing: "striping skipped: durationSeconds missing/invalid" };
	const seconds = Math.min(durationSeconds, slotSeconds);
	const timecode = { start: slot.tcStart, fps: framesPerSecond, durationSeconds: seconds, channel };
	try {
		return { stripeMeta: await defaultStripeLtc(programWavPath, timecode) };
	} catch (error) {
		rmSync(programWavPath, { force: true });
		return { missing: `striping failed: ${errorMessage(error)}` };
	}
}

function cueSheetName(
	{ slotIndex, sanitizedSongName, tcStart }: SongSlot,
	format: CuePointsOptions["format"],
): string {
	return `${twoDigits(slotIndex + 1)}_${sanitizedSongName}_${tcStart.filename}.${format}`;
}
