import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../core/isRecord.ts";

/** What the last export's own record says of its songs; nothing where there is none, or it is damaged. */
export function readLastSongs(recordPath: string): Record<string, unknown>[] {
	try {
		const record: unknown = JSON.parse(readFileSync(recordPath, "utf8"));
		return isRecord(record) && Array.isArray(record.songs) ? record.songs.filter(isRecord) : [];
	} catch {
		return [];
	}
}

/**
 * Removes files of the last export that the new one has no name for: the operator loads whole folders, and their
 * timecodes belong to another show now. Anybody can have changed the record, so only plain names count.
 */
export function removeOutdatedFiles(
	folder: string,
	lastNames: readonly unknown[],
	names: readonly string[],
): void {
	const current = new Set(names.map(nameOnDisk));
	for (const name of lastNames) {
		if (typeof name !== "string" || !/^[^/\\]+$/.test(name) || current.has(nameOnDisk(name))) continue;
		try {
			rmSync(join(folder, name), { force: true });
		} catch {
			// Another program holds it, or it is a folder.
		}
	}
}

/** Some disks do not tell "Intro" from "intro", and write "é" in another way. */
function nameOnDisk(name: string): string {
	return name.normalize("NFC").toLowerCase();
}
