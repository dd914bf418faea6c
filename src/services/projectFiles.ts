import { existsSync, readFileSync } from "node:fs";
import { isRecord } from "../core/isRecord.ts";
import { resolveLegacyPath, resolveWritePath } from "../core/project/projectLayout.ts";

/** Finds a project's file by its name, also in projects whose files still lie side by side. */
export function resolveReadPath(projectPath: string, fileName: string): string | null {
	const places = [resolveWritePath(projectPath, fileName), resolveLegacyPath(projectPath, fileName)];
	return places.find((place) => existsSync(place)) ?? null;
}

export function existsInGigLoom(projectPath: string, fileName: string): boolean {
	return resolveReadPath(projectPath, fileName) !== null;
}

/** Null when the project has no such file; throws when it cannot be read. */
export function readTextFromGigLoom(projectPath: string, fileName: string): string | null {
	const path = resolveReadPath(projectPath, fileName);
	return path === null ? null : readFileSync(path, "utf8");
}

/** Null when the project has no such file; throws when it cannot be read or is not JSON. */
export function readJsonFromGigLoom(projectPath: string, fileName: string): unknown {
	return JSON.parse(readTextFromGigLoom(projectPath, fileName) ?? "null");
}

/** A record that an earlier step left in the project; null where it is missing or damaged. */
export function readProjectRecord(projectPath: string, fileName: string): Record<string, unknown> | null {
	try {
		const content = readJsonFromGigLoom(projectPath, fileName);
		return isRecord(content) ? content : null;
	} catch {
		return null;
	}
}
