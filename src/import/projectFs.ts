import {
	chmodSync,
	existsSync,
	lstatSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	realpathSync,
	statSync,
	unlinkSync,
} from "node:fs";
import { basename, dirname, join, resolve, sep } from "node:path";
import { tell, wordMessage } from "../core/messages.ts";
import { safePathSegment } from "../core/pathSegment.ts";
import { gigLoomRoot } from "../core/project/projectLayout.ts";
import { getLanguage } from "../services/language.ts";
import { copySafely, writeFileSafely } from "../services/safeFiles.ts";

/** Live takes a folder with this file in it for a project, and finds its samples from there. */
const LIVE_PROJECT_MARK = join("Ableton Project Info", "Project6_0.cfg");

/** Where the exports of a project keep their copies of its stems. */
export const STEMS_FOLDER = join("Samples", "Imported", "Stems");

const PROJECT_FOLDERS = [STEMS_FOLDER, "Backups", "Exports", "GigLoom", "Ableton Project Info"];

/** The whole disk is never a project or an import. */
export function assertSafeInputPath(path: string): string {
	const absolute = resolve(path);
	if (!path || absolute.length < 2) throw new Error("Invalid path.");
	return absolute;
}

export function createProjectFolder(
	basePath: string,
	projectName: string,
): { root: string; gigLoomPath: string } {
	const root = join(assertSafeInputPath(basePath), safePathSegment(projectName));
	layOutProjectFolder(root);
	return { root, gigLoomPath: join(root, "GigLoom") };
}

/** Adds what the folder lacks of a project folder; what is there stays, but for links in the place of our files. */
export function layOutProjectFolder(root: string): void {
	makeFolder(root);
	removeLinks(root);
	for (const folder of PROJECT_FOLDERS) mkdirSync(join(root, folder), { recursive: true });
	const mark = join(root, LIVE_PROJECT_MARK);
	if (!existsSync(mark)) writeFileSafely(mark, "");
}

/**
 * A project can come from anybody, and with a link it could have us overwrite, delete or hand on the user's files
 * elsewhere. What the links lead to stays, and so do links of the user's own, such as "Samples" on another disk.
 */
export function removeLinks(root: string): void {
	const linked = explainLinkedProject(root);
	if (linked) throw new Error(linked);
	const sets = readdirSync(root).filter((name) => /\.als$/i.test(name));
	const folders = keepsSamplesElsewhere(root) ? ["GigLoom"] : ["GigLoom", STEMS_FOLDER];
	const ours = [...sets, ...folders].map((name) => join(root, name));
	for (const link of ours.flatMap(findLinks)) unlinkSync(link);
}

/** Nothing that lies there came with the project, and the user can have put it there. */
export function keepsSamplesElsewhere(root: string): boolean {
	const folder = dirname(join(root, STEMS_FOLDER));
	return existsSync(folder) && !isWithin(realpathSync(folder), realpathSync(root));
}

/** Also for the folder itself. */
export function isWithin(path: string, folder: string): boolean {
	return (resolve(path) + sep).startsWith(resolve(folder) + sep);
}

function findLinks(path: string): string[] {
	const status = lstatSync(path, { throwIfNoEntry: false });
	if (status?.isSymbolicLink()) return [path];
	return status?.isDirectory() ? readdirSync(path).flatMap((name) => findLinks(join(path, name))) : [];
}

/** Why a project is neither opened nor written: its own files lie somewhere else. Null for all others. */
export function explainLinkedProject(root: string): string | null {
	const folder = gigLoomRoot(root);
	return isLink(folder) ? wordMessage(tell("project_linked", { folder }), getLanguage()) : null;
}

/** Also where it leads nowhere. */
export function isLink(path: string): boolean {
	return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
}

/**
 * Throws with the system's reason where no folder can be made. Node's own way to make the folders above too gives
 * another one for protected disks, and never returns when the place lies below one of Linux's process folders.
 */
export function makeFolder(path: string): void {
	if (existsSync(path)) return;
	const parent = dirname(path);
	if (parent !== path) makeFolder(parent);
	mkdirSync(path);
}

export function writeJson(path: string, data: unknown): { ok: true; path: string } {
	const absolute = assertSafeInputPath(path);
	writeFileSafely(absolute, JSON.stringify(data, null, 2));
	try {
		chmodSync(absolute, 0o644);
	} catch {
		// Some network drives keep no permissions; the file is written all the same.
	}
	return { ok: true, path: absolute };
}

/** Null when there is no such file; throws when there is one that is not JSON. */
export function readJson(path: string): unknown {
	const absolute = assertSafeInputPath(path);
	return existsSync(absolute) ? JSON.parse(readFileSync(absolute, "utf8")) : null;
}

export function copyStemsToFolder(sourceFiles: readonly string[], targetFolder: string): string[] {
	const folder = assertSafeInputPath(targetFolder);
	mkdirSync(folder, { recursive: true });
	return sourceFiles.map((file) => {
		const source = assertSafeInputPath(file);
		const target = join(folder, basename(source));
		copySafely(source, target);
		return target;
	});
}

/** 0 for a file that cannot be found. */
export function sizeOf(path: string): number {
	try {
		return statSync(path).size;
	} catch {
		return 0;
	}
}
