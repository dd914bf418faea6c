import {
	framesPerSecondForRate,
	partsToHmsString,
	type SongSlot,
	splitFrames,
} from "../../writers/timecode/slotPlanner.ts";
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

/** Where a section begins: in seconds from the song's start, or by its beat, from 0 or from 1, at a tempo. */
export interface CueSection {
	name?: string | null;
	startSeconds?: number | null;
	startBeat?: number | null;
	localStartBeat?: number | null;
	bpm?: number | string | null;
}

export interface CueSheetInput {
	slot: Pick<SongSlot, "tcStartFrames"> | null;
	/** Without it, the timecode has no end. */
	slotMinutes?: number | null;
	sections: readonly CueSection[] | null;
	frameRate: number;
	cueType?: string;
	cueIdStart?: number;
	fade?: string;
	/** Null or 0 when it is not known. */
	songDurationSeconds?: number | null;
}

export const CUE_CSV_HEADER = ["Timecode", "Label", "CueType", "CueID", "Fade"] as const;
export const DEFAULT_CUE_TYPE = "Lighting";

/**
 * A cue for every section, in order of time and each on a frame of its own. Those that the song's audio or its
 * timecode does not reach are left out, with a warning.
 */
export function buildCueRows(input: CueSheetInput): { rows: CueRow[]; warnings: string[] } {
	const { slot, slotMinutes, sections, frameRate, songDurationSeconds } = input;
	const { cueType = DEFAULT_CUE_TYPE, cueIdStart = 1, fade = "+" } = input;
	const refuse = (warning: string) => ({ rows: [], warnings: [warning] });
	const framesPerSecond = framesPerSecondForRate(frameRate);
	if (framesPerSecond === null) return refuse(`Unsupported frameRate: ${frameRate}`);
	if (!slot || !Number.isInteger(slot.tcStartFrames)) {
		return refuse("Invalid slot: missing integer tcStartFrames");
	}
	if (!sections?.length) return refuse("No sections to export");

	const { cues, warnings } = findCues(sections, songDurationSeconds || Number.POSITIVE_INFINITY);
	const slotFrames = (slotMinutes ?? Number.POSITIVE_INFINITY) * 60 * framesPerSecond;
	const rows: CueRow[] = [];
	for (const { label, seconds } of cues) {
		const frames = slot.tcStartFrames + Math.round(seconds * framesPerSecond);
		const timecodeFrames = Math.max(frames, (rows.at(-1)?.timecodeFrames ?? -1) + 1);
		if (timecodeFrames >= slot.tcStartFrames + slotFrames) {
			const end = `the end of the song's slot (${slotMinutes} min)`;
			warnings.push(`${placeOf(label, seconds)} ${end}, where the next song's timecode begins — skipped`);
			continue;
		}
		const timecode = partsToHmsString(splitFrames(timecodeFrames, framesPerSecond));
		rows.push({ cueId: cueIdStart + rows.length, timecode, timecodeFrames, label, cueType, fade });
	}
	return { rows, warnings };
}

/** In order of time. */
function findCues(sections: readonly CueSection[], songSeconds: number) {
	const warnings: string[] = [];
	const cues = sections.flatMap((section, index) => {
		const label = section.name?.trim() || `Section ${index + 1}`;
		const seconds = sectionStartSeconds(section);
		if (seconds === null) {
			const need = "need startSeconds, or startBeat/localStartBeat + bpm";
			warnings.push(`Section ${index + 1} ("${label}"): cannot resolve start time (${need}) — skipped`);
			return [];
		}
		if (seconds < songSeconds) return [{ label, seconds }];
		const end = `song end (${songSeconds.toFixed(3)}s)`;
		warnings.push(`${placeOf(label, seconds)} ${end} — out of track bounds, skipped`);
		return [];
	});
	return { cues: cues.toSorted((a, b) => a.seconds - b.seconds), warnings };
}

function placeOf(label: string, seconds: number): string {
	return `Section "${label}" at ${seconds.toFixed(3)}s is at/after`;
}

/** Null when the section does not tell it. */
export function sectionStartSeconds(section: CueSection | null): number | null {
	const { startSeconds, startBeat, localStartBeat, bpm } = section ?? {};
	const tempo = Number(bpm);
	const secondsPerBeat = tempo > 0 ? 60 / tempo : Number.NaN;
	const starts = [
		startSeconds ?? Number.NaN,
		(startBeat ?? Number.NaN) * secondsPerBeat,
		((localStartBeat ?? Number.NaN) - 1) * secondsPerBeat,
	];
	const start = starts.find(Number.isFinite);
	return start === undefined ? null : Math.max(0, start);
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
