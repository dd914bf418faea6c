import { wordKind } from "../roles/stemVocabulary.ts";
import { readWords } from "./nameWords.ts";
import { fileNameOf, findSongFolders, folderOf, type SongFolder, withoutExtension } from "./songFolders.ts";

const AGE = "(?:old|neu|new|final|kopie|copy)";
/**
 * "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)", "Drums FINAL 2", "New mix/Drums", "Drums - Kopie" and "Drums (1)", but
 * "New Piano" is a sound.
 */
const MARKS = [
	"v\\d+(?:\\.\\d+)?(?![\\p{L}\\p{N}])",
	`${AGE}(?:[\\s_-]?(?:mix|\\d+))*(?=(?:[\\s_().v\\d-]|${AGE})*(?:$|[/\\\\]))`,
	"(?<=\\()\\d+(?=\\)$)",
];
const VERSION = new RegExp(`[\\s_/\\\\(-]+(?:${MARKS.join("|")})\\)?`, "giu");
const { compare } = new Intl.Collator("en", { numeric: true });

/** Two stems of which the newer may take the place of the older. */
export interface StemPair<Stem> {
	older: Stem;
	newer: Stem;
	/** Nothing but the mark of the version differs. */
	isMarked: boolean;
	isNamesake: boolean;
	/** Where the newer one lies. */
	folder: string;
	/** As seen from the older one. */
	distance: "same folder" | "same song" | "elsewhere";
}

/** Where no mark tells it, the newer one was added. What came together from several folders are several parts. */
export function pairByAge<Stem extends { path: string; isAdded?: boolean }>(
	stems: readonly Stem[],
): StemPair<Stem>[] {
	const paths = stems.map(({ path }) => path);
	const parts = readParts(paths);
	const folders = findSongFolders(paths, []);
	const around = findSongFolders(
		folders.map(({ path }) => path),
		[],
	);
	const named = stems.map((stem, index) => {
		const part = parts[index] ?? "";
		// Without its tempo and date. What is downloaded again gets a "(1)", where a second guitar has a "(2)".
		const { words } = readWords(fileNameOf(part).replace("(1)", ""));
		const name = words.map(({ key }) => key).join(" ");
		const folder = folders[index] ?? { path: folderOf(stem.path), title: null, sortedBy: "" };
		// Nobody's songs are all that lies in "Downloads".
		const home = around[index]?.title && isPartOfSong(folder) ? around[index].path : folder.path;
		return { stem, part, name, folder, home, addedFrom: stem.isAdded ? folder.path : null };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier): StemPair<Stem> | [] => {
			const isMarked = later.part === earlier.part;
			if (!isMarked && (!later.addedFrom || later.addedFrom === earlier.addedFrom)) return [];
			const isOlder = isMarked && compareAge(later.stem.path, earlier.stem.path) < 0;
			const [older, newer] = isOlder ? [later, earlier] : [earlier, later];
			return {
				older: older.stem,
				newer: newer.stem,
				isMarked,
				isNamesake: later.name === earlier.name,
				folder: newer.folder.path,
				distance: distanceBetween(older, newer.folder),
			};
		}),
	);
}

/** "Home/Verse 1" lies in its song, "Tour/02 Morgen" and "Tour/01 Intro" in the folder of many. */
function isPartOfSong({ title }: SongFolder): boolean {
	return title !== null && !title.number && title.words.every(({ key }) => wordKind(key) !== "title");
}

/**
 * "Home/Doubles" below "Home" and "Home/Verse 2" beside "Home/Verse 1" belong to the same song as it is, while another
 * "Home" is the song once more, also where one of them is "02 Home".
 */
function distanceBetween(
	{ folder, home }: { folder: SongFolder; home: string },
	newer: SongFolder,
): StemPair<unknown>["distance"] {
	const nameOf = ({ title, sortedBy }: SongFolder) =>
		(title?.words ?? []).map(({ key }) => key).join(" ") + sortedBy;
	if (nameOf(newer) === nameOf(folder)) return newer.path === folder.path ? "same folder" : "elsewhere";
	return `${newer.path}/`.startsWith(`${home}/`) ? "same song" : "elsewhere";
}

/** Where files lie and what they are called, without the marks of their versions. */
function readParts(paths: readonly string[]): string[] {
	const names = paths.map(withoutExtension);
	return names.map((name) => {
		const unmarked = name.replace(VERSION, "");
		// "Home/Stems v2/Drums" beside "Home/Drums"
		const part = names.includes(unmarked) ? unmarked : unmarked.replace(/[/\\]stems(?=[/\\])/i, "");
		// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
		const [, word = ""] = /(?<=(?<!\p{L})(\p{L}+)[\s_-]+)V\d(?!.*V\d)/u.exec(name) ?? [];
		const isCounted = /(?:\(\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = names.includes(part) && names.includes(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	});
}

/** "Home neu" and "Home FINAL 2" are "home". */
export function withoutVersion(title: string): string {
	return title.replace(VERSION, "").toLowerCase();
}

/** Below 0 if the first is older. What both have in common tells nothing, such as the folder "Show FINAL". */
function compareAge(path: string, otherPath: string): number {
	const [marks = [], otherMarks = []] = [path, otherPath].map((file): string[] => {
		return withoutExtension(file).toLowerCase().match(VERSION) ?? [];
	});
	const difference = marks.findIndex((mark, index) => mark !== otherMarks[index]);
	const ageOf = (all: readonly string[]) => {
		const different = all.slice(difference < 0 ? marks.length : difference);
		const version = different.join(" ").replace(/[^a-z\d.]+/g, " ");
		const rank = version.includes("old") ? 0 : version.includes("final") ? 2 : 1;
		return `${rank}${version}`;
	};
	return compare(ageOf(marks), ageOf(otherMarks));
}
