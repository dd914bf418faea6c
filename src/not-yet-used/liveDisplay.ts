import { framesPerSecondForRate, type SmpteParts, splitFrames } from "../writers/timecode/slotPlanner.ts";

// Waits for a display of what Live plays.

/** "03.02.01", the way Live writes a position. */
export function formatBarBeat(bar: number | string, beat: number | string): string {
	return `${String(bar).padStart(2, "0")}.${String(beat).padStart(2, "0")}.01`;
}

/** Null for a frame rate that is not supported and for what is no position. */
export function framesToSmpteParts(frames: number, frameRate: number): SmpteParts | null {
	const framesPerSecond = framesPerSecondForRate(frameRate);
	if (framesPerSecond === null || !Number.isInteger(frames) || frames < 0) return null;
	return splitFrames(frames, framesPerSecond);
}

/** What `dbToLiveVolume` makes of decibels, back in decibels. */
export function liveVolumeToDb(volume: number): number {
	return volume > 0 ? 20 * Math.log10(volume) : Number.NEGATIVE_INFINITY;
}
