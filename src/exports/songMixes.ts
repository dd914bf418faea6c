import { existsSync } from "node:fs";
import { basename, join } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { messageOfError, tell, wordNotes } from "../core/messages.ts";
import { isCutOff } from "../import/audio/openRecording.ts";
import type { DeskProject, DeskSong } from "../planning/setlist/deskProject.ts";
import { resolveLightshowSlotPlan, type SongSlot } from "../writers/timecode/slotPlanner.ts";
import { UnreadableStems } from "./audioScript.ts";
import { type DeskBundle, type DeskFiles, openDeskFiles } from "./deskFiles.ts";
import type {
	LightshowManifest,
	LightshowOptions,
	LightshowSongResult,
	SkipReason,
} from "./lightshow/lightshowRecords.ts";
import type { MixMeta } from "./mixRecords.ts";
import type { MixOptions } from "./stemMixer.ts";

export const SONGS_DIR_NAME = "Songs";

/** Told before each song is mixed, with its number from 1. */
export type TellSong = (number: number) => void;

/** What an export of mixes needs from its caller. */
export interface MixingDependencies {
	/** Rejects with the reason when there is no mix. */
	mixStem(stemPaths: readonly string[], outputPath: string, options: MixOptions): Promise<MixMeta>;
	onSong: TellSong;
}

/** What a song's mix is made with. */
interface Mixing extends Pick<MixingDependencies, "mixStem"> {
	options: LightshowOptions;
	files: DeskFiles;
}

/**
 * Writes one mix for each song, named after the timecode at which the song's slot starts. Then the file goes that
 * the last export left in this slot, so that a show needs no room for a second one. A song that fails does not
 * keep the others back.
 */
export async function mixSongs(
	{ songs }: DeskProject,
	outputDir: string,
	bundle: DeskBundle,
	options: LightshowOptions,
	{ mixStem, onSong }: MixingDependencies,
): Promise<LightshowManifest> {
	const { startTcHms, frameRate, slotMinutesOverride } = options;
	const timecode = { startTcHms, frameRate, slotMinutesOverride };
	const slotPlan = resolveLightshowSlotPlan(songs.length, { ...timecode, songs });
	const { songSlots, warnings, error } = slotPlan;
	const songResults: LightshowSongResult[] = [];
	const nothing = { ok: false, songsDir: null, infoFiles: null, backups: [] };
	const manifest = { ...nothing, outputDir, slotPlan, songResults, warnings };
	if (error) return { ...manifest, error };
	const songsDir = join(outputDir, bundle.folder, SONGS_DIR_NAME);
	let files: DeskFiles;
	try {
		files = openDeskFiles(outputDir, bundle);
	} catch (error) {
		const reason = `Failed to create output directories: ${errorMessage(error)}`;
		return { ...manifest, songsDir, error: reason };
	}
	const paths = songSlots.map(pathOfMix);
	const isOutdated = (path: string) =>
		path.startsWith(`${SONGS_DIR_NAME}/`) && !paths.some((needed) => files.isSame(needed, path));
	for (const slot of songSlots) {
		const song = songs[slot.slotIndex];
		if (!song) continue;
		onSong(slot.slotIndex + 1);
		const result = await mixSong(song, slot, { mixStem, options, files });
		songResults.push(result);
		files.remove(({ path, slotIndex, songId }) => {
			if (slotIndex === slot.slotIndex && isOutdated(path)) return true;
			// A song that fails keeps its own mix from before, but none that another song had.
			const isOwn = result.status !== "skipped" && songId === slot.songId;
			return path === pathOfMix(slot) && !isOwn;
		});
	}
	files.remove(({ path }) => isOutdated(path));
	const allWarnings = [...warnings, ...songResults.flatMap((song) => song.warnings)];
	const { backups } = files;
	return { ...manifest, ...summarize(songResults), songsDir, warnings: allWarnings, backups };
}

/** From the bundle's folder, as its record notes it. */
export function pathOfMix({ filename }: Pick<SongSlot, "filename">): string {
	return `${SONGS_DIR_NAME}/${filename}`;
}

function summarize(songs: readonly LightshowSongResult[]) {
	const count = (status: LightshowSongResult["status"]) =>
		songs.filter((song) => song.status === status).length;
	const summary = { exported: count("exported"), skipped: count("skipped"), failed: count("failed") };
	const failure = `${summary.failed} Song(s) konnten nicht exportiert werden — siehe Liste/Info-Datei.`;
	const ok = summary.failed === 0;
	return { ok, summary, error: ok ? null : failure };
}

async function mixSong(
	{ stems, hasOwnTimecode }: DeskSong,
	slot: SongSlot,
	mixing: Mixing,
): Promise<LightshowSongResult> {
	const { songName, filename } = slot;
	const warnings: string[] = [];
	if (hasOwnTimecode) {
		warnings.push(`„${songName}" bringt eigenen Timecode mit: Im Set läuft dieser, nicht der des Slots.`);
	}
	const relativePath = join(SONGS_DIR_NAME, filename);
	const result = { ...slot, relativePath, warnings, ok: false, error: null, hasOwnTimecode };
	const paths = filterPlayableStems(stems);
	if (paths.length === 0) {
		const skipReason = whySkipped(stems);
		warnings.push(`Übersprungen: „${songName}" ${SKIPPED[skipReason]}`);
		return { ...result, status: "skipped", skipReason, mixMeta: null, faults: [] };
	}
	const { mixMeta, faults } = await mixReadableStems(paths, slot, mixing);
	if (!mixMeta) {
		return { ...result, status: "failed", mixMeta, faults, error: wordNotes(faults, "de").join("; ") };
	}
	const ofSong = faults.map(({ code, values }) => ({ code, values: { ...values, song: songName } }));
	warnings.push(...wordNotes(ofSong, "de"));
	const { limiter_engaged, limiter_gain_linear = 1 } = mixMeta;
	if (limiter_engaged) {
		warnings.push(`Limiter engaged on "${songName}" (gain ${limiter_gain_linear.toFixed(3)}).`);
	}
	return { ...result, ok: true, status: "exported", mixMeta, faults };
}

/** The files that a song's mix includes. */
function filterPlayableStems(stems: DeskSong["stems"]): string[] {
	return stems.filter(({ category }) => category === "song").map(({ path }) => path);
}

/** A stem that is gone or damaged does not cost the song all others. */
async function mixReadableStems(
	paths: readonly string[],
	slot: SongSlot,
	mixing: Mixing,
): Promise<Pick<LightshowSongResult, "mixMeta" | "faults">> {
	if (paths.length === 0) return { mixMeta: null, faults: [] };
	const { mixStem, options, files } = mixing;
	try {
		const mixMeta = await files.write(pathOfMix(slot), slot, (path) => mixStem(paths, path, options));
		const cutOff = paths.filter((path, place) => mixMeta.stems?.[place]?.cut_off || isCutOff(path));
		return { mixMeta, faults: cutOff.map((path) => tell("stem_truncated", { file: basename(path) })) };
	} catch (error) {
		if (!(error instanceof UnreadableStems)) {
			return { mixMeta: null, faults: [messageOfError(errorMessage(error), "desk_failed")] };
		}
		const isUnreadable = (_: string, place: number) => error.places.includes(place);
		const others = paths.filter((path, place) => !isUnreadable(path, place));
		const { mixMeta, faults } = await mixReadableStems(others, slot, mixing);
		return { mixMeta, faults: [...paths.filter(isUnreadable).map(tellOfUnreadable), ...faults] };
	}
}

function tellOfUnreadable(path: string) {
	return tell(existsSync(path) ? "source_unreadable" : "source_missing", { file: basename(path) });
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
