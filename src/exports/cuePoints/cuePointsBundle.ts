import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { twoDigits } from "../../core/text.ts";
import { renameSafely, writeFileSafely } from "../../services/safeFiles.ts";
import {
	framesPerSecondForRate,
	resolveLightshowSlotPlan,
	type SongSlot,
} from "../../writers/timecode/slotPlanner.ts";
import { readLastExport, removeOutdatedFiles } from "../outdatedFiles.ts";
import type {
	CuePointsManifest,
	CuePointsOptions,
	CuePointsSong,
	CuePointsSongResult,
} from "./cuePointsRecords.ts";
import { buildCueRows, type CueSheetInput, formatCueCsv, formatCueTab } from "./cueSheet.ts";
import { buildImportGuide } from "./importGuide.ts";
import { stripeTimecode } from "./ltcStriper.ts";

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
		const cueFile = join(CUES, cueSheetName(slot, format));
		writeFileSafely(join(outputDir, cueFile), format === "tab" ? formatCueTab(rows) : formatCueCsv(rows));
		result.cueFile = cueFile;
		const songWav = join(SONGS, slot.filename);
		const audio = await deliverAudio(song, join(outputDir, songWav), timing, options);
		if (audio.missing) warnings.push(audio.missing);
		else Object.assign(result, { songWav, ...audio });
		result.ok = true;
	} catch (error) {
		result.error = errorMessage(error);
	}
	return result;
}

/** Gives why there is none, where the cues serve without it. */
async function deliverAudio(
	{ programWavPath, durationSeconds }: CuePointsSong,
	target: string,
	{ slot, slotSeconds, framesPerSecond }: Pick<CueSheetInput, "slot" | "slotSeconds" | "framesPerSecond">,
	{ stripeLtc, ltcChannel: channel }: CuePointsOptions,
): Promise<{ missing?: string; stripeMeta?: object }> {
	if (!programWavPath) return { missing: "no programWavPath — no track audio delivered" };
	if (!stripeLtc) {
		renameSafely(programWavPath, target);
		return {};
	}
	if (durationSeconds <= 0) return { missing: "striping skipped: durationSeconds missing/invalid" };
	const seconds = Math.min(durationSeconds, slotSeconds);
	const timecode = { start: slot.tcStart, fps: framesPerSecond, durationSeconds: seconds, channel };
	try {
		return { stripeMeta: await stripeTimecode(programWavPath, target, timecode) };
	} catch (error) {
		return { missing: `striping failed: ${errorMessage(error)}` };
	}
}

function cueSheetName(
	{ slotIndex, sanitizedSongName, tcStart }: SongSlot,
	format: CuePointsOptions["format"],
): string {
	return `${twoDigits(slotIndex + 1)}_${sanitizedSongName}_${tcStart.filename}.${format}`;
}

function removeLastFiles(
	manifestPath: string,
	outputDir: string,
	slots: readonly SongSlot[],
	{ format }: CuePointsOptions,
): void {
	const last = readLastExport(manifestPath);
	removeOutdatedFiles(
		join(outputDir, CUES),
		// With its folders, in the way of the system that wrote it.
		last.songs.map(({ cueFile }) => String(cueFile).replace(/^CuePoints[\\/]Cues[\\/]/, "")),
		slots.map((slot) => cueSheetName(slot, format)),
	);
	removeOutdatedFiles(
		join(outputDir, SONGS),
		last.slots.map(({ filename }) => filename),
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
