import { constants, mkdirSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { copySafely, flushFile } from "../services/safeFiles.ts";

/** Keeps the set as it is now, with all that the user did to it in Live, in the project's "Backups". */
export function backUpSet(projectPath: string, alsPath: string): string {
	return backUpFile(projectPath, alsPath, basename(alsPath, ".als"));
}

/** Under this name, with the time behind it. */
export function backUpFile(projectPath: string, path: string, name: string): string {
	const now = new Date();
	const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString();
	const date = localTime.slice(0, -1).replace("T", " ").replaceAll(":", ".");
	const folder = join(projectPath, "Backups");
	const backup = join(folder, `${name} ${date}${extname(path)}`);
	mkdirSync(folder, { recursive: true });
	copySafely(path, backup, constants.COPYFILE_EXCL);
	flushFile(backup);
	return backup;
}
