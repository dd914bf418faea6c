import { constants, mkdirSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { copySafely, flushFile, renameSafely } from "../services/safeFiles.ts";

/** Keeps the set as it is now, with all that the user did to it in Live, in the project's "Backups". */
export function backUpSet(projectPath: string, alsPath: string): string {
	return backUpFile(projectPath, alsPath, basename(alsPath, ".als"));
}

/** Under this name, with the time behind it. */
export function backUpFile(projectPath: string, path: string, name: string): string {
	const backup = makePlaceInBackups(projectPath, path, name);
	copySafely(path, backup, constants.COPYFILE_EXCL);
	flushFile(backup);
	return backup;
}

/** For files that make room for others of their name: a disk may hold no second copy. */
export function moveToBackups(folder: string, path: string): string {
	const backup = makePlaceInBackups(folder, path, basename(path, extname(path)));
	renameSafely(path, backup);
	return backup;
}

function makePlaceInBackups(projectPath: string, path: string, name: string): string {
	const now = new Date();
	const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString();
	const date = localTime.slice(0, -1).replace("T", " ").replaceAll(":", ".");
	const folder = join(projectPath, "Backups");
	const backup = join(folder, `${name} ${date}${extname(path)}`);
	mkdirSync(folder, { recursive: true });
	return backup;
}
