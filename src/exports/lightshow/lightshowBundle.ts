import { existsSync, mkdirSync } from "node:fs";
import { basename, join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import { tell, wordMessage } from "../../core/messages.ts";
import type { DeskProject, DeskSong } from "../../planning/setlist/deskProject.ts";
import { getLanguage } from "../../services/language.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import {
	resolveLightshowSlotPlan,
	type SlotPlan,
	type SongSlot,
} from "../../writers/timecode/slotPlanner.ts";
import { cachingMixStem } from "../mixCache.ts";
import { readLastExport, removeOutdatedFiles } from "../outdatedFiles.ts";
import { buildInfoCsv, buildInfoJson, buildInfoTxt } from "./lightshowInfo.ts";
import type {
	LightshowManifest,
	LightshowOptions,
	LightshowSongResult,
	SkipReason,
} from "./lightshowRecords.ts";

export const LIGHTSHOW_DIR_NAME = "Lightshow";
export const SONGS_DIR_NAME = "Songs";

/** Told before each song is mixed, with its number from 1. */
export type TellSong = (number: number) => void;

/**
 * Writes one mix for each song, named after the timecode at which the song's slot starts, and lists them. A song
 * that fails does not keep the others back.
 */
export async function exportLightshowBundleCached(
	{ songs }: DeskProject,
	outputDir: string,
	options: LightshowOptions,
	onSong: TellSong,
): Promise<LightshowManifest> {
	const { startTcHms, frameRate, slotMinutesOverride } = options;
	const timecode = { startTcHms, frameRate, slotMinutesOverride };
	const slotPlan = resolveLightshowSlotPlan(songs.length, { ...timecode, songs });
	const { warnings, error } = slotPlan;
	const manifest: LightshowManifest = {
		ok: false,
		outputDir,
		songsDir: null,
		infoFiles: null,
		slotPlan,
		songResults: [],
		warnings,
		error,
	};
	if (error) return manifest;
	const songsDir = join(outputDir, LIGHTSHOW_DIR_NAME, SONGS_DIR_NAME);
	manifest.songsDir = songsDir;
	try {
		mkdirSync(songsDir, { recursive: true });
	} catch (error) {
		return { ...manifest, error: `Failed to create output directories: ${errorMessage(error)}` };
	}
	const { songResults } = manifest;
	for (const slot of slotPlan.songSlots) {
		onSong(slot.slotIndex + 1);
		const song = songs[slot.slotIndex];
		if (song) songResults.push(await exportSong(song, slot, songsDir, options));
	}
	manifest.warnings = [...warnings, ...songResults.flatMap((song) => song.warnings)];
	try {
		manifest.infoFiles = replaceInfoFiles(manifest, slotPlan, options);
	} catch (error) {
		return { ...manifest, error: `Failed to write info files: ${errorMessage(error)}` };
	}
	const count = (status: LightshowSongResult["status"]) =>
		songResults.filter((song) => song.status === status).length;
	const summary = { exported: count("exported"), skipped: count("skipped"), failed: count("failed") };
	const failure = `${summary.failed} Song(s) konnten nicht exportiert werden — siehe Liste/Info-Datei.`;
	const ok = summary.failed === 0;
	return { ...manifest, ok, summary, error: ok ? null : failure };
}

async function exportSong(
	{ stems, hasOwnTimecode }: DeskSong,
	slot: SongSlot,
	songsDir: string,
	options: LightshowOptions,
): Promise<LightshowSongResult> {
	const { songName, filename } = slot;
	const warnings: string[] = [];
	if (hasOwnTimecode) {
		warnings.push(`„${songName}" bringt eigenen Timecode mit: Im Set läuft dieser, nicht der des Slots.`);
	}
	const relativePath = join(SONGS_DIR_NAME, filename);
	const result = { ...slot, relativePath, warnings, ok: false, mixMeta: null, error: null, hasOwnTimecode };
	const paths = stems.filter(({ category }) => category === "song").map(({ path }) => path);
	if (paths.length === 0) {
		const skipReason = whySkipped(stems);
		warnings.push(`Übersprungen: „${songName}" ${SKIPPED[skipReason]}`);
		return { ...result, status: "skipped", skipReason };
	}
	try {
		const missing = paths.filter((path) => !existsSync(path)).map((path) => basename(path));
		if (missing.length > 0) throw new Error(explainMissing(missing));
		const mixMeta = await cachingMixStem(paths, join(songsDir, filename), options);
		const { limiter_engaged, limiter_gain_linear = 1 } = mixMeta;
		if (limiter_engaged) {
			warnings.push(`Limiter engaged on "${songName}" (gain ${limiter_gain_linear.toFixed(3)}).`);
		}
		return { ...result, ok: true, status: "exported", mixMeta };
	} catch (error) {
		return { ...result, status: "failed", error: errorMessage(error) };
	}
}

function explainMissing(files: readonly string[]): string {
	return wordMessage(tell("source_missing", { file: files.join(", ") }), getLanguage());
}

/** The old ones still know which songs went with them. */
function replaceInfoFiles(
	{ outputDir, songResults, warnings }: LightshowManifest,
	slotPlan: SlotPlan,
	options: LightshowOptions,
): LightshowManifest["infoFiles"] {
	const folder = join(outputDir, LIGHTSHOW_DIR_NAME);
	const [txt, json, csv] = [join(folder, "info.txt"), join(folder, "info.json"), join(folder, "info.csv")];
	removeOutdatedFiles(
		join(folder, SONGS_DIR_NAME),
		readLastExport(json).slots.map(({ filename }) => filename),
		slotPlan.songSlots.map(({ filename }) => filename),
	);
	const about = { ...options, nowIso: nowIso(), warnings };
	writeFileSafely(txt, buildInfoTxt(slotPlan, songResults, about));
	writeFileSafely(json, buildInfoJson(slotPlan, songResults, about));
	writeFileSafely(csv, buildInfoCsv(songResults));
	return { txt, json, csv };
}

const SKIPPED: Record<SkipReason, string> = {
	no_musical_stems: "hat nur technische Spuren (Click/Cue/LTC/Guide) — nichts zu rendern.",
	silent_stems: "hat keine Spur, die klingt — nichts zu rendern.",
	empty_slot: "ist ein leerer Slot (keine Stems).",
};

function whySkipped(stems: DeskSong["stems"]): SkipReason {
	if (stems.length === 0) return "empty_slot";
	return stems.some(({ category }) => category === "silent") ? "silent_stems" : "no_musical_stems";
}
