import { isRecord } from "../core/isRecord.ts";
import { readJsonFromGigLoom } from "../services/projectFiles.ts";

/** A record that an earlier step left in the project; null where it is missing or damaged. */
export function readProjectRecord(projectPath: string, fileName: string): Record<string, unknown> | null {
	try {
		const content = readJsonFromGigLoom(projectPath, fileName);
		return isRecord(content) ? content : null;
	} catch {
		return null;
	}
}

/** Null also for an empty text. */
export function textOf(value: unknown): string | null {
	return typeof value === "string" && value !== "" ? value : null;
}
