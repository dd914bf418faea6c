import { appendFileSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { errorMessage } from "../core/errorMessage.ts";
import { nowIso } from "../core/ids.ts";
import { getAppConfig } from "./applicationPaths.ts";

export type LogResult = { ok: true; file: string } | { ok: false; error: string };

export function getLogFile(): string {
	return join(getAppConfig().logsPath, "gigloom.log");
}

/** Appends one entry to the log file. Never throws: what is worth logging must go on without a log too. */
export function writeMainLog(level: string, message: string, data?: unknown): LogResult {
	try {
		const file = getLogFile();
		mkdirSync(dirname(file), { recursive: true });
		appendFileSync(file, `${nowIso()} [${level}] ${message} ${data ? JSON.stringify(data) : ""}\n`);
		return { ok: true, file };
	} catch (error) {
		return { ok: false, error: errorMessage(error) };
	}
}
