/*
 * Turns a set of songs into a folder of cue sheets and audio, with an import guide and a JSON
 * record. The slot plan comes first, since it gives each song its timecode start and its file
 * names. The songs are then exported one after another, each catching its own write errors into a
 * result that joins the manifest. Only after that are files outside the plan removed and the guide
 * and the record written, so the record holds every result.
 */
import { rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { twoDigits } from "../../core/text.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import {
	framesPerSecondForRate,
	resolveLightshowSlotPlan,
	type SlotPlan,
	type SongSlot,
} from "../../writers/timecode/slotPlanner.ts";
import { type DeskBundle, type DeskFiles, openDeskFiles, tryToWrite } from "../deskFiles.ts";
import { pathOfMix, SONGS_DIR_NAME } from "../songMixes.ts";
import { copyWhole } from "../unfinishedFiles.ts";
import type {
	CuePointsManifest,
	CuePointsOptions,
	CuePointsProject,
	CuePointsSong,
	CuePointsSongResult,
} from "./cuePointsRecords.ts";
import { buildCueRows, formatCueCsv, formatCueTab } from "./cueSheet.ts";
import { buildImportGuide } from "./importGuide.ts";
import { defaultStripeLtc } from "./ltcStriper.ts";

export const CUEPOINTS_BUNDLE_VERSION = 1;

/**
 * File operations take paths relative to this folder, while the paths in a song's result include
 * it.
 */
export const CUEPOINTS: DeskBundle = {
	folder: "CuePoints",
	subfolders: [SONGS_DIR_NAME, "Cues"],
	record: "manifest.json",
};
const IMPORT_GUIDE = "README_CuePoints_Import.txt";

/**
 * Writes what the cue-point tool imports: the songs' audio, and for each a sheet with a cue for every section. A song
 * that fails does not keep the others back.
 */
export async function exportCuePointsBundle(
	{ songs }: CuePointsProject,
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
		backups: [],
	};
	// Without a valid plan nothing is written, and the manifest goes back with the plan's error
	// and no slotPlan.
	if (slotPlan.error) return manifest;
	manifest.slotPlan = slotPlan;
	let files: DeskFiles;
	try {
		files = openDeskFiles(outputDir, CUEPOINTS);
	} catch (error) {
		return { ...manifest, error: `Cannot create output dirs: ${errorMessage(error)}` };
	}
	manifest.backups = files.backups;
	for (const slot of slotPlan.songSlots) {
		const song = songs[slot.slotIndex];
		if (song) manifest.songs.push(await exportSong(song, slot, { outputDir, options, slotPlan, files }));
	}
	// One exported song is enough for the bundle to count as ok. If all fail, the first song's
	// error stands for the bundle; without songs it is null.
	manifest.ok = manifest.songs.some(({ ok }) => ok);
	if (!manifest.ok) manifest.error = manifest.songs[0]?.error ?? null;

	// The paths come from the plan and not from the results, so those of a song that failed just
	// now count as needed too. A sheet in the other format has another extension and does not.
	const songPaths = slotPlan.songSlots.flatMap((slot) => [pathOfMix(slot), pathOfCues(slot, options)]);
	const paths = [IMPORT_GUIDE, ...songPaths];
	files.remove(({ path }) => !paths.some((needed) => files.isSame(needed, path)));
	const guide = buildImportGuide(slotPlan, songs, options);
	await tryToWrite(() => files.write(IMPORT_GUIDE, null, (path) => writeFileSafely(path, guide)));
	await tryToWrite(() => files.writeRecord(JSON.stringify(manifest, null, 2)));
	return manifest;
}

interface Bundling {
	outputDir: string;
	options: CuePointsOptions;
	slotPlan: SlotPlan;
	files: DeskFiles;
}

/**
 * The sheet is written before the audio, so a song whose audio fails can still name its cueFile.
 * Audio that is merely missing adds a warning and leaves the song ok; an exception makes it fail.
 */
async function exportSong(
	song: CuePointsSong,
	slot: SongSlot,
	bundling: Bundling,
): Promise<CuePointsSongResult> {
	const { options, slotPlan, files } = bundling;
	const { frameRate, cueType, fade, format } = options;
	const { slotIndex, songName, tcStart } = slot;
	const { sections, durationSeconds: songDurationSeconds, hasOwnTimecode } = song;
	const timing = { slot, slotMinutes: slotPlan.slotMinutes, frameRate, songDurationSeconds };
	const { rows, warnings } = buildCueRows({ ...timing, sections, cueType, fade });
	if (hasOwnTimecode) warnings.push("brings its own timecode, which the set plays in place of this one");
	// The result holds the same warnings array, so what is pushed later still shows up in it.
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
		const sheet = format === "tab" ? formatCueTab(rows) : formatCueCsv(rows);
		await files.write(pathOfCues(slot, options), slot, (path) => writeFileSafely(path, sheet));
		result.cueFile = join(CUEPOINTS.folder, pathOfCues(slot, options));
		// Whatever is left beside the missing reason, at most stripeMeta, goes into the result.
		const { missing, ...audio } = await deliverAudio(song, slot, bundling);
		if (missing) warnings.push(missing);
		else Object.assign(result, { songWav: join(CUEPOINTS.folder, pathOfMix(slot)), ...audio });
		result.ok = true;
	} catch (error) {
		result.error = errorMessage(error);
	}
	return result;
}

/**
 * A mix that was made in its place stays there; any other is copied. Where its timecode has to be on it and is not,
 * there is no audio.
 */
async function deliverAudio(
	{ programWavPath, durationSeconds }: CuePointsSong,
	slot: SongSlot,
	{ outputDir, options, slotPlan, files }: Bundling,
): Promise<{ missing?: string; stripeMeta?: object }> {
	if (!programWavPath) return { missing: "no programWavPath — no track audio delivered" };
	const { stripeLtc, ltcChannel: channel, frameRate } = options;
	const isInPlace = resolve(programWavPath) === resolve(outputDir, CUEPOINTS.folder, pathOfMix(slot));
	// The mix is already where it belongs, so nothing is written, and the caller still records its
	// path.
	if (isInPlace && !stripeLtc) return {};
	// The negated comparison also catches NaN. It comes before the write, so no unstriped copy is
	// delivered.
	if (stripeLtc && !(durationSeconds > 0)) {
		return { missing: "striping skipped: durationSeconds missing/invalid" };
	}
	return files.write(pathOfMix(slot), slot, async (path) => {
		// This lies outside the inner try, so a failed copy fails the song, whereas failed
		// striping only costs it the audio.
		if (!isInPlace) await copyWhole(programWavPath, path);
		if (!stripeLtc) return {};
		// The timecode runs no longer than the slot: a song of 400 s in a slot of 5 minutes gets
		// 300 s.
		const seconds = Math.min(durationSeconds, (slotPlan.slotMinutes ?? 0) * 60);
		const fps = framesPerSecondForRate(frameRate) ?? frameRate;
		const timecode = { start: slot.tcStart, fps, durationSeconds: seconds, channel };
		try {
			return { stripeMeta: await defaultStripeLtc(path, timecode) };
		} catch (error) {
			// An unstriped or half-striped file must not pass for a finished one, so it goes
			// before the reason is returned.
			rmSync(path, { force: true });
			return { missing: `striping failed: ${errorMessage(error)}` };
		}
	});
}

/** From the bundle's folder, as its record notes it. */
function pathOfCues(
	{ slotIndex, sanitizedSongName, tcStart }: SongSlot,
	{ format }: CuePointsOptions,
): string {
	// Slots count from 0 and file names from 1, so the first sheet begins with "01_"; the format
	// doubles as the extension.
	return `Cues/${twoDigits(slotIndex + 1)}_${sanitizedSongName}_${tcStart.filename}.${format}`;
}
