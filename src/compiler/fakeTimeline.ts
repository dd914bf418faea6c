import type { TimelineSong } from "../planning/setlistTimeline.ts";

type SongSpan = Pick<TimelineSong, "startBeat" | "durationBeats" | "durationSeconds">;

const LEAST_SONGS = 4;

/**
 * Whether a timeline's lengths were made up: several songs without a measured length, all equally long.
 * Measured songs may be as equal as they like.
 */
export function detectFakeTimeline({ songs }: { readonly songs: readonly SongSpan[] }) {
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
