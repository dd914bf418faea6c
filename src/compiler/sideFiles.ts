import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { logger } from "../core/logger.ts";
import { resolveWritePath } from "../core/projectLayout.ts";
import { getLastRunDiagnosticsDir, writeJson } from "../import/projectFs.ts";
import type { SideFiles } from "./compileStage.ts";

/** Writes files for support to their places in the project. One that fails never ends an export. */
export function writeSideFiles(projectPath: string, files: SideFiles): void {
	for (const [name, content] of Object.entries(files)) {
		const path = resolveWritePath(projectPath, name);
		tryToWrite(path, () => {
			mkdirSync(dirname(path), { recursive: true });
			const isReady = typeof content === "string" || content instanceof Uint8Array;
			writeFileSync(path, isReady ? content : JSON.stringify(content, null, 2));
		});
	}
}

/** Writes a record to every path; only the copy in the diagnostics folder may fail. */
export function writeRecord(record: object, paths: readonly string[]): void {
	for (const path of paths.filter(Boolean)) {
		if (dirname(path) === getLastRunDiagnosticsDir()) tryToWrite(path, () => writeJson(path, record));
		else writeJson(path, record);
	}
}

function tryToWrite(path: string, write: () => void): void {
	try {
		write();
	} catch (error) {
		logger.warn(`The side file ${path} could not be written.`, errorMessage(error));
	}
}
