import type { DeskSong } from "../../planning/setlist/deskProject.ts";
import { partsToHmsString, type SongSlot, splitFrames } from "../../writers/timecode/slotPlanner.ts";
import { csvEscape } from "../csvEscape.ts";

/** One cue of the lighting desk. */
export interface CueRow {
	cueId: number;
	timecode: string;
	/** Since 00:00:00:00. */
	timecodeFrames: number;
	label: string;
	cueType: string;
	/** "+" lets a cue last until the next one. */
	fade: string;
}

export interface CueSheetInput {
	slot: SongSlot;
	slotSeconds: number;
	framesPerSecond: number;
	sections: DeskSong["sections"];
	/** 0 when it is not known. */
	songSeconds: number;
	cueType: string;
	fade: string;
}

export const CUE_CSV_HEADER = ["Timecode", "Label", "CueType", "CueID", "Fade"] as const;

/**
 * A cue for every section, in order of time and each on a frame of its own. Those that the song's audio or its
 * timecode does not reach are left out, with a warning.
 */
export function buildCueRows(input: CueSheetInput): { rows: CueRow[]; warnings: string[] } {
	const { slot, slotSeconds, framesPerSecond, sections, songSeconds, cueType, fade } = input;
	const rows: CueRow[] = [];
	const warnings = sections.length === 0 ? ["No sections to export"] : [];
	const slotEndFrames = slot.tcStartFrames + slotSeconds * framesPerSecond;
	const inOrder = sections
		.map(({ name, startSeconds }, index) => ({
			label: name.trim() || `Section ${index + 1}`,
			seconds: Math.max(0, startSeconds),
		}))
		.sort((a, b) => a.seconds - b.seconds);
	for (const { label, seconds } of inOrder) {
		const frames = slot.tcStartFrames + Math.round(seconds * framesPerSecond);
		const timecodeFrames = Math.max(frames, (rows.at(-1)?.timecodeFrames ?? -1) + 1);
		const place = `Section "${label}" at ${seconds.toFixed(3)}s`;
		if (songSeconds > 0 && seconds >= songSeconds) {
			const end = `song end (${songSeconds.toFixed(3)}s)`;
			warnings.push(`${place} is at/after ${end} — out of track bounds, skipped`);
		} else if (timecodeFrames >= slotEndFrames) {
			const end = `the end of the song's slot (${slotSeconds / 60} min)`;
			warnings.push(`${place} is at/after ${end}, where the next song's timecode begins — skipped`);
		} else {
			const timecode = partsToHmsString(splitFrames(timecodeFrames, framesPerSecond));
			rows.push({ cueId: rows.length + 1, timecode, timecodeFrames, label, cueType, fade });
		}
	}
	return { rows, warnings };
}

export function formatCueCsv(rows: readonly CueRow[]): string {
	return formatRows(rows, ",", csvEscape);
}

export function formatCueTab(rows: readonly CueRow[]): string {
	return formatRows(rows, "\t", (value) => String(value).replace(/[\t\r\n]/g, " "));
}

function formatRows(
	rows: readonly CueRow[],
	separator: string,
	format: (value: string | number) => string,
): string {
	const cues = rows.map(({ timecode, label, cueType, cueId, fade }) => [
		timecode,
		label,
		cueType,
		cueId,
		fade,
	]);
	return [CUE_CSV_HEADER, ...cues].map((row) => `${row.map(format).join(separator)}\r\n`).join("");
}
