import { clamp } from "../core/clamp.ts";

export interface TimeSignature {
	numerator: number;
	denominator: number;
}

const NUMERATORS = 99;
const DENOMINATORS = [1, 2, 4, 8, 16];

/** "6/8"; undefined for what is no time signature or none that Live can hold. */
export function parseTimeSignature(text: string): TimeSignature | undefined {
	const match = /^\s*(\d{1,2})\s*\/\s*(\d{1,2})\s*$/.exec(text);
	const numerator = Number(match?.[1]);
	const denominator = Number(match?.[2]);
	return numerator > 0 && DENOMINATORS.includes(denominator) ? { numerator, denominator } : undefined;
}

/** Live's number of a time signature: 99 numerators for each denominator. */
export function encodeLiveTimeSignature(numerator: number, denominator: number): number {
	const known = DENOMINATORS.includes(denominator) ? denominator : 4;
	const beats = clamp(Math.trunc(numerator) || 4, 1, NUMERATORS);
	return DENOMINATORS.indexOf(known) * NUMERATORS + beats - 1;
}
