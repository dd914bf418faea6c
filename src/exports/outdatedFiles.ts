import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../core/isRecord.ts";

/**
 * What the last export's own record says; nothing where there is none, or it is damaged. A slot names the audio of
 * its song also when that song failed: then an older export may have left it.
 */
export function readLastExport(recordPath: string) {
	let record: unknown = null;
	try {
		record = JSON.parse(readFileSync(recordPath, "utf8"));
	} catch {
		// The first export into this folder.
	}
	const { slotPlan, songs } = isRecord(record) ? record : {};
	const slots = isRecord(slotPlan) ? slotPlan.songSlots : null;
	return { slots: recordsOf(slots), songs: recordsOf(songs) };
}

function recordsOf(list: unknown): Record<string, unknown>[] {
	return Array.isArray(list) ? list.filter(isRecord) : [];
}

/** What the exports write ends in its timecode. */
const OWN_NAME = /^[^/\\]+_\d\d(?:-\d\d){3}\.\w+$/;

/**
 * Removes files of the last export that the new one has no name for: the operator loads whole folders, and their
 * timecodes belong to another show now. Anybody can have changed the record, so only names like ours count.
 */
export function removeOutdatedFiles(
	folder: string,
	lastNames: readonly unknown[],
	names: readonly string[],
): void {
	const current = new Set(names.map(nameOnDisk));
	for (const name of lastNames) {
		if (typeof name !== "string" || !OWN_NAME.test(name) || current.has(nameOnDisk(name))) continue;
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
