import { twoDigits } from "../../core/text.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";

/** "3:42", "1:02:05" */
export function fmtDuration(seconds: number): string {
	const whole = Math.max(0, Math.round(seconds) || 0);
	const hours = Math.floor(whole / 3600);
	const minutes = Math.floor((whole % 3600) / 60);
	const parts = hours > 0 ? [hours, twoDigits(minutes)] : [minutes];
	return [...parts, twoDigits(whole % 60)].join(":");
}

/**
 * Reads "3:42", "1:02:05", "3.42" as number pads have it, and plain seconds; an empty entry is 0. Null when it is no
 * duration, or none yet: "3" and "3:4" were to be "3:42".
 */
export function parseDurationInput(entry: string): number | null {
	if (/(^|[:.,])\d$/.test(entry.trim())) return null;
	const parts = entry.split(/[:.,]/).map((part) => Number(part));
	if (parts.some((part) => !(part >= 0 && part < Number.POSITIVE_INFINITY))) return null;
	return parts.reduce((seconds, part) => seconds * 60 + part, 0);
}

export function totalDuration(songs: readonly SetlistSong[]): number {
	return songs.reduce((total, song) => total + (song.durationSeconds || 0), 0);
}
