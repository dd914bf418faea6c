/** As many values draw a waveform, however long the file is. */
export const WAVEFORM_PEAKS = 600;

/** The waveform of one channel, from 0 to 1. */
export function peaksOf(samples: Float32Array): number[] {
	const step = framesPerPeak(samples.length);
	return scaleToLoudest(
		Array.from({ length: WAVEFORM_PEAKS }, (_, index) =>
			highestLevel(samples, index * step, Math.min(samples.length, (index + 1) * step)),
		),
	);
}

/** The frames behind each value. The few that remain at the end are left out. */
export function framesPerPeak(frames: number): number {
	return Math.max(1, Math.floor(frames / WAVEFORM_PEAKS));
}

export function highestLevel(
	samples: Float32Array | Float64Array,
	start: number,
	end: number,
	channels = 1,
): number {
	let lowest = 0;
	let highest = 0;
	for (let index = start; index < end; index += channels) {
		const sample = samples[index] ?? 0;
		if (sample > highest) highest = sample;
		else if (sample < lowest) lowest = sample;
	}
	return Math.max(highest, -lowest);
}

/** Quiet stems fill the height too. */
export function scaleToLoudest(peaks: readonly number[]): number[] {
	const loudest = Math.max(...peaks) || 1;
	return peaks.map((peak) => peak / loudest);
}
