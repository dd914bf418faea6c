import { textOf } from "../roles/stemNames.ts";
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
	song: string;
	/** The newer one may be more of the song, as "Home/Doubles" is of "Home", and "Home/Verse 2" of "Home/Verse 1". */
	isWithin: boolean;
}

/** Where no mark tells it, the newer one was added. What came together from several folders are several parts. */
export function pairByAge<Stem extends { path: string; isAdded?: boolean }>(
	stems: readonly Stem[],
): StemPair<Stem>[] {
	const paths = stems.map(({ path }) => path);
	const places = withoutSharedFolder(paths);
	const folders = findSongFolders(paths, []);
	const named = stems.map((stem, index) => {
		const place = places[index] ?? "";
		const part = partOf(place, places);
		// Without its tempo and date
		const name = textOf(readWords(fileNameOf(part)).words);
		const song = folders[index]?.path ?? "";
		// "Verse 1" lies in its song's folder, but "New" is that of a mix which was added.
		const home = stem.isAdded || kindsIn(song).has("title") ? `${song}/` : folderOf(song);
		return { stem, part, name, age: ageOf(place), song, home, folder: folderOf(stem.path) };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier): StemPair<Stem> | [] => {
			const isMarked = later.part === earlier.part;
			const cameTogether = earlier.stem.isAdded && earlier.song === later.song;
			if (!isMarked && (!later.stem.isAdded || cameTogether)) return [];
			const isOlder = isMarked && compare(later.age, earlier.age) < 0;
			const [older, newer] = isOlder ? [later, earlier] : [earlier, later];
			return {
				older: older.stem,
				newer: newer.stem,
				isMarked,
				isNamesake: later.name === earlier.name,
				song: newer.song,
				isWithin: newer.folder !== older.folder && newer.folder.startsWith(older.home),
			};
		}),
	);
}

/** The folder of them all tells nothing, even if it is called "Show FINAL". */
function withoutSharedFolder(paths: readonly string[]): string[] {
	let shared = folderOf(paths[0] ?? "");
	while (!paths.every((path) => folderOf(path).startsWith(shared))) shared = folderOf(shared.slice(0, -1));
	return paths.map((path) => {
		return `/${withoutExtension(folderOf(path) + fileNameOf(path)).slice(shared.length)}`;
	});
}

/** Where a file lies and what it is called, without the marks of its version. */
function partOf(place: string, places: readonly string[]): string {
	const unmarked = place.replace(VERSION, "");
	// "Home/Stems v2/Drums" beside "Home/Drums"
	const part = places.includes(unmarked) ? unmarked : unmarked.replace(/\/stems(?=\/)/i, "");
	// Browsers count copies from 1. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2" the second verse.
	const [, word = ""] = /(?<=(?<!\p{L})(\p{L}+)[\s_-]+)V\d(?!.*V\d)/u.exec(place) ?? [];
	const isCounted = /(?:\((?!1\))\d+\)|V\d+)$/.test(place) || wordKind(word.toLowerCase()) === "role";
	const isCopy = places.includes(part) && places.includes(place.replace(/\(\d+\)$/, "(1)"));
	return (isCounted && !isCopy ? place : part).toLowerCase();
}

/** "Home neu" and "Home FINAL 2" are "home". */
export function withoutVersion(title: string): string {
	return title.replace(VERSION, "").toLowerCase();
}

/** To be compared: "Drums old" is older than "Drums", and "Drums FINAL" newer than "Drums v2". */
function ageOf(place: string): string {
	const version = (place.toLowerCase().match(VERSION) ?? []).join(" ").replace(/[^a-z\d.]+/g, " ");
	return `${version.includes("old") ? 0 : version.includes("final") ? 2 : 1}${version}`;
}
