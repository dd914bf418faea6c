import { existsSync, readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../core/isRecord.ts";
import { renameSafely, writeFileSafely } from "../services/safeFiles.ts";
import { moveToBackups } from "../writers/setBackups.ts";
import type { SongSlot } from "../writers/timecode/slotPlanner.ts";

/** Below the folder that the user chose. */
export interface DeskBundle {
	folder: string;
	/** The file that tells the next export what this one wrote. */
	record: string;
}

/** A file that an export wrote, as it lay there afterwards. */
interface WrittenFile {
	/** From the bundle's folder, with "/" on every system. */
	path: string;
	/** Its song, and the place of that in the setlist. */
	songId: string;
	slotIndex: number;
	size: number;
	modifiedMs: number;
}

/**
 * The files of a bundle that exports wrote. All others are the user's, and so are these once they were changed: what
 * the operator did to a cue sheet or to a song is in no other place.
 */
export interface DeskFiles {
	/** What has the file's name and is the user's goes to "Backups", and is back when `make` throws. */
	write<Result>(
		path: string,
		song: Pick<SongSlot, "songId" | "slotIndex">,
		make: (wholePath: string) => Result | Promise<Result>,
	): Promise<Result>;
	/** What was changed goes to "Backups". */
	remove(isOutdated: (file: WrittenFile) => boolean): void;
	/** To be called when the record's own contents are written. */
	note(): void;
}

/** Sticks keep times in steps of two seconds. */
const TIME_STEP_MS = 2000;

/** Anybody can have changed the record. What the exports write ends in its timecode. */
const OWN_PATH = /^(?:Songs|Cues)\/[^/\\]+_\d\d(?:-\d\d){3}\.\w+$/;

export function openDeskFiles(outputDir: string, bundle: DeskBundle): DeskFiles {
	const folder = join(outputDir, bundle.folder);
	const recordPath = join(folder, bundle.record);
	let files = readWrittenFiles(folder, readText(recordPath));
	const isOwn = (path: string) =>
		files.some((file) => isSameName(file.path, path) && isUntouched(folder, { ...file, path }));
	const note = () => {
		const text = readText(recordPath);
		const ending = text.endsWith("\n") ? "\n" : "";
		writeSideFile(recordPath, JSON.stringify({ ...parseRecord(text), files }, null, 2) + ending);
	};
	return {
		async write(path, { songId, slotIndex }, make) {
			const wholePath = join(folder, path);
			const backup = existsSync(wholePath) && !isOwn(path) ? moveToBackups(folder, wholePath) : null;
			try {
				const result = await make(wholePath);
				const others = files.filter((file) => file.path !== path);
				files = [...others, ...describeFile(folder, { path, songId, slotIndex })];
				// An export that is cut off has to leave word of what it wrote.
				note();
				return result;
			} catch (error) {
				if (backup) renameSafely(backup, wholePath);
				throw error;
			}
		},
		remove(isOutdated) {
			for (const file of files.filter(isOutdated)) removeOwnFile(folder, file);
			files = files.filter(({ path }) => existsSync(join(folder, path)));
		},
		note,
	};
}

/** Some disks do not tell "Intro" from "intro", and write "é" in another way. */
export function isSameName(one: string, other: string): boolean {
	const nameOnDisk = (name: string) => name.normalize("NFC").toLowerCase();
	return nameOnDisk(one) === nameOnDisk(other);
}

function readWrittenFiles(folder: string, text: string): WrittenFile[] {
	const { files, songs, slotPlan } = parseRecord(text);
	if (Array.isArray(files)) return files.filter(isWrittenFile);
	// Older exports noted neither sizes nor times, so their files count as they are.
	const slots = recordsOf(isRecord(slotPlan) ? slotPlan.songSlots : null);
	return recordsOf(songs).flatMap(({ status, relativePath, songWav, cueFile }, slotIndex) => {
		const songId = String(slots[slotIndex]?.songId);
		const named = [status === "skipped" ? null : relativePath, songWav, cueFile].map(String);
		const paths = named.map((path) => path.replaceAll("\\", "/").replace(/^CuePoints\//, ""));
		return paths
			.filter((path) => OWN_PATH.test(path))
			.flatMap((path) => describeFile(folder, { path, songId, slotIndex }));
	});
}

function isWrittenFile(file: unknown): file is WrittenFile {
	return isRecord(file) && typeof file.path === "string" && OWN_PATH.test(file.path);
}

function describeFile(
	folder: string,
	file: Pick<WrittenFile, "path" | "songId" | "slotIndex">,
): WrittenFile[] {
	const status = statSync(join(folder, file.path), { throwIfNoEntry: false });
	return status ? [{ ...file, size: status.size, modifiedMs: Math.round(status.mtimeMs) }] : [];
}

function isUntouched(folder: string, { path, size, modifiedMs }: WrittenFile): boolean {
	const status = statSync(join(folder, path), { throwIfNoEntry: false });
	return status?.size === size && Math.abs(status.mtimeMs - modifiedMs) <= TIME_STEP_MS;
}

function removeOwnFile(folder: string, file: WrittenFile): void {
	const wholePath = join(folder, file.path);
	try {
		if (isUntouched(folder, file)) rmSync(wholePath);
		else if (existsSync(wholePath)) moveToBackups(folder, wholePath);
	} catch {
		// Another program holds it. The next export tries again.
	}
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

/** The songs serve without it. */
export function writeSideFile(path: string, text: string): void {
	try {
		writeFileSafely(path, text);
	} catch {
		// The operator still has all that the desk takes.
	}
}
