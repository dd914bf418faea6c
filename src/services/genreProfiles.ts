import { readFileSync } from "node:fs";
import { join } from "node:path";
import {
	checkGenreFile,
	type GenreFile,
	type GenreProfile,
	type GenreSource,
	isNumberWithin,
	LOUDNESS_TARGET_LIVE_MAX,
	LOUDNESS_TARGET_LIVE_MIN,
	liveLoudnessTarget,
	type SoundLevelCompliance,
} from "../core/genreFile.ts";
import { applicationRoot } from "./applicationRoot.ts";

let loaded: GenreFile | null = null;

function genreFile(): GenreFile {
	if (!loaded) {
		const file: unknown = JSON.parse(
			readFileSync(join(applicationRoot, "assets", "genre-profiles.json"), "utf8"),
		);
		checkGenreFile(file);
		loaded = file;
	}
	return loaded;
}

export function getAllGenres(): GenreProfile[] {
	return Object.entries(genreFile().genres).map(([id, genre]) => ({ id, ...genre }));
}

export function getGenreIds(): string[] {
	return Object.keys(genreFile().genres);
}

export function getGenreById(id: string | null): GenreProfile | null {
	return (id && getAllGenres().find((genre) => genre.id === id)) || null;
}

/** Null is valid: it stands for no genre. */
export function isValidGenreId(id: unknown): id is string | null {
	return id === null || (typeof id === "string" && Object.hasOwn(genreFile().genres, id));
}

export function getRecommendedLufsForGenre(id: string | null): number | null {
	return getGenreById(id)?.loudness.integratedLufs ?? null;
}

export function getFohAvgDbAForGenre(id: string | null): number | null {
	return getGenreById(id)?.live.fohAvgDbA ?? null;
}

export function getCompliance(): SoundLevelCompliance {
	return structuredClone(genreFile().compliance ?? {});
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
