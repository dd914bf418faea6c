import { expect, test } from "vitest";
import { closeFadersBetweenSongs } from "./songFaders.ts";

const closed = 0.0003162277571;

test("a lane is open while songs play or its own stem does, at the level of each stem", () => {
	const songs = [
		{ startBeat: 4, contentStartBeat: 8, stopBeat: 100 },
		// An overlap, and a pause after it.
		{ startBeat: 92, contentStartBeat: 96, stopBeat: 200 },
		{ startBeat: 264, contentStartBeat: 264, stopBeat: 300 },
	];
	const stems = [
		{ targetTrack: "Click Audio", startBeat: 8, durationBeats: 80 },
		{ targetTrack: "Click Audio", startBeat: 96, durationBeats: 110.1 },
		{ targetTrack: "Bass 1", startBeat: 264, durationBeats: 36 },
	];
	const levels = [
		{ startBeat: 8, value: 0.5 },
		{ startBeat: 96, value: 0.7 },
	];
	const click = { trackPath: "Click Audio", initialValue: 0.5, steps: levels };
	const faders = closeFadersBetweenSongs([click], stems, songs).map(({ trackPath, steps }) => {
		return [trackPath, steps.map(({ startBeat, value }) => `${startBeat}:${value}`)];
	});
	expect(Object.fromEntries(faders)).toEqual({
		"Click Audio": ["4:0.5", "96:0.7", `206.1:${closed}`, "264:0.7", `300:${closed}`],
		"Bass 1": ["4:1", `200:${closed}`, "264:1", `300:${closed}`],
	});
});
