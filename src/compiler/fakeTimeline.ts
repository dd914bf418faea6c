import type { TimelineSong } from "../planning/setlistTimeline.ts";
import type { StageRefusal } from "./compileStage.ts";

type SongSpan = Pick<TimelineSong, "startBeat" | "durationBeats" | "durationSeconds">;

interface SongSpans {
	readonly songs: readonly SongSpan[];
}

const LEAST_SONGS = 4;

/** Clips and automation by such a timeline would stand at the wrong places. */
export function refuseFakeTimeline(timeline: SongSpans): StageRefusal | null {
	const report = detectFakeTimeline(timeline);
	const isFake = report.fake127TimelineDetected || report.fake128SpacingDetected;
	return isFake ? { failureCode: "failed_low_confidence_timeline", report } : null;
}

/**
 * Whether a timeline's lengths were made up: several songs without a measured length, all equally long.
 * Measured songs may be as equal as they like.
 */
export function detectFakeTimeline({ songs }: SongSpans) {
	const unmeasured = songs.filter(({ durationSeconds }) => !(durationSeconds > 0));
	return {
		fake127TimelineDetected: detectFake127Blocks(unmeasured),
		fake128SpacingDetected: detectFake128Spacing(unmeasured),
	};
}

function detectFake127Blocks(songs: readonly SongSpan[]): boolean {
	return songs.filter(({ durationBeats }) => isClose(durationBeats, 127)).length >= LEAST_SONGS;
}

function detectFake128Spacing(songs: readonly SongSpan[]): boolean {
	const distances = songs.slice(1).map(({ startBeat }, index) => startBeat - (songs[index]?.startBeat ?? 0));
	return songs.length >= LEAST_SONGS && distances.every((distance) => isClose(distance, 128));
}

function isClose(beats: number, expected: number): boolean {
	return Math.abs(beats - expected) < 0.0001;
}
