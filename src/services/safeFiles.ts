import { randomUUID } from "node:crypto";
import {
	chmodSync,
	closeSync,
	constants,
	copyFileSync,
	fsyncSync,
	mkdirSync,
	openSync,
	readSync,
	renameSync,
	rmSync,
	statSync,
	writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";

const PATIENCE_MS = 5000;
const PAUSE_MS = 50;

/**
 * The one way to write a file that matters: whatever happens meanwhile, the path holds either the whole
 * old file or the whole new one. Long files come in blocks. Throws when the file could not be written.
 */
export function writeFileSafely(path: string, data: string | Uint8Array | Iterable<Uint8Array>): void {
	const folder = dirname(path);
	mkdirSync(folder, { recursive: true });
	const temporary = join(folder, `.${randomUUID()}.tmp`);
	try {
		writeBlocks(temporary, typeof data === "string" || data instanceof Uint8Array ? [data] : data);
		keepMode(path, temporary);
		renameSafely(temporary, path);
	} catch (error) {
		rmSync(temporary, { force: true });
		throw error;
	}
}

/** Only a program that was killed while it wrote leaves one behind. */
export function isTemporaryFile(name: string): boolean {
	return /^\.[\da-f-]{36}\.tmp$/.test(name);
}

/** Returns when the file is on the disk itself, where no power cut can take it. Throws when it cannot get there. */
export function flushFile(path: string): void {
	const isWindows = process.platform === "win32";
	let file: number;
	try {
		file = openSync(path, isWindows ? "r+" : "r");
	} catch (error) {
		// It flushes only for those who may write, and nobody may write the copy of a protected file.
		if (isWindows) return;
		throw error;
	}
	try {
		fsyncSync(file);
	} finally {
		closeSync(file);
	}
}

/** The same for the names in a folder, where the system has that. */
export function flushFolder(path: string): void {
	try {
		flushFile(path);
	} catch {
		// Windows opens no folders, and some drives flush none.
	}
}

/**
 * The one way to put a file that matters in its place: on Windows, where others can hold a file for a
 * moment, it waits for them. Throws when they hold it for long, and at once for every other reason.
 */
export function renameSafely(from: string, to: string): void {
	const giveUpAt = Date.now() + PATIENCE_MS;
	while (true) {
		try {
			renameSync(from, to);
			return;
		} catch (error) {
			if (!isHeldOpen(error)) throw error;
			if (Date.now() > giveUpAt) {
				throw new Error(`EBUSY: open in another program or write-protected, rename '${to}'`);
			}
		}
		Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
	}
}

/**
 * The one way to copy a file into a project: as a clone where the disk can do that, else block by block.
 * `COPYFILE_EXCL` keeps a file that has the target's name already.
 */
export function copySafely(source: string, target: string, mode = 0): void {
	try {
		copyFileSync(source, target, mode | constants.COPYFILE_FICLONE);
	} catch (error) {
		if (!errorMessage(error).startsWith("EPERM:")) throw error;
		// Some drives refuse the source's permissions, and the system then gives up the copy.
		copyContents(source, target, mode & constants.COPYFILE_EXCL ? "wx" : "w");
	}
}

function copyContents(source: string, target: string, flags: "w" | "wx"): void {
	const from = openSync(source, "r");
	try {
		const to = openSync(target, flags);
		try {
			const block = Buffer.allocUnsafe(1 << 20);
			for (let length = readSync(from, block); length > 0; length = readSync(from, block)) {
				writeFileSync(to, block.subarray(0, length));
			}
		} finally {
			closeSync(to);
		}
	} finally {
		closeSync(from);
	}
}

/** What Windows says while a virus scanner, the search index or OneDrive reads one of the two files. */
function isHeldOpen(error: unknown): boolean {
	return process.platform === "win32" && /^(EPERM|EACCES|EBUSY):/.test(errorMessage(error));
}

function keepMode(replaced: string, replacement: string): void {
	const mode = statSync(replaced, { throwIfNoEntry: false })?.mode;
	if (mode === undefined) return;
	try {
		chmodSync(replacement, mode);
	} catch {
		// Some network drives and sticks keep no permissions.
	}
}

function writeBlocks(path: string, blocks: Iterable<string | Uint8Array>): void {
	const file = openSync(path, "wx");
	try {
		for (const block of blocks) writeFileSync(file, block);
		fsyncSync(file);
	} finally {
		closeSync(file);
	}
}
