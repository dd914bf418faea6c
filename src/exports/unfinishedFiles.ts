import { randomUUID } from "node:crypto";
import { constants, readdirSync, rmSync } from "node:fs";
import { copyFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { isTemporaryFile, renameSafely } from "../services/safeFiles.ts";

/** An export and the page can want one mix at the same time; neither may meet half a file. */
export async function copyWhole(source: string, target: string): Promise<void> {
	const unfinished = `${target}.${randomUUID()}.part`;
	try {
		await copyFile(source, unfinished, constants.COPYFILE_FICLONE);
		renameSafely(unfinished, target);
	} catch (error) {
		await rm(unfinished, { force: true });
		throw error;
	}
}

/** Removes what a cut-off work left of new files: of all, or of those whose names begin so. */
export function removeUnfinishedFiles(folder: string, beginning = ""): void {
	for (const name of readdirSync(folder)) {
		const isUnfinished = /\.wav\.[\w-]+\.part$/.test(name) || isTemporaryFile(name);
		if (!isUnfinished || !name.startsWith(beginning)) continue;
		try {
			rmSync(join(folder, name), { force: true });
		} catch {
			// Another program holds it.
		}
	}
}
