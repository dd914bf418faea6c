import { normalizeText } from "../core/text.ts";
import { groupBy } from "./groupBy.ts";
import { writeTitle } from "./nameWords.ts";
import { fileNameOf, type ImportedArchive, type SongFolder, songFolderFinder } from "./songFolders.ts";
import { type SongTitle, writeTitles } from "./songTitles.ts";
import { keyOf, labelOf, readStemName, type StemName, titleKey } from "./stemNames.ts";
import {
	classifyStemRole,
	classifyStemRoleWithContext,
	type StemRoleClassification,
} from "./stemRoleClassifier.ts";
import { CONTAINER_WORDS, SECTION_WORDS, wordKind } from "./stemVocabulary.ts";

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

/** A file on its way to its song. */
interface Stem extends StemName {
	folder: SongFolder;
	song: SongTitle | null;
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

/** Names the song of every stem of one folder. */
function nameSongs(stems: readonly Stem[]): void {
	takeNumbersForTitles(stems);
	for (const song of groupBy(stems.filter(hasTitle), titleKey).values()) extendTitle(song);
	findKnownTitles(stems);

	const music = stems.filter((stem) => hasTitle(stem) || !isTechnical(stem));
	if (music.length === 0) return;
	const songs = titlesWithStems(music);
	const inSongs = music.filter((stem) => songs.has(titleKey(stem)));
	const others = music.filter((stem) => !songs.has(titleKey(stem)));
	const alike = filesOfOneKind(others);
	const isMost = (part: readonly Stem[]) => part.length * 2 > music.length;
	const oneTitle = music.every(hasTitle) && new Set(music.map(titleKey)).size === 1;
	// What else a song's own folder holds is a stem with an odd or misspelled name.
	const isSongFolder =
		songs.size === 1 && songs.has(keyOf(stems[0]?.folder.title?.words ?? [])) && isMost(inSongs);
	// Odd instruments look like titles, so a folder of songs must show most of its files to be one.
	if (isSongFolder || !(oneTitle || isMost([...inSongs, ...alike]))) {
		nameByFolder(stems);
		return;
	}

	// Among finished songs a title may sound like a stem: "Major Tom", "Kids".
	if (alike.length > inSongs.length && alike.every(isWhole)) others.forEach(takeWholeName);
	nameByFiles(stems);
}

/** Songs may go by number alone: "04. Adlibs", "04. Bass", "05. Bass". */
function takeNumbersForTitles(stems: readonly Stem[]): void {
	const counted = stems.filter((stem) => !hasTitle(stem) && stem.start === 1);
	const byNumber = counted.map((stem) => ({ ...stem, start: 0, from: 0, to: 1 }));
	if (counted.length * 2 <= stems.length || titlesWithStems(byNumber).size < 2) return;
	for (const stem of counted) Object.assign(stem, { start: 0, from: 0, to: 1 });
}

/** Looks in every name for the title of its folder and for those that other names show. */
function findKnownTitles(stems: readonly Stem[]): void {
	const known = titlesWithStems(stems);
	const folderTitle = stems[0]?.folder.title;
	if (folderTitle) known.add(keyOf(folderTitle.words));
	const opening = stems[0]?.name.words[stems[0].start]?.key ?? "";
	const haveSameOpening = stems.every(({ name, start }) => name.words[start]?.key === opening);
	if (folderTitle && haveSameOpening && isShortFor(opening, folderTitle)) known.add(opening);
	// One labelled stem is enough where a dash or underscore ends the title.
	const knownParts = new Set([...known, ...stems.filter((stem) => !isWhole(stem)).map(titleKey)]);
	for (const stem of stems) {
		const { words } = stem.name;
		const startOf = (end: number) => keyOf(words.slice(stem.start, end));
		const ends = words.map((_, index) => words.length - index).filter((end) => end > stem.start);
		const to =
			ends.find((end) => (words[end]?.opensPart ?? true) && knownParts.has(startOf(end))) ??
			ends.find((end) => known.has(startOf(end)));
		if (to) Object.assign(stem, { from: stem.start, to });
	}
}

/** The titles that come with stems of several kinds, as the titles of songs do. */
function titlesWithStems(stems: readonly Stem[]): Set<string> {
	const songs = [...groupBy(stems.filter(hasTitle), titleKey)];
	return new Set(songs.filter(([, files]) => new Set(files.map(kindOf)).size > 1).map(([title]) => title));
}

/** One file for each of several songs: finished mixes, or nothing but playbacks. */
function filesOfOneKind(stems: readonly Stem[]): Stem[] {
	const kinds = [...groupBy(stems.filter(hasTitle), kindOf).values()];
	const most = kinds.sort((a, b) => b.length - a.length)[0] ?? [];
	return new Set(most.map(titleKey)).size > 1 ? most : [];
}

function nameByFolder(stems: readonly Stem[]): void {
	const song = stems[0]?.folder.title ?? null;
	for (const stem of stems) {
		stem.song = song;
		// What looked like a title is part of the stem's name.
		if (!song || titleKey(stem) !== keyOf(song.words)) stem.from = stem.to = stem.start;
	}
}

function nameByFiles(stems: readonly Stem[]): void {
	const hasOneSong = new Set(stems.filter(hasTitle).map(titleKey)).size === 1;
	if (!hasOneSong) stems.filter((stem) => !hasTitle(stem)).forEach(takeSectionsForTitle);
	const songs = [...groupBy(stems.filter(hasTitle), titleKey).values()];
	const folderTitle = stems[0]?.folder.title ?? null;
	for (const song of songs) {
		const title =
			songs.length === 1 && folderTitle && isNamedAfter(song, folderTitle) ? folderTitle : commonTitle(song);
		for (const stem of song) stem.song = title;
	}
	const onlySong = songs.length === 1 ? (songs[0]?.[0]?.song ?? null) : null;
	for (const stem of stems) stem.song ??= onlySong ?? (isTechnical(stem) ? null : folderTitle);
}

/** A word that stands before the role in all stems of a song belongs to its title: "Let Me In", "Spirit Guide". */
function extendTitle(song: readonly Stem[]): void {
	for (;;) {
		const next = song.map(({ name, to }) => name.words[to]);
		const word = next[0];
		if (!word || next.some((other) => other?.key !== word.key || other.opensPart)) return;
		if (CONTAINER_WORDS.has(word.key) || word.key.startsWith("0")) return;
		// One kind of stem proves nothing ("Home Clean Gtr"), unless it is the song's playback ("Stay High Playback").
		const kinds = new Set(song.map((stem) => kindOf({ ...stem, to: stem.to + 1 })));
		if (kinds.size < 2 && (wordKind(word.key) === "role" || !kinds.has("whole"))) return;
		for (const stem of song) stem.to += 1;
	}
}

/** "NIGHTDRIVE" or "ND" in the folder "Night Drive". */
function isNamedAfter(song: readonly Stem[], title: SongTitle): boolean {
	return song.every((stem) => titleKey(stem) === keyOf(title.words) || isShortFor(titleKey(stem), title));
}

/** "ND" for "Night Drive", "WF" for "Wildfire", "LMI" for "Let Me In (Live)". */
function isShortFor(key: string, { words }: SongTitle): boolean {
	const initials = words.map((word) => word.key[0]).join("");
	return (
		key === initials ||
		(/^\p{L}{2,3}$/u.test(key) && new RegExp(`^${[...key].join(".*")}`).test(keyOf(words)))
	);
}

/** The spelling that most stems use. */
function commonTitle(song: readonly Stem[]): SongTitle | null {
	const spellings = [
		...groupBy(song, ({ name, from, to }) => writeTitle(name, name.words.slice(from, to))).values(),
	];
	const stem = spellings.sort((a, b) => b.length - a.length)[0]?.[0];
	if (!stem) return null;
	const { name, start, from, to } = stem;
	const number = start === 1 ? (name.words[0] ?? null) : null;
	const isShared = song.every((other) => other.start === start && other.name.words[0]?.key === number?.key);
	return { name, words: name.words.slice(from, to), number: isShared ? number : null };
}

/** Among songs, "00 Intro Synth" is a stem of the song "Intro". */
function takeSectionsForTitle(stem: Stem): void {
	const { start, name } = stem;
	const label = name.words.findIndex(({ key }, index) => index >= start && !SECTION_WORDS.has(key));
	if (label > start) Object.assign(stem, { from: start, to: label });
}

function takeWholeName(stem: Stem): void {
	if (!isWhole(stem)) Object.assign(stem, { from: stem.start, to: stem.name.words.length });
}

function nameKey({ name, start }: StemName): string {
	return keyOf(name.words.slice(start));
}

function hasTitle(stem: StemName): boolean {
	return stem.to > stem.from;
}

function isTechnical(stem: Stem): boolean {
	return classifyStemRole(labelOf(stem)).stemCategory === "technical";
}

function isWhole(stem: Stem): boolean {
	return kindOf(stem) === "whole";
}

/** The role in the label; finished mixes and playbacks count as one kind. */
function kindOf(stem: Stem): string {
	const { role, confidence } = classifyStemRole(labelOf(stem));
	return confidence === "medium" || role === "Backing Track" || role === "Master" ? "whole" : role;
}

/** The key by which spellings of one title meet, whatever their artist, track number and year. */
export function buildSongGroupKey(songName: string): string {
	const slug = songName.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
	const bare = slug.replaceAll("tirmo", "");
	const key = (bare === "wv" ? "" : bare).replace(/^\d{1,2}(?=\D)/, "").replace(/(?:19|20)\d\d$/, "");
	return key || slug;
}
