import { existsSync } from "node:fs";
import { join } from "node:path";

/** An archive is unpacked into the project's own folder, and goes where that goes. */
const UNPACKED = /(?:^|[\\/])(GigLoom[\\/]tmp[\\/]zip-imports[\\/].+)$/s;

/** What the project's records call a source: by its place in the project folder, where it has one. */
export function nameSource(savedPath: string): string {
	return ownPlaceOf(savedPath) ?? savedPath;
}

/** Where a stem's source lies today, though the project folder was renamed, moved or copied since it was saved. */
export function findSource(projectPath: string, savedPath: string): string {
	const ownPlace = ownPlaceOf(savedPath);
	const ownPath = ownPlace && join(projectPath, ownPlace);
	return ownPath && existsSync(ownPath) ? ownPath : savedPath;
}

/** From the project folder, with "/" on every system. */
function ownPlaceOf(savedPath: string): string | null {
	return UNPACKED.exec(savedPath)?.[1]?.replaceAll("\\", "/") ?? null;
}
