import { normalizeSongName } from "../import/songs/knownSongsMatcher.ts";

// Waits for a field in which a band lists its songs. The import knows them already.

export interface KnownSongContext {
	before: string;
	after: string;
	remainder: string;
}

/** What a file name says around a known title. */
export function extractRoleAndSectionAroundKnownSong(filename: string, knownSong: string): KnownSongContext {
	const name = normalizeSongName(filename);
	const title = normalizeSongName(knownSong);
	const at = title ? name.indexOf(title) : -1;
	if (at < 0) return { before: name, after: "", remainder: name };
	const before = name.slice(0, at).trim();
	const after = name.slice(at + title.length).trim();
	return { before, after, remainder: `${before} ${after}`.trim() };
}

/** One song a line, its aliases behind "|"; a title counts once. */
export function parseKnownSongsText(text: string) {
	const songs = new Map<string, { title: string; aliases: string[] }>();
	for (const line of text.split("\n")) {
		const [title = "", ...aliases] = line
			.split("|")
			.map((piece) => piece.trim())
			.filter(Boolean);
		const normalizedTitle = normalizeSongName(title);
		if (normalizedTitle && !songs.has(normalizedTitle)) songs.set(normalizedTitle, { title, aliases });
	}
	return [...songs].map(([normalizedTitle, song], index) => ({
		id: `known_${index + 1}`,
		...song,
		normalizedTitle,
	}));
}
