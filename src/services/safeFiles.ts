import { randomUUID } from "node:crypto";
import { chmodSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

/**
 * The one way to write a file that matters: whatever happens meanwhile, the path holds either the whole
 * old file or the whole new one. Throws when the file could not be written.
 */
export function writeFileSafely(path: string, data: string | Uint8Array): void {
	const folder = dirname(path);
	mkdirSync(folder, { recursive: true });
	const temporary = join(folder, `.${randomUUID()}.tmp`);
	try {
		writeFileSync(temporary, data, { flag: "wx", flush: true });
		const replaced = statSync(path, { throwIfNoEntry: false });
		if (replaced) chmodSync(temporary, replaced.mode);
		renameSync(temporary, path);
	} catch (error) {
		rmSync(temporary, { force: true });
		throw error;
	}
}
