import { wordKind } from "../roles/stemVocabulary.ts";
import { readWords } from "./nameWords.ts";
import { fileNameOf, findSongFolders, folderOf, kindsIn, withoutExtension } from "./songFolders.ts";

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
	/** The folder of the newer one's song. */
	folder: string;
	/** Whether the newer one lies where more of the song would. */
	isWithin: boolean;
}

/** Where no mark tells it, the newer one was added. What came together from several folders are several parts. */
export function pairByAge<Stem extends { path: string; isAdded?: boolean }>(
	stems: readonly Stem[],
): StemPair<Stem>[] {
	const paths = stems.map(({ path }) => path);
	const parts = readParts(paths);
	const folders = findSongFolders(paths, []);
	const named = stems.map((stem, index) => {
		const part = parts[index] ?? "";
		// Without its tempo and date
		const { words } = readWords(fileNameOf(part));
		return { stem, part, name: words.map(({ key }) => key).join(" "), folder: folders[index]?.path ?? "" };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier): StemPair<Stem> | [] => {
			const isMarked = later.part === earlier.part;
			const cameTogether = earlier.stem.isAdded && earlier.folder === later.folder;
			if (!isMarked && (!later.stem.isAdded || cameTogether)) return [];
			const isOlder = isMarked && compareAge(later.stem.path, earlier.stem.path) < 0;
			const [older, newer] = isOlder ? [later, earlier] : [earlier, later];
			return {
				older: older.stem,
				newer: newer.stem,
				isMarked,
				isNamesake: later.name === earlier.name,
				folder: newer.folder,
				isWithin: holdsMore(newer.stem.path, older.stem.path, older.folder),
			};
		}),
	);
}

/** "Home/Doubles" holds more of "Home", and "Home/Verse 2" of "Home/Verse 1". */
function holdsMore(path: string, other: string, songFolder: string): boolean {
	const [folder = "", otherFolder = ""] = [path, other].map(folderOf);
	const home = kindsIn(songFolder).has("title") ? `${songFolder}/` : folderOf(songFolder);
	return folder !== otherFolder && folder.startsWith(home);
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
		const isCounted = /(?:\((?!1\))\d+\)|V\d+)$/.test(name) || wordKind(word.toLowerCase()) === "role";
		const isCopy = names.includes(part) && names.includes(name.replace(/\(\d+\)$/, "(1)"));
		return (isCounted && !isCopy ? name : part).toLowerCase();
	});
}

/** "Home neu" and "Home FINAL 2" are "home". */
export function withoutVersion(title: string): string {
	return title.replace(VERSION, "").toLowerCase();
}

/** Below 0 if the first is older. What both begin with tells nothing, such as the folder "Show FINAL". */
function compareAge(...paths: [string, string]): number {
	const [marks = [], others = []] = paths.map((path): string[] => {
		return withoutExtension(path).toLowerCase().match(VERSION) ?? [];
	});
	const shared = [...marks, null].findIndex((mark, index) => mark !== others[index]);
	const ageOf = (all: readonly string[]) => {
		const version = all
			.slice(shared)
			.join(" ")
			.replace(/[^a-z\d.]+/g, " ");
		return `${version.includes("old") ? 0 : version.includes("final") ? 2 : 1}${version}`;
	};
	return compare(ageOf(marks), ageOf(others));
}
