import { wavFile } from "./audioFiles.ts";

/** The sample of a sound at a time after its start. */
export type Sound = (seconds: number) => number;

/** An empty tape: sounds are laid onto it, and it becomes a WAV file. */
export class Tape {
	readonly samples: Float32Array;

	constructor(
		readonly seconds: number,
		readonly sampleRate = 44100,
	) {
		this.samples = new Float32Array(Math.round(seconds * sampleRate));
	}

	add(sound: Sound, startSeconds = 0, lengthSeconds = this.seconds): this {
		return this.lay(this.record(sound, lengthSeconds), startSeconds);
	}

	record(sound: Sound, lengthSeconds: number): Float32Array {
		const length = Math.round(lengthSeconds * this.sampleRate);
		return Float32Array.from({ length }, (_, index) => sound(index / this.sampleRate));
	}

	lay(recording: Float32Array, startSeconds: number): this {
		const first = Math.round(startSeconds * this.sampleRate);
		const end = Math.min(this.samples.length, first + recording.length);
		for (let index = first; index < end; index += 1) {
			this.samples[index] = (this.samples[index] ?? 0) + (recording[index - first] ?? 0);
		}
		return this;
	}

	/** The same on every channel. */
	toWav({ bitDepth = 16, channels = 1 }: { bitDepth?: 16 | 24; channels?: number } = {}): Buffer {
		const data = new Uint8Array((this.samples.length * channels * bitDepth) / 8);
		const highest = 2 ** (bitDepth - 1) - 1;
		let position = 0;
		for (const sample of this.samples) {
			const value = Math.round(Math.min(1, Math.max(-1, sample)) * highest);
			for (let channel = 0; channel < channels; channel += 1) {
				for (let shift = 0; shift < bitDepth; shift += 8) data[position++] = value >> shift;
			}
		}
		return wavFile({ sampleRate: this.sampleRate, channels, bitDepth, data });
	}
}

export function sine(hertz: number, level = 1): Sound {
	return (seconds) => level * Math.sin(2 * Math.PI * hertz * seconds);
}

/** A note with overtones that dies away, by its MIDI number. */
export function note(midiNote: number, level = 0.2): Sound {
	const partials = [1, 2, 3, 4].map((partial) =>
		sine(partial * 440 * 2 ** ((midiNote - 69) / 12), level / partial),
	);
	return (seconds) =>
		partials.reduce((sum, partial) => sum + partial(seconds), 0) *
		Math.min(1, seconds * 200) *
		Math.exp(-seconds);
}

export function noise(level = 1): Sound {
	let state = 1;
	return () => {
		state = (Math.imul(state, 1664525) + 1013904223) | 0;
		return (level * state) / 2 ** 31;
	};
}

/** A sound that dies away to a third in the given time. */
export function struck(sound: Sound, seconds: number): Sound {
	return (time) => sound(time) * Math.exp(-time / seconds);
}

const kick: Sound = (seconds) =>
	0.6 * Math.sin(2 * Math.PI * (50 * seconds + 3 * (1 - Math.exp(-30 * seconds)))) * Math.exp(-12 * seconds);
const snare = struck(noise(0.4), 0.05);
const hat = struck(noise(0.15), 0.015);

/** What sounds in every bar: the beats on which a sound starts, and how many beats it lasts. */
export interface Pattern {
	sound: Sound;
	beats: number[];
	lengthBeats?: number;
}

export const rockBeat: Pattern[] = [
	{ sound: kick, beats: [0, 2, 2.5] },
	{ sound: snare, beats: [1, 3] },
	{ sound: hat, beats: [0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5] },
];

export const balladBeat: Pattern[] = [
	{ sound: kick, beats: [0, 1.75, 2.5] },
	{ sound: snare, beats: [1, 3] },
	{ sound: hat, beats: Array.from({ length: 16 }, (_, index) => index / 4) },
];

export const waltzBeat: Pattern[] = [
	{ sound: kick, beats: [0] },
	{ sound: snare, beats: [1, 2] },
	{ sound: hat, beats: [0, 0.5, 1, 1.5, 2, 2.5] },
];

/** Six eighths, felt in two. */
export const jigBeat: Pattern[] = [
	{ sound: kick, beats: [0, 2.5] },
	{ sound: snare, beats: [1.5] },
	{ sound: hat, beats: [0, 0.5, 1, 1.5, 2, 2.5] },
];

/** Seven eighths: two, two and three. */
export const oddBeat: Pattern[] = [
	{ sound: kick, beats: [0, 2] },
	{ sound: snare, beats: [1, 3] },
	{ sound: hat, beats: [0, 0.5, 1, 1.5, 2, 2.5, 3] },
];

/** The count of a metronome, with its first beat higher. */
export const click: Pattern[] = [
	{ sound: struck(sine(1600, 0.8), 0.01), beats: [0] },
	{ sound: struck(sine(1000, 0.6), 0.01), beats: [1, 2, 3] },
];

/** A bass note, and a chord above it, on the beats given. */
export function chord(midiNotes: number[], beats: number[] = [0, 2]): Pattern[] {
	const [root = 48] = midiNotes;
	return [root - 12, ...midiNotes].map((midiNote) => ({ sound: note(midiNote), beats, lengthBeats: 2 }));
}

/** Plays patterns from one bar to another; several lists of patterns take turns, bar by bar. */
export function play(
	tape: Tape,
	bars: Pattern[][],
	{
		bpm,
		fromBar = 0,
		toBar = Number.POSITIVE_INFINITY,
		beatsPerBar = 4,
	}: {
		bpm: number;
		fromBar?: number;
		toBar?: number;
		beatsPerBar?: number;
	},
): Tape {
	const beatSeconds = 60 / bpm;
	const end = Math.min(toBar, tape.seconds / beatSeconds / beatsPerBar);
	const recordedBars = bars.map((patterns) =>
		patterns.map(({ sound, beats, lengthBeats = 1 }) => ({
			beats,
			recording: tape.record(sound, lengthBeats * beatSeconds),
		})),
	);
	for (let bar = fromBar; bar < end; bar += 1) {
		for (const { recording, beats } of recordedBars[(bar - fromBar) % bars.length] ?? []) {
			for (const beat of beats) tape.lay(recording, (bar * beatsPerBar + beat) * beatSeconds);
		}
	}
	return tape;
}
