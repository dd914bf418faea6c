import {
	type GenreProfile,
	type GenreSource,
	isNumberWithin,
	LOUDNESS_TARGET_LIVE_MAX,
	LOUDNESS_TARGET_LIVE_MIN,
	liveLoudnessTarget,
} from "../core/genreFile.ts";
import { genreFile, getAllGenres } from "../services/genreProfiles.ts";

// Waits for a show that aims at the loudness of its genre, and for a screen that tells where the figures come from.

export function getGenreIds(): string[] {
	return Object.keys(genreFile().genres);
}

export function getGenreById(id: string | null): GenreProfile | null {
	return (id && getAllGenres().find((genre) => genre.id === id)) || null;
}

export function getRecommendedLufsForGenre(id: string | null): number | null {
	return getGenreById(id)?.loudness.integratedLufs ?? null;
}

export function getFohAvgDbAForGenre(id: string | null): number | null {
	return getGenreById(id)?.live.fohAvgDbA ?? null;
}

export function getSources(): GenreSource[] {
	return structuredClone(genreFile().sources ?? []);
}

export function getSchemaVersion(): string {
	return genreFile().schemaVersion;
}

/** The loudness that a show aims at: the genre's, else the one set by hand, else the fallback. */
export function resolveLoudnessTarget(
	settings: { selectedGenreId?: string | null; loudnessTargetLufs?: number | null },
	fallback = -18,
): number {
	const ofGenre = getRecommendedLufsForGenre(settings.selectedGenreId ?? null);
	if (ofGenre !== null) return liveLoudnessTarget(ofGenre);
	const manual = settings.loudnessTargetLufs;
	return isNumberWithin(manual, LOUDNESS_TARGET_LIVE_MIN, LOUDNESS_TARGET_LIVE_MAX) ? manual : fallback;
}
