import { readFileSync } from "node:fs";
import { join } from "node:path";
import {
	checkGenreFile,
	type GenreFile,
	type GenreProfile,
	type SoundLevelCompliance,
} from "../core/genreFile.ts";
import { applicationRoot } from "./applicationRoot.ts";

let loaded: GenreFile | null = null;

export function genreFile(): GenreFile {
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

/** Null is valid: it stands for no genre. */
export function isValidGenreId(id: unknown): id is string | null {
	return id === null || (typeof id === "string" && Object.hasOwn(genreFile().genres, id));
}

export function getCompliance(): SoundLevelCompliance {
	return structuredClone(genreFile().compliance ?? {});
}
