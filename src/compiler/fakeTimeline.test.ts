/*
 * Feeds the detector evenly spaced songs and compares both flags at once, so that a row also
 * proves which pattern was not reported.
 */
import { expect, test } from "vitest";
import { detectFakeTimeline } from "./fakeTimeline.ts";

/** Songs one after the other. */
function makeTimeline(songCount: number, durationBeats: number, distance: number, durationSeconds = 0) {
	return {
		songs: Array.from({ length: songCount }, (_, index) => ({
			startBeat: 1 + index * distance,
			durationBeats,
			durationSeconds,
		})),
	};
}

// Songs of 127 beats start 200 apart, and those every 128 beats last 120, so one row never fits
// both patterns.
test.each([
	["four unmeasured songs of 127 beats", makeTimeline(4, 127, 200), [true, false]],
	["three of them", makeTimeline(3, 127, 200), [false, false]],
	["four unmeasured songs every 128 beats", makeTimeline(4, 120, 128), [false, true]],
	["four measured songs, equally long and seamless", makeTimeline(4, 128, 128, 64), [false, false]],
	["no songs", makeTimeline(0, 0, 0), [false, false]],
])("%s", (_, timeline, [is127, is128]) => {
	expect(detectFakeTimeline(timeline)).toEqual({
		fake127TimelineDetected: is127,
		fake128SpacingDetected: is128,
	});
});
