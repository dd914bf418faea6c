// Makes the clicks and spoken cues, with flite and ffmpeg: node tools/run.mjs tools/makeCueSounds.ts
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { applicationRoot } from "../src/services/applicationRoot.ts";
import { CUE_RACKS, GUIDE_PREFIX } from "../src/writers/cues/cuePads.ts";

const sampleRate = 48_000;
const rawAudio = ["-f", "f32le", "-ar", String(sampleRate), "-ac", "1"];
const voiceLoudness = -17;
const soundsFolder = join(applicationRoot, "assets/sounds/gigloom-cues");

/** The accent is higher and louder than the other beats; eighths stay in the background. */
const clicks = new Map([
	["Brix Click up", { pitchHz: 2400, peak: 0.9 }],
	["Brix Click down", { pitchHz: 1600, peak: 0.6 }],
	["click 8th", { pitchHz: 1200, peak: 0.3 }],
]);

/** Words that the voice would say wrongly as they are written. */
const respelled = new Map([
	["Acapella", "a cappella"],
	["Bass", "base"],
]);

mkdirSync(soundsFolder, { recursive: true });
for (const { sound } of Object.values(CUE_RACKS).flatMap((rack) => rack.pads)) {
	const click = clicks.get(sound);
	writeSound(sound, click ? makeClick(click.pitchHz, click.peak) : speak(sound.replace(GUIDE_PREFIX, "")));
}

/** A struck block of wood: full level within a quarter of a millisecond, gone after eighty. */
function makeClick(pitchHz: number, peak: number): Float32Array {
	const samples = Float32Array.from({ length: 0.08 * sampleRate }, (_, index) => {
		const seconds = index / sampleRate;
		const partial = (multiple: number, decaySeconds: number) =>
			Math.sin(2 * Math.PI * pitchHz * multiple * seconds) * Math.exp(-seconds / decaySeconds);
		const attack = Math.min(1, seconds / 0.00025);
		return attack * (partial(1, 0.012) + 0.6 * partial(2, 0.007) + 0.4 * partial(3.2, 0.003));
	});
	return scale(samples, peak / highestPeak(samples));
}

function speak(text: string): Float32Array {
	const folder = mkdtempSync(join(tmpdir(), "gigloom-voice-"));
	try {
		const spoken = join(folder, "spoken.wav");
		const words = respelled.get(text) ?? text.toLowerCase();
		const pace = `duration_stretch=${isCount(text) ? 0.85 : 1}`;
		execFileSync("flite", ["-voice", "slt", "--setf", pace, "-t", words, "-o", spoken]);
		return levelled(trimmed(readClearly(spoken)));
	} finally {
		rmSync(folder, { recursive: true });
	}
}

/** "4" or "FOUR": these follow each other beat by beat, so they have to be quick. */
function isCount(text: string): boolean {
	return /^(\d|[A-Z]+)$/.test(text);
}

/** Less rumble, more consonants and an even level, so that the words carry over a loud stage. */
function readClearly(file: string): Float32Array {
	const filters = [
		"highpass=f=150",
		"equalizer=f=3000:width_type=o:width=1.5:gain=5",
		"acompressor=threshold=0.06:ratio=4:attack=2:release=60",
	];
	const bytes = ffmpeg(["-i", file, "-af", filters.join(), ...rawAudio, "-"]);
	return new Float32Array(new Uint8Array(bytes).buffer);
}

/** The word without the silence around it, with edges too short to hear. */
function trimmed(samples: Float32Array): Float32Array {
	const peak = highestPeak(samples);
	const start = samples.findIndex((sample) => Math.abs(sample) > peak * 0.12);
	const end = samples.findLastIndex((sample) => Math.abs(sample) > peak * 0.01);
	const word = samples.slice(start, end);
	const [fadeIn, fadeOut] = [0.001 * sampleRate, 0.015 * sampleRate];
	return word.map((sample, index) => sample * Math.min(1, index / fadeIn, (word.length - index) / fadeOut));
}

/** Brought to one momentary loudness, as EBU R 128 measures it. */
function levelled(samples: Float32Array): Float32Array {
	const meter = "apad=pad_dur=1,ebur128=metadata=1,ametadata=print:key=lavfi.r128.M:file=-";
	const measured = ffmpeg([...rawAudio, "-i", "-", "-af", meter, "-f", "null", "-"], samples).toString();
	const loudness = Math.max(
		...Array.from(measured.matchAll(/r128\.M=(-[\d.]+)/g), ([, value]) => Number(value)),
	);
	return scale(samples, 10 ** ((voiceLoudness - loudness) / 20));
}

function scale(samples: Float32Array, factor: number): Float32Array {
	return samples.map((sample) => sample * factor);
}

function highestPeak(samples: Float32Array): number {
	return samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
}

function writeSound(sound: string, samples: Float32Array): void {
	if (!(highestPeak(samples) < 0.98)) throw new Error(`"${sound}" would clip.`);
	const file = join(soundsFolder, `${sound}.wav`);
	ffmpeg([...rawAudio, "-i", "-", "-c:a", "pcm_s16le", "-bitexact", "-y", file], samples);
}

function ffmpeg(options: string[], input?: Float32Array): Buffer {
	return execFileSync("ffmpeg", ["-v", "error", ...options], {
		input: input && new Uint8Array(input.buffer),
	});
}
