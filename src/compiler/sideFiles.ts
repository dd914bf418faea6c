import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { logger } from "../core/logger.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import type { SideFiles } from "./compileStage.ts";

/** Writes files for support to their places in the project. */
export function writeSideFiles(projectPath: string, files: SideFiles): void {
	// A project that was renamed meanwhile would get a second folder, and the window would save there.
	if (!existsSync(projectPath)) return;
	for (const [name, content] of Object.entries(files)) {
		writeSideFile(resolveWritePath(projectPath, name), content);
	}
}

/** A file for support that cannot be written never ends an export. */
export function writeSideFile(path: string, content: SideFiles[string]): void {
	const isReady = typeof content === "string" || content instanceof Uint8Array;
	try {
		mkdirSync(dirname(path), { recursive: true });
		writeFileSync(path, isReady ? content : JSON.stringify(content, null, 2));
	} catch (error) {
		logger.warn(`The side file ${path} could not be written.`, errorMessage(error));
	}
}
