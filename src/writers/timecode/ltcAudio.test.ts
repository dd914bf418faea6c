import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { compileLtcReader } from "../../../test/ltcReader.ts";
import { temporaryFolder } from "../../../test/temporaryFolder.ts";
import { generateLtcWav } from "./ltcAudio.ts";

const folder = temporaryFolder(afterAll);
const readLtc = compileLtcReader(folder);

test.each([24, 25, 30])("another program reads every frame of a day's last and first minute at %d", (fps) => {
	const filePath = join(folder, `${fps}.wav`);
	const startTimecode = { hours: 23, minutes: 59, seconds: 0, frames: 0 };
	const info = generateLtcWav({ filePath, durationSeconds: 120, fps, startTimecode });
	expect(info).toMatchObject({ sampleRate: 48000, sampleCount: 5_760_000, fileSize: 11_520_044 });

	const frames = readLtc(filePath, fps);
	const twoDigits = (value: number) => String(value).padStart(2, "0");
	const expected = Array.from({ length: 120 * fps }, (_, frame) => {
		const second = Math.floor(frame / fps);
		const minute = second < 60 ? "23:59" : "00:00";
		return `${minute}:${twoDigits(second % 60)}:${twoDigits(frame % fps)}`;
	});
	expect(frames.map(({ timecode }) => timecode)).toEqual(expected);
	expect(frames.filter(({ polarity }) => polarity !== "even")).toEqual([]);
	const offBeat = frames.filter(({ sample }, frame) => Math.abs(sample - (frame * 48000) / fps) > 25);
	expect(offBeat).toEqual([]);
});

test("the signal jumps between two levels, and the file is as long as asked for", () => {
	const filePath = join(folder, "short.wav");
	expect(generateLtcWav({ filePath, durationSeconds: 0.5 })).toMatchObject({ fps: 25, sampleCount: 24_000 });
	const file = readFileSync(filePath);
	expect(file.length).toBe(48_044);
	const samples = Array.from({ length: 24_000 }, (_, index) => file.readInt16LE(44 + 2 * index));
	expect(samples[0]).toBe(-22937);
	expect(new Set(samples)).toEqual(new Set([-22937, 22937]));
});

test.each([
	[{ durationSeconds: 0 }, "generateLtcWav: durationSeconds must be > 0"],
	[{ durationSeconds: Number.NaN }, "generateLtcWav: durationSeconds must be > 0"],
	[{ sampleRate: 44100, fps: 24 }, "sampleRate 44100 / fps 24 = 1837.5 is not integer"],
	[{ sampleRate: 44100, fps: 25 }, "samplesPerFrame (1764) must be divisible by 80"],
	[{ sampleRate: 2400, fps: 30 }, "bitDurationSamples too small"],
	[{ durationSeconds: 50_000 }, "out of range"],
])("%o is refused before anything is written", (options, message) => {
	const filePath = join(folder, "refused", "ltc.wav");
	expect(() => generateLtcWav({ filePath, durationSeconds: 1, ...options })).toThrow(message);
	expect(existsSync(join(folder, "refused"))).toBe(false);
});
