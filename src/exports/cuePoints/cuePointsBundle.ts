import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { renameSafely, writeFileSafely } from "../../services/safeFiles.ts";
import {
	framesPerSecondForRate,
	resolveLightshowSlotPlan,
	type SongSlot,
} from "../../writers/timecode/slotPlanner.ts";
import { readLastSongs, removeOutdatedFiles } from "../outdatedFiles.ts";
import type {
	CuePointsManifest,
	CuePointsOptions,
	CuePointsSong,
	CuePointsSongResult,
} from "./cuePointsRecords.ts";
import { buildCueRows, formatCueCsv, formatCueTab } from "./cueSheet.ts";
import { buildImportGuide } from "./importGuide.ts";
import { stripeLtc } from "./ltcStriper.ts";

export const CUEPOINTS_BUNDLE_VERSION = 1;

const FOLDER = "CuePoints";
const CUES = join(FOLDER, "Cues");
const SONGS = join(FOLDER, "Songs");

/**
 * Writes what the cue-point tool imports: for each song its audio, which is moved there, and a sheet with a cue for
 * every section. A song that fails does not keep the others back.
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
		for (const folder of [CUES, SONGS]) mkdirSync(join(outputDir, folder), { recursive: true });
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

	const manifestPath = join(outputDir, FOLDER, "manifest.json");
	removeLastFiles(manifestPath, outputDir, slotPlan.songSlots, options);
	const guidePath = join(outputDir, FOLDER, "README_CuePoints_Import.txt");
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
	const { sections, durationSeconds, hasOwnTimecode, programWavPath } = song;
	const fps = framesPerSecondForRate(frameRate) ?? frameRate;
	const sheet = { slot, slotSeconds, framesPerSecond: fps, songSeconds: durationSeconds, cueType, fade };
	const { rows, warnings } = buildCueRows({ ...sheet, sections });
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
		const cueFile = join(CUES, cueSheetName(slot, format));
		writeFileSafely(join(outputDir, cueFile), format === "tab" ? formatCueTab(rows) : formatCueCsv(rows));
		result.cueFile = cueFile;
		const songWav = join(SONGS, slot.filename);
		const target = join(outputDir, songWav);
		if (!programWavPath) {
			warnings.push("no programWavPath — no track audio delivered");
		} else if (!options.stripeLtc) {
			renameSafely(programWavPath, target);
			result.songWav = songWav;
		} else if (durationSeconds > 0) {
			const seconds = Math.min(durationSeconds, slotSeconds);
			const timecode = { start: tcStart, fps, durationSeconds: seconds, channel: options.ltcChannel };
			try {
				result.stripeMeta = await stripeLtc(programWavPath, target, timecode);
				result.songWav = songWav;
			} catch (error) {
				warnings.push(`striping failed: ${errorMessage(error)}`);
			}
		} else {
			warnings.push("striping skipped: durationSeconds missing/invalid");
		}
		result.ok = true;
	} catch (error) {
		result.error = errorMessage(error);
	}
	return result;
}

function cueSheetName(
	{ slotIndex, sanitizedSongName, tcStart }: SongSlot,
	format: CuePointsOptions["format"],
): string {
	return `${String(slotIndex + 1).padStart(2, "0")}_${sanitizedSongName}_${tcStart.filename}.${format}`;
}

function removeLastFiles(
	manifestPath: string,
	outputDir: string,
	slots: readonly SongSlot[],
	{ format }: CuePointsOptions,
): void {
	const lastSongs = readLastSongs(manifestPath);
	// The record names its files with their folders, in the way of the system that wrote it.
	const nameOf = (file: unknown) => String(file).replace(/^CuePoints[\\/](Cues|Songs)[\\/]/, "");
	removeOutdatedFiles(
		join(outputDir, CUES),
		lastSongs.map(({ cueFile }) => nameOf(cueFile)),
		slots.map((slot) => cueSheetName(slot, format)),
	);
	removeOutdatedFiles(
		join(outputDir, SONGS),
		lastSongs.map(({ songWav }) => nameOf(songWav)),
		slots.map(({ filename }) => filename),
	);
}

/** The cues and the audio serve without it. */
function writeSideFile(path: string, text: string): void {
	try {
		writeFileSafely(path, text);
	} catch {
		// The operator still has all that the tool imports.
	}
}
