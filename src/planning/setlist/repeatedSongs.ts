import { type Message, tell } from "../../core/messages.ts";
import { remembered } from "../../import/remembered.ts";
import { readWords } from "../../import/songs/nameWords.ts";
import { fileNameOf, findSongFolders, folderOf, withoutExtension } from "../../import/songs/songFolders.ts";
import { withoutVersion } from "../../import/songs/versionMarks.ts";
import { isSameBeat } from "./heardTempo.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { stemsInMix } from "./songMix.ts";

/** Two songs of nearly one length differ in their names or tempo, too. */
const SAME_LENGTH_SHARE = 0.97;
/** A show has an encore or two. If it repeats more of its songs, they were dropped on the setlist twice. */
const MOST_ENCORES = 1 / 3;

/** What tells that a song is another mix of one that the setlist has. */
interface KnownSong {
	song: SetlistSong;
	title: string;
	words: string[];
	/** Without the marks of their versions. Also those of older mixes, which an encore may still play. */
	parts: Set<string>;
	/** What they would be without their folder: "Home/Mix 2" lies in "Home". */
	partsAbove: string[];
	playing: Set<string>;
	/** "home/Drums.wav", whatever the song is called by now. */
	files: Set<string>;
	/** Its folder, or that of all songs where each is one file. */
	folder: string;
	/** The folder above, without the numbers that count such folders. */
	shelf: string;
}

/** Whoever drops a new mix on the setlist gets a new song. An encore plays the same files, or some of them. */
export function findRepeatedSongs(songs: readonly KnownSong[]): Message[] {
	const known = songs.filter(({ files }) => files.size > 0);
	const owners = new Map<string, KnownSong>();
	const repeated = known.flatMap((song, index) => {
		const [owner] = [...song.parts, ...song.partsAbove].flatMap((part) => owners.get(part) ?? []);
		const first = owner ?? known.slice(0, index).find((other) => mayBeSameSong(other, song));
		for (const part of song.parts) if (!owners.has(part)) owners.set(part, song);
		if (!first) return [];
		const isNamesake = first.song.name.toLowerCase() === song.song.name.toLowerCase();
		return { song: first.song.name, other: song.song.name, isNamesake, isEncore: playSameFiles(first, song) };
	});
	const copies = repeated.filter(({ isNamesake, isEncore }) => isNamesake && isEncore);
	const isDroppedTwice = copies.length > 1 && copies.length > known.length * MOST_ENCORES;
	const told = repeated.filter((song) => !song.isEncore || (isDroppedTwice && copies.includes(song)));
	return told.map(({ song, other, isNamesake }) =>
		isNamesake ? tell("song_repeated", { song }) : tell("song_repeated_as", { song, other }),
	);
}

export function knownSongOf(song: SetlistSong): KnownSong {
	const partOf = (path: string) => withoutVersion(withoutExtension(path));
	const folderAbove = (path: string) => folderOf(folderOf(path).slice(0, -1));
	const folder = readFolder(folderOf(song.stems[0]?.path ?? "")).path;
	return {
		song,
		title: withoutVersion(song.name),
		words: readWords(song.name).words.map(({ key }) => key),
		parts: new Set(song.stems.map(({ path }) => partOf(path))),
		partsAbove: song.stems.map(({ path }) => partOf(folderAbove(path) + fileNameOf(path))),
		playing: new Set(stemsInMix(song).map(({ path }) => path)),
		files: new Set(song.stems.map(({ path, fileName }) => `${readFolder(folderOf(path)).name}/${fileName}`)),
		folder,
		shelf: folderOf(folder).replace(/\d+/g, ""),
	};
}

const readFolder = remembered((folder) => {
	const [{ title, path } = { title: null, path: folder }] = findSongFolders([folder], []);
	return { name: title?.words.map(({ key }) => key).join(" ") ?? folder, path };
});

function mayBeSameSong(first: KnownSong, song: KnownSong): boolean {
	const hasSameBeats = haveSameBeats(first.song, song.song);
	// A show has a "02 Underscore" and a "06 Underscore", or "Set 1/Intro" and "Set 2/Intro", while a new mix of another
	// tempo comes from elsewhere.
	if (!hasSameBeats && lieTogether(first, song)) return false;
	return (
		first.title === song.title ||
		[...song.files].filter((file) => first.files.has(file)).length * 2 > song.files.size ||
		(hasSameBeats &&
			areAlike(first.song.durationSeconds, song.song.durationSeconds) &&
			(holdsAll(first.words, song.words) || holdsAll(song.words, first.words)))
	);
}

/** At one tempo, or as many of them: a faster mix is shorter. */
function haveSameBeats(first: SetlistSong, song: SetlistSong): boolean {
	const [bpm, otherBpm] = [first.bpm ?? 0, song.bpm ?? 0];
	return isSameBeat(bpm, otherBpm) || areAlike(bpm * first.durationSeconds, otherBpm * song.durationSeconds);
}

function areAlike(amount: number, other: number): boolean {
	return Math.min(amount, other) >= SAME_LENGTH_SHARE * Math.max(amount, other);
}

function lieTogether({ folder, shelf }: KnownSong, other: KnownSong): boolean {
	return folder === other.folder || shelf === other.shelf;
}

/** "Home korrigiert" holds "Home". */
function holdsAll(words: readonly string[], others: readonly string[]): boolean {
	return others.length > 0 && others.every((word) => words.includes(word));
}

function playSameFiles({ playing }: KnownSong, other: KnownSong): boolean {
	const files = new Set([...playing, ...other.playing]);
	return files.size === Math.max(playing.size, other.playing.size);
}
