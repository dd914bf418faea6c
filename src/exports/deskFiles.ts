import { existsSync, readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { isOtherTime } from "../core/fileTimes.ts";
import { isRecord } from "../core/isRecord.ts";
import { isLink, makeFolder } from "../import/projectFs.ts";
import { haveSameContents, versionOf } from "../services/fileVersion.ts";
import { renameSafely, writeFileSafely } from "../services/safeFiles.ts";
import { moveToBackups } from "../writers/setBackups.ts";
import type { SongSlot } from "../writers/timecode/slotPlanner.ts";
import { removeUnfinishedFiles } from "./unfinishedFiles.ts";

/** Below the folder that the user chose. */
export interface DeskBundle {
	folder: string;
	/** In that folder, for what the desk takes. */
	subfolders: readonly string[];
	/** The file that tells the next export what this one wrote. */
	record: string;
}

/** A file that an export wrote, as it lay there afterwards. */
interface WrittenFile {
	/** From the bundle's folder, with "/" on every system. */
	path: string;
	/** Its song, and the place of that in the setlist; null for what tells of all songs. */
	songId: string | null;
	slotIndex: number | null;
	/** Null when nobody noted it. */
	size: number | null;
	modifiedMs: number;
}

type FileOfSong = Pick<WrittenFile, "path" | "songId" | "slotIndex">;

/**
 * The files of a bundle that exports wrote. All others are the user's, and so are these once they were changed: what
 * the operator did to a cue sheet or to a song is in no other place.
 */
export interface DeskFiles {
	/** What has the file's name and is the user's goes to "Backups", and is back when `make` throws. */
	write<Result>(
		path: string,
		song: Pick<SongSlot, "songId" | "slotIndex"> | null,
		make: (wholePath: string) => Result | Promise<Result>,
	): Promise<Result>;
	/** Some disks do not tell "Intro" from "intro", and write "é" in another way. */
	isSame(path: string, otherPath: string): boolean;
	/** What was changed goes to "Backups". */
	remove(isOutdated: (file: WrittenFile) => boolean): void;
	/** With these contents, and the list of files. */
	writeRecord(contents: string): void;
	/** What has gone to "Backups" so far, by the paths that it had. */
	backups: string[];
}

/** Anybody can have changed the record. What the exports write for a song ends in its timecode. */
const OWN_PATH = /^(?:(?:Songs|Cues)\/[^/\\]+_\d\d(?:-\d\d){3}\.\w+|info\.\w+|README_\w+\.txt)$/;

/** Throws when there can be no such folders. */
export function openDeskFiles(outputDir: string, bundle: DeskBundle): DeskFiles {
	const folder = join(outputDir, bundle.folder);
	for (const place of [folder, ...bundle.subfolders.map((name) => join(folder, name))]) {
		makeOwnFolder(place);
		removeUnfinishedFiles(place);
	}
	const recordPath = join(folder, bundle.record);
	const text = readText(recordPath);
	const backups: string[] = [];
	const backUp = (path: string) => {
		const backup = moveToBackups(folder, join(folder, path));
		backups.push(path);
		return backup;
	};
	if (text !== "" && !isOfExport(text)) backUp(bundle.record);
	let files = readWrittenFiles(folder, text);
	const isSame = (path: string, otherPath: string) => isSameFile(folder, path, otherPath);
	const isOwn = (path: string) =>
		files.some((file) => isSame(file.path, path) && isUntouched(folder, { ...file, path }));
	const writeRecord = (contents: string) => {
		const ending = contents.endsWith("\n") ? "\n" : "";
		writeFileSafely(recordPath, JSON.stringify({ ...parseRecord(contents), files }, null, 2) + ending);
	};
	return {
		async write(path, song, make) {
			const wholePath = join(folder, path);
			const backup = existsSync(wholePath) && !isOwn(path) ? backUp(path) : null;
			try {
				const result = await make(wholePath);
				// Copied without its time, an own file seems changed.
				if (backup && haveSameContents(backup, wholePath)) {
					rmSync(backup);
					backups.pop();
				}
				const others = files.filter((file) => !isSame(file.path, path));
				const { songId = null, slotIndex = null } = song ?? {};
				files = [...others, ...describeFile(folder, { path, songId, slotIndex })];
				// An export that is cut off has to leave word of what it wrote.
				await tryToWrite(() => writeRecord(readText(recordPath)));
				return result;
			} catch (error) {
				if (backup) {
					renameSafely(backup, wholePath);
					backups.pop();
				}
				throw error;
			}
		},
		isSame,
		remove(isOutdated) {
			for (const file of files.filter(isOutdated)) {
				const wholePath = join(folder, file.path);
				try {
					if (isUntouched(folder, file)) rmSync(wholePath);
					else if (existsSync(wholePath)) backUp(file.path);
				} catch {
					// Another program holds it. The next export tries again.
				}
			}
			files = files.filter(({ path }) => existsSync(join(folder, path)));
		},
		writeRecord,
		backups,
	};
}

/** What lies behind a link is not the export's to replace, and the desk may look for its files here. */
function makeOwnFolder(path: string): void {
	if (isLink(path)) throw new Error(`ELOOP: a link, mkdir '${path}'`);
	makeFolder(path);
}

function isSameFile(folder: string, path: string, otherPath: string): boolean {
	if (path === otherPath) return true;
	const nameOnDisk = (name: string) => name.normalize("NFC").toLowerCase();
	const numberOnDisk = (name: string) => versionOf(join(folder, name))?.fileNumber;
	return nameOnDisk(path) === nameOnDisk(otherPath) && numberOnDisk(path) === numberOnDisk(otherPath);
}

/** Not a file of the user's that has the record's name. */
function isOfExport(text: string): boolean {
	const { files, slotPlan } = parseRecord(text);
	return isRecord(slotPlan) || (Array.isArray(files) && files.some(isWrittenFile));
}

function readWrittenFiles(folder: string, text: string): WrittenFile[] {
	const { files, songs, slotPlan } = parseRecord(text);
	if (Array.isArray(files)) return files.filter(isWrittenFile);
	// Older exports noted neither sizes nor times. Their audio counts as it is, for a disk may hold no second copy.
	const slots = recordsOf(isRecord(slotPlan) ? slotPlan.songSlots : null);
	return recordsOf(songs).flatMap(({ status, relativePath, songWav, cueFile }, slotIndex) => {
		const songId = String(slots[slotIndex]?.songId);
		const describe = (path: unknown) => {
			const ownPath = String(path)
				.replaceAll("\\", "/")
				.replace(/^CuePoints\//, "");
			return OWN_PATH.test(ownPath) ? describeFile(folder, { path: ownPath, songId, slotIndex }) : [];
		};
		const mixes = [status === "skipped" ? null : relativePath, songWav].flatMap(describe);
		return [...mixes, ...describe(cueFile).map((file) => ({ ...file, size: null }))];
	});
}

function isWrittenFile(file: unknown): file is WrittenFile {
	return isRecord(file) && typeof file.path === "string" && OWN_PATH.test(file.path);
}

function describeFile(folder: string, file: FileOfSong): WrittenFile[] {
	const status = statSync(join(folder, file.path), { throwIfNoEntry: false });
	return status ? [{ ...file, size: status.size, modifiedMs: status.mtimeMs }] : [];
}

function isUntouched(folder: string, { path, size, modifiedMs }: WrittenFile): boolean {
	const status = statSync(join(folder, path), { throwIfNoEntry: false });
	return status?.size === size && !isOtherTime(status.mtimeMs - modifiedMs);
}

function readText(path: string): string {
	try {
		return readFileSync(path, "utf8");
	} catch {
		// The first export into this folder.
		return "";
	}
}

function parseRecord(text: string): Record<string, unknown> {
	try {
		const record: unknown = JSON.parse(text);
		return isRecord(record) ? record : {};
	} catch {
		return {};
	}
}

function recordsOf(list: unknown): Record<string, unknown>[] {
	return Array.isArray(list) ? list.filter(isRecord) : [];
}

/** For what the songs serve without: the operator still has all that the desk takes. */
export async function tryToWrite(write: () => unknown): Promise<void> {
	try {
		await write();
	} catch {
		// The next export tries again.
	}
}
