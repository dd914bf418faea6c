import { randomUUID } from "node:crypto";
import {
	chmodSync,
	closeSync,
	fsyncSync,
	mkdirSync,
	openSync,
	renameSync,
	rmSync,
	statSync,
	writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";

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
		const replaced = statSync(path, { throwIfNoEntry: false });
		if (replaced) chmodSync(temporary, replaced.mode);
		renameSync(temporary, path);
	} catch (error) {
		rmSync(temporary, { force: true });
		throw error;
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
