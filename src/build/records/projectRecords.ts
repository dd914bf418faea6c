import { join } from "node:path";
import { writeSideFile, writeSideFiles } from "../../compiler/sideFiles.ts";
import { isRecord } from "../../core/isRecord.ts";
import { isMessage, wordMessage } from "../../core/messages.ts";
import { getLastRunDiagnosticsDir } from "../../services/applicationPaths.ts";

/** Null also for an empty text. */
export function textOf(value: unknown): string | null {
	return typeof value === "string" && value !== "" ? value : null;
}

/** Empty for anything else. */
export function recordOf(value: unknown): Record<string, unknown> {
	return isRecord(value) ? value : {};
}

/** Empty for anything else. */
export function listOf(value: unknown): unknown[] {
	return Array.isArray(value) ? value : [];
}

/** Files a record in the project, with a copy for support in the application's data. Its messages are German. */
export function writeBoth(projectPath: string, fileName: string, record: object | null): void {
	const inGerman = (_: string, value: unknown) => (isMessage(value) ? wordMessage(value, "de") : value);
	const text = JSON.stringify(record, inGerman, 2);
	writeSideFiles(projectPath, { [fileName]: text });
	const diagnostics = getLastRunDiagnosticsDir();
	if (diagnostics) writeSideFile(join(diagnostics, fileName), text);
}
