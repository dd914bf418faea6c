/** How a mix is written. */
export interface MixParams {
	sampleRate: number;
	bitDepth: number;
	peakDbfs: number;
}

export const MIX_PARAMS_DEFAULT: Readonly<MixParams> = { sampleRate: 48000, bitDepth: 24, peakDbfs: -1 };

/** So many finished mixes are kept; the oldest go first. */
export const MOST_KEPT_MIXES = 60;

/** Numbers may come as text; what is missing or no number has its default. */
export type MixParamsInput = { [Name in keyof MixParams]?: number | string | null };

/** What the mixer tells of a mix that it wrote. */
export interface MixMeta {
	ok: true;
	output_path: string;
	output_duration_seconds?: number;
	/** Missing when the mix is silent. */
	peak_after_limit_dbfs?: number;
	stems?: { cut_off?: boolean }[];
	limiter_engaged?: boolean;
	/** Only when the limiter lowered the level. */
	limiter_gain_linear?: number;
	/** The file is a copy of an earlier mix. */
	cache_hit?: boolean;
	/** The engine and the stems' files on their disk; only in the cache. */
	made_from?: string;
}

export interface PremixRequest {
	stemPaths: readonly string[];
	params?: MixParamsInput;
}

export type PremixResult =
	{ ok: true; cached: boolean; key: string; path: string; mixMeta: MixMeta } | { ok: false; error: string };
