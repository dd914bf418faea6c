import { join } from "node:path";
import { writeSideFile } from "../../compiler/sideFiles.ts";
import { isRecord } from "../../core/isRecord.ts";
import { resolveWritePath } from "../../core/project/projectLayout.ts";
import { getLastRunDiagnosticsDir } from "../../import/projectFs.ts";
import { readJsonFromGigLoom } from "../../services/projectFiles.ts";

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

/** Empty for anything else. */
export function recordOf(value: unknown): Record<string, unknown> {
	return isRecord(value) ? value : {};
}

/** Files a record in the project, with a copy for support in the diagnostics folder. */
export function fileRecord(projectPath: string, fileName: string, record: object | null): void {
	const text = JSON.stringify(record, null, 2);
	writeSideFile(resolveWritePath(projectPath, fileName), text);
	writeSideFile(join(getLastRunDiagnosticsDir(), fileName), text);
}
