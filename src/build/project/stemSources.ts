import { join } from "node:path";
import { versionOf } from "../../services/fileVersion.ts";

/** An archive is unpacked into its project's own folder, and goes where that goes. */
const UNPACKED = /(?:^|[\\/])(GigLoom[\\/]tmp[\\/]zip-imports[\\/].+)$/s;

/** Where a source lies in the project folder, with "/" on every system. Null for all that lie elsewhere. */
export function placeInProject(savedPath: string): string | null {
	const place = UNPACKED.exec(savedPath)?.[1]?.replaceAll("\\", "/") ?? null;
	return place?.split("/").includes("..") ? null : place;
}

/** What the project's records call a source. */
export function nameSource(savedPath: string): string {
	return placeInProject(savedPath) ?? savedPath;
}

/** Where a stem's source lies today, though the project folder was renamed, moved or copied since it was saved. */
export function findSource(projectPath: string, savedPath: string, look = versionOf): string {
	const place = placeInProject(savedPath);
	const path = place && join(projectPath, place);
	return path && look(path) ? path : savedPath;
}
