import { parseTimeSignature } from "../live-set/timeSignature.ts";

/** What the band feels as the beats of a bar: six eighths are two of them. */
export interface PulseGrid {
	barBeats: number;
	pulseBeats: number;
	pulsesPerBar: number;
}

export function meterPulseGrid(meter: string, barBeatsFallback: number): PulseGrid {
	const signature = parseTimeSignature(meter);
	const { numerator, denominator } = signature ?? { numerator: barBeatsFallback, denominator: 4 };
	const isCompound = denominator === 8 && numerator % 3 === 0;
	const barBeats = (numerator * 4) / denominator;
	const pulseBeats = isCompound ? 1.5 : 4 / denominator;
	return { barBeats, pulseBeats, pulsesPerBar: Math.max(1, Math.round(barBeats / pulseBeats)) };
}
