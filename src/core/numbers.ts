/** What reads as a finite number, else the fallback. */
export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
	const number = Number(value);
	return Number.isFinite(number) ? number : fallback;
}

/** Halves go up. */
export function roundTo(decimals: number, value: number): number {
	const factor = 10 ** decimals;
	return Math.round(value * factor) / factor;
}
