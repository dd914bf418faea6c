/*
 * Answers the page's requests to open a project's Live set, to find its newest set and to open its
 * folder. A set passes a check of its path before the desktop gets it; if anything fails and a
 * project is known, the project's folder is opened instead. Each attempt to open a set is kept in
 * one module-wide status, which a support request can read later.
 */
import { existsSync, readdirSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { nowIso } from "../../core/ids.ts";
import { type OpenStatus, type RevealFolderResult, request, requests } from "../bridge.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { isProjectFolder } from "./projectFolders.ts";

/**
 * Typed as a record over every status, so a new status without a text does not compile.
 */
const MESSAGES: Record<OpenStatus["status"], string> = {
	idle: "Noch kein Öffnungsversuch.",
	missing_file: ".als-Datei wurde nicht gefunden.",
	invalid_file_type: "Zieldatei ist keine .als-Datei.",
	file_ok: ".als-Datei vorhanden.",
	failed_to_open: "Die .als-Datei konnte nicht automatisch geöffnet werden.",
	open_requested: ".als wurde an das Betriebssystem übergeben.",
};

/** For support; the page has no operation for it. */
export const openStatus = request<{ projectAlsPath?: string }, OpenStatus & { file?: string }>(
	"gigloom:open-status",
);

/**
 * Replaced by each request to open a set; the checks made for openStatus leave it alone.
 */
let lastStatus: OpenStatus = { status: "idle", path: null, message: MESSAGES.idle, at: null };

export function registerSetLauncher(desktop: Pick<Desktop, "answer" | "openPath">): void {
	desktop.answer(requests.openAbletonSet, async ({ projectAlsPath, projectPath }) => {
		const status = await openAbletonSet(desktop, projectAlsPath ?? "");
		// Stored before the folder is tried, but it is the same object that is answered, so
		// folderOpened appears in both. A copy made here would lack it.
		lastStatus = status;
		// The user then finds the set there.
		if (!status.ok && projectPath) status.folderOpened = (await revealProjectFolder(desktop, projectPath)).ok;
		return status;
	});
	desktop.answer(requests.findProjectSet, ({ projectPath }) =>
		isProjectFolder(projectPath) ? findNewestSet(projectPath) : null,
	);
	desktop.answer(requests.revealProjectFolder, ({ projectPath }) =>
		revealProjectFolder(desktop, projectPath),
	);
	// With a path this is a fresh check that opens nothing; without one it tells how the last
	// attempt went.
	desktop.answer(openStatus, ({ projectAlsPath }) =>
		projectAlsPath
			? { ...checkAbletonFileExists(projectAlsPath), file: basename(projectAlsPath) }
			: lastStatus,
	);
}

/** By its time, for a renamed project has a set of each name. */
function findNewestSet(projectPath: string): string | null {
	// The first character must not be a dot, so "._Tour.als" is passed over while "Tour.ALS"
	// counts.
	const names = readdirSync(projectPath).filter((name) => /^[^.].*\.als$/i.test(name));
	const sets = names.map((name) => join(projectPath, name));
	// Each time is read once, before sorting, so the comparison cannot change its mind halfway if
	// a file is being saved.
	const times = new Map(sets.map((path) => [path, statSync(path).mtimeMs]));
	// Newest first; a folder without sets gives undefined here and so null.
	return sets.sort((a, b) => (times.get(b) ?? 0) - (times.get(a) ?? 0))[0] ?? null;
}

/** Hands the set to Live; whether Live can load it, nobody tells. */
async function openAbletonSet({ openPath }: Pick<Desktop, "openPath">, path: string): Promise<OpenStatus> {
	const found = checkAbletonFileExists(path);
	if (!found.ok) return found;
	// The desktop answers with a text: empty means handed over, anything else is the error that
	// goes into the status.
	const error = await openPath(path);
	return error
		? { ...reportOpenStatus("failed_to_open", path), error }
		: reportOpenStatus("open_requested", path);
}

function checkAbletonFileExists(path: string): OpenStatus {
	if (!path) return reportOpenStatus("missing_file", path);
	// The ending is judged before the disk is asked, so a missing "Gone.txt" is reported as the
	// wrong type, not as missing.
	if (!path.toLowerCase().endsWith(".als")) return reportOpenStatus("invalid_file_type", path);
	return reportOpenStatus(existsSync(path) ? "file_ok" : "missing_file", path);
}

function reportOpenStatus(status: OpenStatus["status"], path: string): OpenStatus {
	const ok = status === "file_ok" || status === "open_requested";
	return { ok, status, path, message: MESSAGES[status], at: nowIso() };
}

/** Opens nothing else: a path can also name a program. */
async function revealProjectFolder(
	{ openPath }: Pick<Desktop, "openPath">,
	path: string,
): Promise<RevealFolderResult> {
	const error = isProjectFolder(path) ? await openPath(path) : "Das ist kein GigLoom-Projekt.";
	if (error) {
		const message = "Projektordner konnte nicht geöffnet werden.";
		return { ok: false, status: "failed_to_open", path, message, error };
	}
	const message = "Projektordner im Betriebssystem geöffnet.";
	return { ok: true, status: "opened_by_os", path, message, error: null };
}
