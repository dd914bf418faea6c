import type { FolderEntry } from "../../import/fileRecords.ts";
import type { ImportedStem, ImportResult } from "../../import/importPipeline.ts";
import { partitionStems } from "../../import/songs/songArrangement.ts";
import { fileNameOf } from "../../import/songs/songFolders.ts";
import type { SetlistSong } from "../../planning/setlist/setlistSong.ts";
import { coveredMixes } from "../../planning/setlist/songMix.ts";
import { type TextKey, t } from "../texts/texts.ts";

/** What leads the band is a click, timecode or, by any other role, a cue. */
const KINDS = new Map<string, TextKey>([
	["Click", "import.click"],
	["LTC", "import.timecode"],
]);

/** In a sentence; the list below it holds all. */
const MOST_NAMED = 3;

export function isArchive(path: string): boolean {
	return /\.zip$/i.test(path);
}

/** They stay packed, because the same stems often lie beside them. */
export function findPackedArchives(folder: readonly FolderEntry[]): string[] {
	// On foreign disks, macOS puts a companion beside every file ("._Home.zip").
	return folder
		.filter(({ name, isDirectory }) => isArchive(name) && !isDirectory && !name.startsWith("._"))
		.map(({ path }) => path);
}

/** What an import did not take. */
export interface FilesNotTaken {
	/** Archives of which nothing could be unpacked. */
	broken: { zipPath: string; reason: string }[];
	/** Files of the others that could not be unpacked. */
	lost: string[];
	/** Archives in folders and in other archives. */
	packed: string[];
}

export interface SilentFiles {
	title: string;
	message: string;
	files: string[];
}

/** Names these, the files that the import left out or muted, and those whose click the audience hears. */
export function describeSilentFiles(
	{ stems }: ImportResult,
	songs: readonly SetlistSong[],
	{ broken, lost, packed }: FilesNotTaken,
): SilentFiles {
	const { technical: leftOut, buildable } = partitionStems(stems);
	const alone = leftOut.filter(({ songArrangementType }) => songArrangementType === "technical_only");
	const ofSongs = leftOut.filter((stem) => !alone.includes(stem));
	const guides = ofSongs.filter(({ detectedRole }) => !KINDS.has(detectedRole));
	const replaced = ofSongs.filter((stem) => !guides.includes(stem));
	const copies = stems.filter((stem) => !leftOut.includes(stem) && !buildable.includes(stem));
	const old = songs.flatMap((song) => song.stems.filter(({ muted }) => muted));
	const missed = [
		...broken.map(({ zipPath, reason }) => ({
			files: [zipPath],
			reason: t("import.broken", { name: fileNameOf(zipPath), reason }),
		})),
		{ files: lost, reason: t("import.notUnpacked", { n: lost.length }) },
		{ files: packed, reason: t("import.packed") },
		// A song may be called "Klick".
		{
			files: alone.map(({ filePath }) => filePath),
			reason: t("import.withoutSong", {
				kinds: kindsOf(alone),
				names: nameSome(alone.map(({ originalFileName }) => originalFileName)),
			}),
		},
		{ files: guides.map(({ filePath }) => filePath), reason: t("import.guides") },
		{
			files: old.map(({ path }) => path),
			reason: t("import.old", { names: nameSome(old.map(({ fileName }) => fileName)) }),
		},
	].filter(({ files }) => files.length > 0);
	const clicking = buildable.filter(({ holdsClick }) => holdsClick).map(({ filePath }) => filePath);
	const unneeded = [
		{
			files: replaced.map(({ filePath }) => filePath),
			reason: t("import.leftOut", { kinds: kindsOf(replaced) }),
		},
		{ files: copies.map(({ filePath }) => filePath), reason: t("import.copies") },
		{ files: songs.flatMap(coveredMixes).map(({ path }) => path), reason: t("import.muted") },
	];
	const reasons = [...missed, { files: clicking, reason: t("import.clicking") }, ...unneeded].filter(
		({ files }) => files.length > 0,
	);
	const heard = clicking.length > 0 ? "import.clicking.title" : "import.unneeded";
	return {
		title: t(missed.length > 0 ? "import.silent" : heard),
		message: reasons.map(({ reason }) => reason).join(" "),
		files: reasons.flatMap(({ files }) => files),
	};
}

function kindsOf(stems: readonly ImportedStem[]): string {
	return [...new Set(stems.map(({ detectedRole }) => t(KINDS.get(detectedRole) ?? "import.cues")))].join(
		", ",
	);
}

export function nameSome(names: readonly string[]): string {
	return [...names.slice(0, MOST_NAMED), ...(names.length > MOST_NAMED ? ["…"] : [])].join(", ");
}
