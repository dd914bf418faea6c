import { existsSync, statSync } from "node:fs";
import { join } from "node:path";
import { tell, wordMessage } from "../core/messages.ts";
import { resolveWritePath } from "../core/project/projectLayout.ts";
import { getLanguage } from "../services/language.ts";
import { writeMainLog } from "../services/log.ts";
import type { ExternalProject } from "./bridge.ts";
import type { Desktop } from "./desktop/desktop.ts";
import { deliverExternalOpen } from "./mainWindow.ts";

const PROJECT_MANIFEST = "project.gigloom.json";

/** What a path from outside the application turns out to be. */
export type OpenPathDecision = ExternalProject | { kind: "zip" | "unsupported" | "missing"; path: string };

export async function routeExternalOpenPath(desktop: Desktop, rawPath: string): Promise<void> {
	const decision = classifyOpenPath(rawPath);
	writeMainLog("info", `[open-external] kind=${decision.kind} path=${decision.path}`);
	if (decision.kind === "project") deliverExternalOpen(decision);
	else if (decision.path) await showExternalOpenHint(desktop, decision);
}

export function classifyOpenPath(rawPath: string): OpenPathDecision {
	const path = rawPath.trim();
	const lowerCase = path.toLowerCase();
	if (!path || !existsSync(path)) return { kind: "missing", path };
	if (lowerCase.endsWith(".zip")) return { kind: "zip", path };
	const candidates = statSync(path, { throwIfNoEntry: false })?.isDirectory()
		? [resolveWritePath(path, PROJECT_MANIFEST), join(path, PROJECT_MANIFEST)]
		: [path].filter(() => lowerCase.endsWith(PROJECT_MANIFEST));
	const jsonPath = candidates.find((file) => existsSync(file));
	return jsonPath ? { kind: "project", path, jsonPath } : { kind: "unsupported", path };
}

/** The paths among the arguments of a second start; the first argument is the program itself. */
export function extractPathsFromArgv(argv: readonly string[]): string[] {
	return argv
		.slice(1)
		.map((argument) => argument.trim())
		.filter((argument) => argument !== "" && argument !== "." && !argument.startsWith("-"));
}

async function showExternalOpenHint(desktop: Desktop, { kind, path }: OpenPathDecision): Promise<void> {
	const hint = tell(kind === "zip" ? "opened_zip" : "opened_unsupported");
	await desktop.whenReady();
	await desktop.showMessage({
		kind: "info",
		title: "GIG LOOM",
		message: wordMessage(hint, getLanguage()),
		detail: path,
	});
}
