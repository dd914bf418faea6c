import { normalizeText } from "../../core/text.ts";
import { groupBy } from "../groupBy.ts";
import { hasTitle, keyOf, labelOf, readStemName } from "../roles/stemNames.ts";
import { classifyStemRoleWithContext, type StemRoleClassification } from "../roles/stemRoleClassifier.ts";
import { SECTION_WORDS } from "../roles/stemVocabulary.ts";
import { fileNameOf, type ImportedArchive, songFolderFinder } from "./songFolders.ts";
import { isTechnical, nameSongs, type Stem } from "./songsOfFolder.ts";
import { writeTitles } from "./songTitles.ts";

/** Technical files that belong to no song. */
export const TECHNICAL_SONG = "Technical";
export const UNKNOWN_SONG = "Unbekannter Song";

/** What a file's path tells about its song. */
export interface SongInfo {
	/** The normalised title: the key by which stems meet. */
	songName: string;
	/** As written in the file or folder name, without track number, tempo and key. */
	title: string;
	/** What gave the name. */
	pattern: string;
	section: string | null;
	/** The song folder; spellings are compared only within one. */
	folder: string;
	/** From what the name says besides the title. */
	role: StemRoleClassification;
}

/**
 * Finds the song of every file. Names are read together, since one name alone cannot tell the song "Guide
 * Me Home" from a guide for "Me Home": what the files of a song have in common is its title, what differs
 * is the stem. Where the files of a folder name no titles, the folder is the song.
 */
export function detectSongs(
	filePaths: readonly string[],
	archives: readonly ImportedArchive[] = [],
): SongInfo[] {
	const folderOf = songFolderFinder(archives);
	const stems = filePaths.map((path): Stem => {
		const name = readStemName(fileNameOf(path));
		return { ...name, folder: folderOf(path), song: null };
	});
	const folders = groupBy(stems, (stem) => stem.folder.path);
	const uses = groupBy(
		[...folders.values()].flatMap((inFolder) => [...new Set(inFolder.map(nameKey))]),
		(name) => name,
	);
	for (const inFolder of folders.values()) {
		// A name that other songs have too is a stem, however odd it is; beside real stems one other is enough.
		const hasStems = inFolder.some((stem) => !hasTitle(stem) && !isTechnical(stem));
		const isStem = (stem: Stem) => (uses.get(nameKey(stem))?.length ?? 0) > (hasStems ? 1 : 2);
		for (const stem of inFolder.filter(isStem)) stem.to = stem.from = stem.start;
		nameSongs(inFolder);
	}
	const titles = writeTitles(new Set(stems.flatMap((stem) => stem.song ?? [])));
	return stems.map((stem) => describeStem(stem, (stem.song && titles.get(stem.song)) || null));
}

function describeStem(stem: Stem, title: string | null): SongInfo {
	const label = labelOf(stem);
	const role = classifyStemRoleWithContext({ fileName: label, folderPath: stem.folder.sortedBy });
	const unnamed = role.stemCategory === "technical" ? TECHNICAL_SONG : UNKNOWN_SONG;
	return {
		songName: title ? normalizeText(title) || title : unnamed,
		title: title ?? unnamed,
		pattern: title ? patternOf(stem) : "unknown_fallback",
		section: label.split(" ").find((word) => SECTION_WORDS.has(word)) ?? null,
		folder: stem.folder.path,
		role,
	};
}

function patternOf(stem: Stem): string {
	if (!hasTitle(stem)) return "parent_folder";
	if (stem.from > stem.start) return "role_prefix_song";
	return stem.name.words[stem.to]?.opensPart ? "song_dash_role" : "generic_filename";
}

function nameKey({ name, start }: Stem): string {
	return keyOf(name.words.slice(start));
}

/** The key by which spellings of one title meet, whatever their artist, track number and year. */
export function buildSongGroupKey(songName: string): string {
	const slug = songName.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
	const bare = slug.replaceAll("tirmo", "");
	const key = (bare === "wv" ? "" : bare).replace(/^\d{1,2}(?=\D)/, "").replace(/(?:19|20)\d\d$/, "");
	return key || slug;
}
