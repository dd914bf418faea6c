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

/** NaN for an empty list. */
export function median(values: readonly number[]): number {
	const sorted = values.toSorted((a, b) => a - b);
	const valueAt = (index: number) => sorted[Math.floor(index)] ?? Number.NaN;
	return (valueAt((sorted.length - 1) / 2) + valueAt(sorted.length / 2)) / 2;
}
