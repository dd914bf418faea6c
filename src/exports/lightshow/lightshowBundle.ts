import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../core/errorMessage.ts";
import { nowIso } from "../../core/ids.ts";
import type { DeskProject, DeskSong } from "../../planning/setlist/deskProject.ts";
import { writeFileSafely } from "../../services/safeFiles.ts";
import { resolveLightshowSlotPlan, type SongSlot } from "../../writers/timecode/slotPlanner.ts";
import { cachingMixStem } from "../mixCache.ts";
import { readLastSongs, removeOutdatedFiles } from "../outdatedFiles.ts";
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
	const { startTcHms, frameRate, slotMinutesOverride, ...audio } = options;
	const slotPlan = resolveLightshowSlotPlan(songs.length, {
		startTcHms,
		frameRate,
		slotMinutesOverride,
		songs,
	});
	const { warnings, error } = slotPlan;
	const bundle = { outputDir, songsDir: null, infoFiles: null, slotPlan, songResults: [], warnings };
	if (error) return { ok: false, ...bundle, error };

	const folder = join(outputDir, LIGHTSHOW_DIR_NAME);
	const songsDir = join(folder, SONGS_DIR_NAME);
	try {
		mkdirSync(songsDir, { recursive: true });
	} catch (error) {
		const reason = `Failed to create output directories: ${errorMessage(error)}`;
		return { ok: false, ...bundle, songsDir, error: reason };
	}
	const songResults: LightshowSongResult[] = [];
	for (const slot of slotPlan.songSlots) {
		onSong(slot.slotIndex + 1);
		const song = songs[slot.slotIndex];
		if (song) songResults.push(await exportSong(song, slot, songsDir, options));
	}
	const all = [...warnings, ...songResults.flatMap((song) => song.warnings)];
	const result = { ...bundle, songsDir, songResults, warnings: all };
	const infoFiles = {
		txt: join(folder, "info.txt"),
		json: join(folder, "info.json"),
		csv: join(folder, "info.csv"),
	};
	removeOutdatedFiles(
		songsDir,
		readLastSongs(infoFiles.json).map(({ filename }) => filename),
		slotPlan.songSlots.map(({ filename }) => filename),
	);
	try {
		const meta = { nowIso: nowIso(), ...audio, warnings: all };
		writeFileSafely(infoFiles.txt, buildInfoTxt(slotPlan, songResults, meta));
		writeFileSafely(infoFiles.json, buildInfoJson(slotPlan, songResults, meta));
		writeFileSafely(infoFiles.csv, buildInfoCsv(songResults));
	} catch (error) {
		return { ok: false, ...result, error: `Failed to write info files: ${errorMessage(error)}` };
	}
	const count = (status: LightshowSongResult["status"]) =>
		songResults.filter((song) => song.status === status).length;
	const summary = { exported: count("exported"), skipped: count("skipped"), failed: count("failed") };
	const failure = `${summary.failed} Song(s) konnten nicht exportiert werden — siehe Liste/Info-Datei.`;
	const ok = summary.failed === 0;
	return { ok, ...result, infoFiles, summary, error: ok ? null : failure };
}

async function exportSong(
	{ stems, hasOwnTimecode }: DeskSong,
	slot: SongSlot,
	songsDir: string,
	options: LightshowOptions,
): Promise<LightshowSongResult> {
	const { songName, filename } = slot;
	const result = {
		...slot,
		relativePath: join(SONGS_DIR_NAME, filename),
		warnings: hasOwnTimecode
			? [`„${songName}" bringt eigenen Timecode mit: Im Set läuft dieser, nicht der des Slots.`]
			: [],
		ok: false,
		mixMeta: null,
		error: null,
		hasOwnTimecode,
	};
	const paths = stems.filter(({ category }) => category === "song").map(({ path }) => path);
	if (paths.length === 0) {
		const skipReason = whySkipped(stems);
		const warning = `Übersprungen: „${songName}" ${SKIPPED[skipReason]}`;
		return { ...result, status: "skipped", skipReason, warnings: [...result.warnings, warning] };
	}
	try {
		const mixMeta = await cachingMixStem(paths, join(songsDir, filename), options);
		const { limiter_engaged, limiter_gain_linear = 1 } = mixMeta;
		if (limiter_engaged) {
			const gain = limiter_gain_linear.toFixed(3);
			result.warnings.push(`Limiter engaged on "${songName}" (gain ${gain}).`);
		}
		return { ...result, ok: true, status: "exported", mixMeta };
	} catch (error) {
		return { ...result, status: "failed", error: errorMessage(error) };
	}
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
