import { type Message, tell } from "../../core/messages.ts";
import { remembered } from "../../import/remembered.ts";
import { readWords } from "../../import/songs/nameWords.ts";
import { fileNameOf, findSongFolders, folderOf, withoutExtension } from "../../import/songs/songFolders.ts";
import { withoutVersion } from "../../import/songs/versionMarks.ts";
import type { SetlistSong } from "./setlistSong.ts";
import { stemsInMix } from "./songMix.ts";

/** Two songs of nearly one length differ in their names, too. */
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
}

/** Whoever drops a new mix on the setlist gets a new song. An encore plays the same files, or some of them. */
export function findRepeatedSongs(songs: readonly SetlistSong[]): Message[] {
	const known = songs.filter(({ stems }) => stems.length > 0).map(describeSong);
	const repeated = known.flatMap((song, index) => {
		const first = known.slice(0, index).find((other) => mayBeSameSong(other, song));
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

function describeSong(song: SetlistSong): KnownSong {
	const partOf = (path: string) => withoutVersion(withoutExtension(path));
	const folderAbove = (path: string) => folderOf(folderOf(path).slice(0, -1));
	return {
		song,
		title: withoutVersion(song.name),
		words: readWords(song.name).words.map(({ key }) => key),
		parts: new Set(song.stems.map(({ path }) => partOf(path))),
		partsAbove: song.stems.map(({ path }) => partOf(folderAbove(path) + fileNameOf(path))),
		playing: new Set(stemsInMix(song).map(({ path }) => path)),
		files: new Set(song.stems.map(({ path, fileName }) => `${nameFolder(folderOf(path))}/${fileName}`)),
	};
}

const nameFolder = remembered((folder) => {
	const [place] = findSongFolders([folder], []);
	return place?.title?.words.map(({ key }) => key).join(" ") ?? folder;
});

function mayBeSameSong(first: KnownSong, song: KnownSong): boolean {
	const lengths = [first, song].map((each) => each.song.durationSeconds);
	const areAsLong = Math.min(...lengths) >= SAME_LENGTH_SHARE * Math.max(...lengths);
	return (
		first.title === song.title ||
		(areAsLong && (holdsAll(first.words, song.words) || holdsAll(song.words, first.words))) ||
		[...song.parts, ...song.partsAbove].some((part) => first.parts.has(part)) ||
		[...song.files].filter((file) => first.files.has(file)).length * 2 > song.files.size
	);
}

/** "Home korrigiert" holds "Home". */
function holdsAll(words: readonly string[], others: readonly string[]): boolean {
	return others.length > 0 && others.every((word) => words.includes(word));
}

function playSameFiles({ playing }: KnownSong, other: KnownSong): boolean {
	const files = new Set([...playing, ...other.playing]);
	return files.size === Math.max(playing.size, other.playing.size);
}
