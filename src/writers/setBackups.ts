import { constants, mkdirSync } from "node:fs";
import { basename, join } from "node:path";
import { copySafely, flushFile } from "../services/safeFiles.ts";

/** Keeps the set as it is now, with all that the user did to it in Live, in the project's "Backups". */
export function backUpSet(projectPath: string, alsPath: string): string {
	const now = new Date();
	const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString();
	const date = localTime.slice(0, -1).replace("T", " ").replaceAll(":", ".");
	const folder = join(projectPath, "Backups");
	const backup = join(folder, `${basename(alsPath, ".als")} ${date}.als`);
	mkdirSync(folder, { recursive: true });
	copySafely(alsPath, backup, constants.COPYFILE_EXCL);
	flushFile(backup);
	return backup;
}
