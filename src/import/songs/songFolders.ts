import { groupBy } from "../../core/groupBy.ts";
import { remembered } from "../remembered.ts";
import { keyOf, kindsOfWords, startsWithNumber } from "../roles/stemNames.ts";
import { classifyStemRole } from "../roles/stemRoleClassifier.ts";
import {
	CONTAINER_WORDS,
	COUNTED_WORDS,
	FOLDER_ROLE_WORDS,
	isArticle,
	type WordKind,
} from "../roles/stemVocabulary.ts";
import { keyIn, type NameWord, type NameWords, readWords } from "./nameWords.ts";
import { isInBrackets, type SongTitle } from "./songTitles.ts";

/** An extracted archive; its top-level files lie in a folder that is not named after it. */
export interface ImportedArchive {
	zipPath: string;
	extractRoot: string;
}

/** Where a file stands: the nearest folder above it with a name of its own, and what lies between. */
export interface SongFolder {
	path: string;
	/** Null where only places of the machine stand above the file. */
	title: SongTitle | null;
	/** Names of the folders in between, which may speak of a role ("Takes/Drums"). */
	sortedBy: string;
}

const HOME = "(?:[a-z]:)?/(?:Users|home)/[^/]+";
const USUAL_FOLDER = "(?:Desktop|Schreibtisch|Downloads|Documents|Dokumente|Music|Musik)";
/** "com~apple~CloudDocs", "GoogleDrive-anna@example.com", "OneDrive - Band". */
const CLOUD_FOLDER =
	"(?:Library/(?:Mobile Documents|CloudStorage)(?:/[^/]+)?|" +
	"(?:iCloudDrive|OneDrive|Dropbox|Google ?Drive)(?: ?[-(][^/]*)?)(?:/(?:My Drive|Meine Ablage))?";

/** Folders that say nothing about what lies in them. */
const PLACES = [
	/^(?:[a-z]:)?(?:\/(?:Users|home|Volumes|mnt|media|run\/media\/[^/]+)(?:\/[^/]+)?)?$/i,
	new RegExp(`^${HOME}(?:/${CLOUD_FOLDER})?(?:/${USUAL_FOLDER})?$`, "i"),
	/^[a-z]:\/(?:My Drive|Meine Ablage)$/i,
	/^(?:\/private)?\/(?:tmp|var)$/,
	/\/zip-imports(?:\/[^/]+)?$/,
	// What systems and clouds call archives by themselves.
	/\/(?:archive?(?:[ -]\d+)?|drive-download-[^/]+)\.zip$/i,
];

/** Only Windows separates with "\\"; elsewhere it is a character of names. */
function slashed(path: string): string {
	return /^(?:[a-z]:)?\\/i.test(path) ? path.replaceAll("\\", "/") : path;
}

/** With whole umlauts, which disks of Macs split: "Über Es" is no E flat. */
export function fileNameOf(path: string): string {
	const slashes = slashed(path);
	return slashes.slice(slashes.lastIndexOf("/") + 1).normalize("NFC");
}

export function withoutExtension(path: string): string {
	return path.slice(0, path.lastIndexOf("."));
}

/** With the last slash. */
export function folderOf(path: string): string {
	const slashes = slashed(path);
	return slashes.slice(0, slashes.lastIndexOf("/") + 1);
}

/** The archive that a file came out of, and what it is called in there; else its whole path. */
export function findArchive(
	filePath: string,
	archives: readonly ImportedArchive[],
): { archive?: ImportedArchive; name: string } {
	const path = slashed(filePath);
	const archive = archives.find(({ extractRoot }) => path.startsWith(`${slashed(extractRoot)}/`));
	return { archive, name: archive ? path.slice(archive.extractRoot.length + 1) : path };
}

/** The folder of every file; files of the same song folder share the record's `path`. */
export function findSongFolders(
	filePaths: readonly string[],
	archives: readonly ImportedArchive[],
): SongFolder[] {
	const places = filePaths.map((path) => {
		const { archive, name } = findArchive(path, archives);
		return archive ? `${slashed(archive.extractRoot)}/${fileNameOf(archive.zipPath)}/${name}` : name;
	});
	const songs = tellSongs(places);
	const findFolder: (path: string) => SongFolder = remembered((path) => {
		if (PLACES.some((place) => place.test(path))) return { path, title: null, sortedBy: "" };
		const folderName = fileNameOf(path);
		const name = readWords(folderName);
		const isSong = songs.get(path);
		const words = isSong ? [...name.words] : isSong === false ? [] : withoutContainerWords(name);
		const number = (startsWithNumber(words, name) && words.shift()) || null;
		if (words.length > 0) return { path, title: { name, words, number, version: 0 }, sortedBy: "" };
		const above = findFolder(parentOf(path));
		if (above.title && isOneOfKeys(path, places)) {
			const facts = [...name.facts, ...above.title.name.facts];
			return { path, title: { ...above.title, name: { ...above.title.name, facts } }, sortedBy: "" };
		}
		return { ...above, sortedBy: `${above.sortedBy}/${folderName}` };
	});
	return places.map((path) => findFolder(parentOf(path)));
}

/** "Home/Key of G" and "Home/Key of A" are two songs, but "Home/Bass (E)" and "Home/Gtr (A)" hold stems of one. */
function isOneOfKeys(folder: string, filePaths: readonly string[]): boolean {
	const key = keyIn(readWords(fileNameOf(folder)));
	if (!key || kindsIn(folder).has("role")) return false;
	const parent = `${parentOf(folder)}/`;
	const beside = filePaths.filter((path) => path.startsWith(parent));
	return beside.some(
		(path) => (keyIn(readWords(path.slice(parent.length).split("/")[0] ?? "")) ?? key) !== key,
	);
}

function parentOf(path: string): string {
	return path.slice(0, Math.max(path.lastIndexOf("/"), 0));
}

/**
 * Whether folders are songs, where their files and neighbours tell it better than their names. Beside "Drums" and "Bass",
 * "Gtr L" is none when the files in it are called after songs. Among songs, "Strings" is one when it holds several kinds of
 * stems.
 */
function tellSongs(filePaths: readonly string[]): Map<string, boolean> {
	const folders = groupBy(filePaths, parentOf);
	const isTitled = (path: string) => kindsIn(path).has("title");
	const sortsSongs = (folder: string) => {
		const kinds = kindsIn(folder);
		const files = folders.get(folder) ?? [];
		// Nothing remains of "Con click".
		return (kinds.size === 0 || kinds.has("role")) && files.filter(isTitled).length > files.length / 2;
	};
	const holdsStems = (folder: string) => {
		const stems = (folders.get(folder) ?? []).filter((file) => !isTitled(file));
		const roles = stems.map((file) => classifyStemRole(fileNameOf(file)));
		return new Set(roles.flatMap(({ role, stemCategory }) => (stemCategory === "song" ? role : []))).size > 1;
	};
	const told = [...groupBy(folders.keys(), parentOf).values()].flatMap((siblings): [string, boolean][] => {
		const untitled = siblings.filter((folder) => !isTitled(folder));
		const titled = siblings.length - untitled.length;
		const sorting = untitled.filter(sortsSongs);
		if (sorting.length > siblings.length / 2) return sorting.map((folder) => [folder, false]);
		const songs = titled > 1 && titled >= untitled.length ? untitled.filter(holdsStems) : [];
		return songs.map((folder) => [folder, true]);
	});
	return new Map(told);
}

export function kindsIn(path: string): Set<WordKind> {
	return new Set(kindsOfWords(readWords(fileNameOf(path)).words));
}

/** "Night Drive Stems 2" is "Night Drive"; nothing is left of "Stems" and "Lead Vocals". */
function withoutContainerWords(name: NameWords): NameWord[] {
	const { words } = name;
	const isNumber = (word: NameWord | undefined) => /^\d{1,3}$/.test(word?.key ?? "");
	// "Henry V" is no version.
	const isContainer = (word: NameWord | undefined) =>
		word !== undefined &&
		CONTAINER_WORDS.has(word.key) &&
		(word.key !== "v" || isNumber(words[words.indexOf(word) + 1]));
	// "New Stems" may be those of "Home", but "Neu" is a title.
	const isNew = ({ key }: NameWord) => words.length > 1 && /^(?:new|neu)$/.test(key);
	const sortsFiles = (word: NameWord) =>
		isContainer(word) || FOLDER_ROLE_WORDS.has(word.key) || isNumber(word) || isNew(word);
	if (FOLDER_ROLE_WORDS.has(keyOf(words)) || (words.every(sortsFiles) && !words.every(isNumber))) return [];

	const title = [...words];
	const isLonger = () => !title.slice(0, -1).every(isArticle);
	while (isLonger() && (isContainer(title.at(-1)) || (isNumber(title.at(-1)) && isContainer(title.at(-2)))))
		title.pop();
	// "Track 01 - Night Drive"
	const part = title.findIndex((word) => word.opensPart);
	const [first, ...counts] = title.slice(0, part);
	const opensTitle = isContainer(first) || COUNTED_WORDS.has(first?.key ?? "");
	// "Nr. 3 (Reprise)" has no other title.
	if (opensTitle && counts.every(sortsFiles) && !isInBrackets({ name }, [title.slice(part)]))
		title.splice(0, part);
	return title;
}
