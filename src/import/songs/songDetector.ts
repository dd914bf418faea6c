import { groupBy } from "../../core/groupBy.ts";
import { normalizeText } from "../../core/text.ts";
import { hasTitle, readStemName, roleOfStem, textOf, titleKey } from "../roles/stemNames.ts";
import { classifyStemRoleWithContext, type StemRoleClassification } from "../roles/stemRoleClassifier.ts";
import { CHANNEL_SIDES, SECTION_WORDS } from "../roles/stemVocabulary.ts";
import { holdsClick, isBareTempo, type NameWords, readWords } from "./nameWords.ts";
import { fileNameOf, findSongFolders, type ImportedArchive } from "./songFolders.ts";
import { findSongs } from "./songsOfFolder.ts";
import { type WrittenTitle, writeTitles } from "./songTitles.ts";
import { areEquallyLong, isTechnical, isWhole, type Stem } from "./stem.ts";

const LONGEST_SPEECH_SECONDS = 20;
/** Of a second in a compressed file. */
const MOST_BYTES = 40_000;

/** Technical files that belong to no song. */
export const TECHNICAL_SONG = "Technical";
export const UNKNOWN_SONG = "Unbekannter Song";

/** What a file's path tells about its song. */
export interface SongInfo {
	/** The normalised title: the key by which stems meet. */
	songName: string;
	/** As written in the file or folder name, without track number, tempo and key. */
	title: string;
	/** The same without what tells it from another song of that title. */
	titleInName: string;
	/** What gave the title. */
	pattern: string;
	section: string | null;
	/** The song folder; spellings are compared only within one. */
	folder: string;
	/** Counts the songs that share a title in one folder. */
	version: number;
	/** Whether its folder says that a click is in the music. */
	isAmongClicks: boolean;
	/** In BPM, as the name of the file or folder tells it. */
	tempo: number | null;
	/** From what the name says besides the title. */
	role: StemRoleClassification;
}

/**
 * Finds the song of every file. Names are read together, since one name alone cannot tell the song "Guide
 * Me Home" from a guide for "Me Home": what the files of a song have in common is its title, what differs
 * is the stem. Where the files of a folder name no titles, the folder is the song.
 */
export function detectSongs(
	files: readonly { path: string; seconds: number; bytes: number }[],
	archives: readonly ImportedArchive[] = [],
): SongInfo[] {
	const folders = findSongFolders(
		files.map(({ path }) => path),
		archives,
	);
	const stems = folders.map((folder, index): Stem => {
		const { path, ...lengths } = files[index] ?? { path: "", seconds: 0, bytes: 0 };
		return { ...readStemName(fileNameOf(path)), ...lengths, end: 0, folder, song: null };
	});
	titleByFacts(stems);
	titleShowCues(stems);
	findSongs(stems.filter(({ song }) => !song));
	findMusicAmongTechnical(stems);
	const songs = groupBy(stems, ({ song }) => song);
	const titles = writeTitles(new Set([...songs.keys()].filter((song) => song !== null)));
	const tempos = new Map([...songs].map(([song, own]) => [song, sharedTempo(own)]));
	const untitled = songs.get(null)?.filter((stem) => !isTechnical(stem)) ?? [];
	return stems.map((stem) => {
		const { song, name, folder, to } = stem;
		const { text = "", fact, tempo }: Partial<WrittenTitle> = (song && titles.get(song)) || {};
		// A click beside stems without a title is theirs.
		const isAlone = isTechnical(stem) && untitled.every((other) => other.folder.path !== folder.path);
		const title = (fact ? `${text} (${fact})` : text) || (isAlone ? TECHNICAL_SONG : UNKNOWN_SONG);
		return {
			songName: (text && normalizeText(title)) || title,
			title,
			titleInName: text,
			pattern: text ? patternOf(stem) : "unknown_fallback",
			section: name.words.slice(to).find(({ key }) => SECTION_WORDS.has(key))?.key ?? null,
			folder: folder.path,
			version: song?.version ?? 0,
			isAmongClicks: holdsClick(readWords(folder.sortedBy)) && isWhole(stem),
			tempo: name.tempo ?? tempo ?? tempos.get(song) ?? null,
			role: roleOfStem(stem, text && title, folder.sortedBy),
		};
	});
}

/** "2026-11-03" and "120 BPM" have no other titles. But "Mit Klick" is a version, and what is equally long are stems. */
function titleByFacts(stems: readonly Stem[]): void {
	for (const inFolder of groupBy(stems, ({ folder }) => folder.path).values()) {
		if (inFolder.length === 1 || areEquallyLong(inFolder)) continue;
		// A desk calls its recordings "R_20261103-193045".
		const saysNothing = ({ words }: NameWords) => words.every(({ key }) => CHANNEL_SIDES.includes(key));
		for (const stem of inFolder.filter(({ name }) => saysNothing(name) && !holdsClick(name))) {
			const text = stem.name.facts.map((fact) => fact.text).join(" ");
			const word = { key: normalizeText(text), start: 0, end: text.length, opensPart: false };
			stem.name = { ...stem.name, text, words: text ? [word] : [] };
		}
	}
}

/**
 * "Cue 01 Overture" and "Q2 Rain" are a theatre's playbacks. But some lead the band: they are spoken, or as long as its
 * music.
 */
function titleShowCues(stems: readonly Stem[]): void {
	const cues = stems.filter(({ name: { words } }) => /^(?:cue|q) \d+$/.test(textOf(words.slice(0, 2))));
	const music = stems.filter((stem) => !cues.includes(stem) && !isTechnical(stem));
	const isLed = (stem: Stem) => !isWhole(stem) || cues.some((cue) => areEquallyLong([cue, stem]));
	const isSpoken = ({ seconds, bytes }: Stem) => (seconds || bytes / MOST_BYTES) < LONGEST_SPEECH_SECONDS;
	if (cues.every(isSpoken) || areEquallyLong(cues) || music.some(isLed)) return;
	// "Q4A" and "Q4.1" come after "Q4".
	const countOf = ({ name }: Stem) => /\d[a-z\d.]*/i.exec(name.text)?.[0];
	for (const [cue, ...others] of groupBy(cues, countOf).values()) {
		// "Q3 Market - Choir" and "Q3 Market - Band" are stems.
		if (!cue || others.length > 0) continue;
		const { name } = cue;
		const song = { name, words: name.words, number: null, version: 0 };
		Object.assign(cue, { start: 0, from: 0, to: name.words.length, song });
	}
}

/**
 * "Home - 128 - Kick" and "Home - 128 - Vox" have it in common. Numbers of takes and microphones differ from stem
 * to stem, and "80s" is no number.
 */
function sharedTempo(stems: readonly Stem[]): number | null {
	const [first = [], ...others] = stems.map(({ name: { text, words }, to }) =>
		words.slice(to).flatMap(({ key, end }) => (/^\p{L}/u.test(text.slice(end)) ? [] : key)),
	);
	const tempo = first.find(isBareTempo);
	return tempo && others.length > 0 && others.every((label) => label.includes(tempo)) ? Number(tempo) : null;
}

/**
 * "Klicks/Home" is the song itself where most music lies there, and "Ansagen/Pause" is for the audience among finished
 * pieces; unless the music of such a title lies elsewhere. Their folder then no longer tells their role.
 */
function findMusicAmongTechnical(stems: readonly Stem[]): void {
	const music = stems.filter((stem) => !isTechnical(stem));
	const roleOfFolder = ({ folder }: Stem) =>
		classifyStemRoleWithContext({ fileName: "", folderPath: folder.sortedBy }).technicalRole;
	const others = music.filter((stem) => !roleOfFolder(stem));
	const titles = new Set(others.map(titleKey));
	for (const [role, found] of groupBy(music.filter(hasTitle), roleOfFolder)) {
		// "Click/Drummer" and "Click/Anna" belong to one song.
		const areSongs = role === "click" && found.length * 2 > music.length && !areEquallyLong(found);
		const areAnnouncements = role === "cue" && others.filter(isWhole).length * 2 >= others.length;
		if (!(areSongs || areAnnouncements) || found.some((stem) => titles.has(titleKey(stem)))) continue;
		for (const stem of found) stem.folder = { ...stem.folder, sortedBy: "" };
	}
}

function patternOf(stem: Stem): string {
	if (!hasTitle(stem)) return "parent_folder";
	const [title, label] = [stem.from, stem.to].map((index) => stem.name.words[index]);
	if (title && label && label.start < title.start) return "role_prefix_song";
	return label?.opensPart ? "song_dash_role" : "generic_filename";
}

/** The key by which spellings of one title meet, whatever their artist, track number and year. */
export function buildSongGroupKey(songName: string): string {
	const slug = songName.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
	const bare = slug.replaceAll("tirmo", "");
	const key = (bare === "wv" ? "" : bare).replace(/^\d{1,2}(?=\D)/, "").replace(/(?:19|20)\d\d$/, "");
	return key || slug;
}
