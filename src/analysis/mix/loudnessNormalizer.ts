import { clamp } from "../../core/clamp.ts";
import { numberOr, roundTo } from "../../core/numbers.ts";

export const DEFAULT_LUFS_TARGET = -14;
export const MAX_BOOST_DB = 12;
export const MAX_CUT_DB = -24;

export interface SongGain {
	measuredLufs: number | null;
	targetLufs: number;
	gainDb: number;
	/** Before it was held within the limits. */
	computedGainDb: number | null;
	clamped: boolean;
	reason: "ok" | "no_measurement" | "clamped_boost" | "clamped_cut";
}

export interface LoudnessPlan {
	targetLufs: number;
	rows: LoudnessPlanRow[];
	clampedCount: number;
	missingMeasurementCount: number;
}

export interface LoudnessPlanRow extends Omit<SongGain, "targetLufs"> {
	songId: string | null;
	name: string;
	userOverrideDb: number | null;
	/** Where `gainDb` comes from. */
	source: "user_override" | "computed" | "default";
}

export interface MeasuredSong {
	songId?: string | null;
	id?: string | null;
	name?: string | null;
	title?: string | null;
	integratedLufs?: number | null;
}

/** How much louder or quieter a song must play to meet the target; one without a measurement stays. */
export function computeSongGain({
	measuredLufs,
	targetLufs = DEFAULT_LUFS_TARGET,
}: {
	measuredLufs?: number | null;
	targetLufs?: number;
}): SongGain {
	const measured = numberOr(measuredLufs ?? Number.NaN, null);
	if (measured === null) {
		return {
			measuredLufs: null,
			targetLufs,
			gainDb: 0,
			computedGainDb: null,
			clamped: false,
			reason: "no_measurement",
		};
	}
	const computedGainDb = targetLufs - measured;
	const gainDb = withinLimits(computedGainDb);
	const clamped = gainDb !== computedGainDb;
	return {
		measuredLufs: roundDb(measured),
		targetLufs,
		gainDb: roundDb(gainDb),
		computedGainDb: roundDb(computedGainDb),
		clamped,
		reason: clamped ? (gainDb > 0 ? "clamped_boost" : "clamped_cut") : "ok",
	};
}

/** The gain of every song, so that the show is equally loud throughout; a gain set by hand wins. */
export function buildLoudnessPlan({
	songs,
	targetLufs = DEFAULT_LUFS_TARGET,
	userOverrides = {},
}: {
	songs: readonly MeasuredSong[];
	targetLufs?: number;
	/** Decibels by song id. */
	userOverrides?: Readonly<Record<string, number>>;
}): LoudnessPlan {
	const overrides = new Map(Object.entries(userOverrides));
	const rows = songs.map((song): LoudnessPlanRow => {
		const { targetLufs: _, ...gain } = computeSongGain({ measuredLufs: song.integratedLufs, targetLufs });
		const songId = song.songId ?? song.id ?? null;
		const override = numberOr(overrides.get(songId ?? ""), null);
		const userOverrideDb = override === null ? null : roundDb(withinLimits(override));
		const computedSource = gain.reason === "no_measurement" ? "default" : "computed";
		return {
			...gain,
			songId,
			name: song.name ?? song.title ?? songId ?? "Song",
			gainDb: userOverrideDb ?? gain.gainDb,
			userOverrideDb,
			source: userOverrideDb === null ? computedSource : "user_override",
		};
	});
	return {
		targetLufs,
		rows,
		clampedCount: rows.filter(({ clamped }) => clamped).length,
		missingMeasurementCount: rows.filter(({ measuredLufs }) => measuredLufs === null).length,
	};
}

/** Live's volume parameter: 1 is 0 dB, 0 is silence. */
export function dbToLiveVolume(db: number): number {
	return 10 ** (numberOr(db, 0) / 20);
}

function withinLimits(db: number): number {
	return clamp(db, MAX_CUT_DB, MAX_BOOST_DB);
}

function roundDb(db: number): number {
	return roundTo(1, db);
}
