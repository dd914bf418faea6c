import { sha256 } from "../services/digest.ts";
import { MIX_PARAMS_DEFAULT, type MixParams, type MixParamsInput } from "./mixRecords.ts";

/** A stem as it lies on the disk: another time or size is another recording. */
export interface StemEntry {
	path: string;
	/** Whole milliseconds. */
	mtime: number;
	size: number;
}

export function normalizeMixParams(params: MixParamsInput = {}): MixParams {
	const numberOr = (value: number | string | null | undefined, fallback: number) => {
		const number = value === null || value === "" ? Number.NaN : Number(value);
		return Number.isFinite(number) ? number : fallback;
	};
	return {
		sampleRate: numberOr(params.sampleRate, MIX_PARAMS_DEFAULT.sampleRate),
		bitDepth: numberOr(params.bitDepth, MIX_PARAMS_DEFAULT.bitDepth),
		peakDbfs: numberOr(params.peakDbfs, MIX_PARAMS_DEFAULT.peakDbfs),
	};
}

/** Names the mix of these stems. The order counts: it decides how the last bits are rounded. */
export function mixCacheKey(stems: readonly StemEntry[], params: MixParamsInput = {}): string {
	const { sampleRate, bitDepth, peakDbfs } = normalizeMixParams(params);
	return sha256(
		JSON.stringify({
			v: 1,
			stems: stems.map(({ path, mtime, size }) => [path, mtime, size]),
			rate: sampleRate,
			bd: bitDepth,
			peak: peakDbfs,
		}),
	);
}
