import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isWithin, removeLinks } from "../../import/projectFs.ts";
import type { FileCopyJob } from "../../services/fileCopy.worker.ts";
import { versionOf } from "../../services/fileVersion.ts";
import { findFreePath } from "../../services/freePath.ts";
import { mapOnAllCores } from "../../services/workers.ts";
import {
	type KeptCopy,
	readExportedFiles,
	removeFile,
	toProjectPath,
	writeExportedFiles,
} from "./exportedFiles.ts";
import { findKeptCopy, findSourceVersion, sortBySource } from "./keptCopies.ts";
import { findSource, placeInProject } from "./stemSources.ts";

/**
 * Copies what a project that goes on in another folder needs of its old one, since it lies nowhere else: stems from
 * archives, and the copies of stems whose sources are gone or may go with that folder. Leaves nothing behind when it
 * fails.
 */
export async function takeStemsAlong(
	oldProject: string,
	newProject: string,
	savedPaths: readonly string[],
): Promise<void> {
	if (!canBeRead(oldProject)) return;
	removeLinks(oldProject);
	const oldCopies = sortBySource(readExportedFiles(oldProject));
	const copies: KeptCopy[] = [];
	/** The files by their places in both projects. */
	const sources = new Map<string, string>();
	for (const savedPath of new Set(savedPaths)) {
		const source = findSource(oldProject, savedPath);
		const place = placeInProject(savedPath);
		const version = findSourceVersion(oldProject, oldCopies, source);
		const mayVanish = !version || (!place && isWithin(source, oldProject));
		const copy = mayVanish ? findKeptCopy(oldProject, oldCopies, source, version) : null;
		if (copy) {
			const isTaken = (path: string) => existsSync(path) || sources.has(toProjectPath(newProject, path));
			const path = toProjectPath(newProject, findFreePath(join(newProject, copy.path), isTaken));
			copies.push({ ...copy, path });
			sources.set(path, join(oldProject, copy.path));
		} else if (place && version) sources.set(place, source);
	}
	const jobs = Array.from(sources, ([place, source]) => ({ source, target: join(newProject, place) }));
	const errors = await mapOnAllCores<FileCopyJob, string | null>("fileCopy", jobs);
	const error = errors.find((error) => error !== null);
	if (error) {
		for (const { target } of jobs) removeFile(target);
		throw new Error(error);
	}
	const ownCopies = copies.flatMap((copy) => {
		const version = versionOf(join(newProject, copy.path));
		return version ? [{ ...copy, version }] : [];
	});
	writeExportedFiles(newProject, { set: null, setDigest: null, copies: ownCopies, unfinished: [] });
}

/** A folder that is gone or closed is often why the project goes on elsewhere. */
function canBeRead(folder: string): boolean {
	try {
		readdirSync(folder);
		return true;
	} catch {
		return false;
	}
}
