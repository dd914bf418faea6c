import { textOf } from "../roles/stemNames.ts";
import { wordKind } from "../roles/stemVocabulary.ts";
import { readWords } from "./nameWords.ts";
import { fileNameOf, findSongFolders, folderOf, kindsIn, withoutExtension } from "./songFolders.ts";

const AGE = "(?:old|neu|new|final|copy|[ck]opi[ae])";
/**
 * "Drums v2", "Home_v2_Drums", "Stems v2/Drums", "Drums (FINAL)", "Drums FINAL 2", "New mix/Drums", "Drums - Kopie" and "Drums (1)", but
 * "New Piano" is a sound.
 */
const MARKS = [
	"v\\d+(?:\\.\\d+)?(?![\\p{L}\\p{N}])",
	`${AGE}(?:[\\s_-]?(?:mix|stems|\\d))*(?=(?:[\\s_().v\\d-]|${AGE})*(?:$|[/\\\\]))`,
	"(?<=\\()\\d+(?=\\)$)",
];
const VERSION = new RegExp(`[\\s_/\\\\(-]+(?:${MARKS.join("|")})\\)?`, "giu");
/** "2026-12-30", "20261230" and "30.12.26", but "121530" may be the time of a take. */
const DATE = /[\s_/\\(-]+(?:20\d\d([-_.]?)[01]\d\1[0-3]\d|[0-3]?\d\.[01]?\d\.(?:20)?2\d)(?!\d)\)?/g;
/** "30.12", but what came together as "Gtr 1.01" and "Gtr 2.01" are takes. */
const DAY = /[\s_/\\(-]+[0-3]?\d\.[01]\d\.?(?!\d)\)?/g;
/**
 * Other words for "old", wherever they stand. What is not to be used counts as lying in a folder "old". But "Vocals Backup"
 * and "Chor Backup" sing.
 */
const OLD: readonly [RegExp, string][] = [
	[/(?<=\/)(?:copy|[ck]opi[ae]) (?:of|von|de|di) ([^/]*)/gi, "$1 old"],
	[/[\s_-]+bak(?=$|\/)|(?<![\s_/-](?:vo|bg?v|gesang|lead|cho)\p{L}*[\s_-]*)[\s_/-]+backup$/giu, " old"],
	// "Drums (conflicted copy 2024-03-02)"
	[/\s*\([^/()]*[ck]onfli[^/()]*\)/gi, " old"],
	[/\/([^/]*?)[\s_([-]*(?<!\p{L})(?:do[\s_]not[\s_]use|unused)(?!\p{L})[\s_)\]/-]*/giu, "/old/$1"],
];
const OLD_FOLDER = /(?:^|\/)[\s_]*old\//i;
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
		const undated = part.replace(DATE, "");
		const unmarked = undated.replace(DAY, "");
		// "Drums v2 96bpm 30.12" is "drums 96bpm 30.12" as a part, "drums 96bpm" unmarked and "drums" by name.
		const name = textOf(readWords(fileNameOf(unmarked)).words);
		const { title = null, path: song = "" } = folders[index] ?? {};
		const folder = folderOf(stem.path);
		// Where more of the song may lie: beside "Home/Verse 1", but not beside "New", which came later.
		const home = stem.isAdded || kindsIn(song).has("title") ? `${song}/` : folderOf(song);
		// Folders on a desktop have no song in common.
		return { stem, place, part, undated, unmarked, name, song, home: title ? home : folder, folder };
	});
	return named.flatMap((later, index) =>
		named.slice(0, index).flatMap((earlier): StemPair<Stem> | [] => {
			const isMarked =
				later.undated === earlier.undated ||
				Boolean(later.stem.isAdded && later.unmarked === earlier.unmarked);
			const cameLater = later.stem.isAdded && !(earlier.stem.isAdded && earlier.song === later.song);
			if (!isMarked && !cameLater) return [];
			// Whoever adds another folder or an older date wants to hear that, but not "Drums old" beside "Drums".
			const isTold = !cameLater || (later.part === earlier.part && later.folder === earlier.folder);
			const isOlder = isMarked && isTold && isOlderVersion(later.place, earlier.place);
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

/** What somebody has put aside, unless that is all there is. */
export function findUnused<Stem extends { path: string }>(stems: readonly Stem[]): Stem[] {
	const places = withoutSharedFolder(stems.map(({ path }) => path));
	const unused = stems.filter((_, index) => OLD_FOLDER.test(places[index] ?? ""));
	return unused.length < stems.length ? unused : [];
}

/** The folder of them all tells nothing, even if it is called "Show FINAL". */
function withoutSharedFolder(paths: readonly string[]): string[] {
	let shared = folderOf(paths[0] ?? "");
	while (!paths.every((path) => folderOf(path).startsWith(shared))) shared = folderOf(shared.slice(0, -1));
	return paths.map((path) => {
		const place = `/${withoutExtension(folderOf(path) + fileNameOf(path)).slice(shared.length)}`;
		return OLD.reduce((read, [words, mark]) => read.replace(words, mark), place);
	});
}

/** Where a file lies and what it is called, without the marks of its version. */
function partOf(place: string, places: readonly string[]): string {
	const unmarked = place.replace(VERSION, "");
	// "Home/Stems v2/Drums" beside "Home/Drums"
	const part = places.includes(unmarked) ? unmarked : unmarked.replace(/\/stems(?=\/)/i, "");
	// Browsers count copies from 1, and "Gtr - Copy (2)" is one. "Gtr (2)" beside "Gtr" is the second guitar, and "Vox V2"
	// the second verse.
	const [, word = ""] = /(?<=(?<!\p{L})(\p{L}+)[\s_-]+)V\d(?!.*V\d)/u.exec(place) ?? [];
	const isCounted =
		/(?:(?<![Cc]opy |[Kk]opie )\((?!1\))\d+\)|V\d+)$/.test(place) || wordKind(word.toLowerCase()) === "role";
	const isCopy = places.includes(part) && places.includes(place.replace(/\(\d+\)$/, "(1)"));
	return (isCounted && !isCopy ? withoutMarks(place) : part).toLowerCase();
}

/** "Vox V1 v2" is the first verse again, and "Gtr (2) FINAL" the second guitar. */
function withoutMarks(name: string, lasting = /V\d|\((?!1\))\d/): string {
	return name.replace(VERSION, (mark) => (lasting.test(mark) ? mark : ""));
}

/** "Drums" of "Drums v2", "Drums (1)" and "Drums 30.12", but "Drums old" takes nobody's place. */
export function nameOfVersions(name: string): string {
	return withoutMarks(name, /V\d|\((?!1\))\d|[Oo][Ll][Dd]/)
		.replace(DATE, "")
		.replace(DAY, "");
}

/** "Home neu" and "Home FINAL 2" are "home". */
export function withoutVersion(title: string): string {
	return title.replace(VERSION, "").toLowerCase();
}

/** "Drums old" is older than "Drums", and "Drums v2" than "Drums FINAL", but nothing tells which of "v2" and "new" is. */
function isOlderVersion(place: string, other: string): boolean {
	const [age, otherAge] = [ageOf(place), ageOf(other)];
	const isTold = age[0] !== otherAge[0] || wordsIn(otherAge).startsWith(wordsIn(age));
	return isTold && compare(age, otherAge) < 0;
}

/** "30.12.26" as "26.12.30" */
function dayOf(place: string): string {
	const [date = ""] = place.match(DATE)?.slice(-1) ?? [];
	return date.replace(/[^\d.]/g, "").replace(/^(\d\d?)\.(\d\d?)\.?(?:20)?(\d*)$/, "$3.$2.$1");
}

function ageOf(place: string): string {
	const version = (place.toLowerCase().match(VERSION) ?? []).join(" ").replace(/[^a-z\d.]+/g, " ");
	return `${version.includes("old") ? 0 : version.includes("final") ? 2 : 1} ${dayOf(place)}${version}`;
}

function wordsIn(age: string): string {
	return age.replace(/[^a-z]/g, "");
}
