import { existsSync } from "node:fs";
import { join } from "node:path";
import { isEarlier, isOtherTime } from "../../core/fileTimes.ts";
import { groupBy } from "../../core/groupBy.ts";
import { type FileVersion, isSameVersion, lookAtFiles, versionOf } from "../../services/fileVersion.ts";
import {
	type ExportedFiles,
	type KeptCopy,
	readExportedFiles,
	versionOfExportedFiles,
} from "./exportedFiles.ts";
import { findSource, nameSource } from "./stemSources.ts";

/** By what `nameSource` calls their sources. A show has thousands, and each stem looks for its own. */
export type CopiesBySource = ReadonlyMap<string, readonly KeptCopy[]>;

/** Older exports noted the whole path of every source. */
export function sortBySource({ copies }: ExportedFiles): CopiesBySource {
	return groupBy(copies, ({ sourcePath }) => nameSource(sourcePath));
}

/** Of one source, the latest last. */
export function copiesOf(copies: CopiesBySource, sourcePath: string): readonly KeptCopy[] {
	return copies.get(nameSource(sourcePath)) ?? [];
}

/** A file as it lies on its disk. */
export interface FoundFile {
	path: string;
	version: FileVersion;
	/** What an export noted of it, if it is the project's own copy. */
	copy?: KeptCopy;
}

/** The audio of stems by their saved paths: their sources, else the project's own copies. Null where both are gone. */
export function findStems(
	projectPath: string | null,
	savedPaths: readonly string[],
): Promise<(FoundFile | null)[]> {
	const copies = projectPath === null ? new Map() : readCopies(projectPath);
	return lookAtFiles((look) =>
		savedPaths.map((savedPath) => {
			const path = projectPath === null ? savedPath : findSource(projectPath, savedPath, look);
			const version = findSourceVersion(projectPath ?? "", copies, path, look);
			return version ? { path, version } : findLastCopy(projectPath ?? "", copies, path, look);
		}),
	);
}

/**
 * The project's own copies that somebody has bounced over since the last export. Where the project itself was copied,
 * all of them can have other times, and lie elsewhere on the disk.
 */
export function findOverwrittenCopies(files: readonly (FoundFile | null)[]): Set<FoundFile> {
	const copies = files.flatMap((file) => (file?.copy ? [{ file, noted: file.copy.version }] : []));
	const isInPlace = copies.some(({ file, noted }) => file.version.fileNumber === noted.fileNumber);
	const overwritten = copies.filter(({ file: { version }, noted }) =>
		isInPlace ? !isLikelySame(version, noted) : version.size !== noted.size,
	);
	return new Set(overwritten.map(({ file }) => file));
}

let lastRead: { projectPath: string; version: FileVersion; copies: CopiesBySource } | null = null;

/** The record of a show is long, and the window asks for stems whenever it gets the focus or plays a song. */
function readCopies(projectPath: string): CopiesBySource {
	const version = versionOfExportedFiles(projectPath);
	if (version && lastRead?.projectPath === projectPath && isSameVersion(version, lastRead.version)) {
		return lastRead.copies;
	}
	const copies = sortBySource(readExportedFiles(projectPath));
	lastRead = version && { projectPath, version, copies };
	return copies;
}

/** What is in neither place keeps its path, at which nobody will find it. */
export async function findStemPaths(
	projectPath: string | null,
	savedPaths: readonly string[],
): Promise<string[]> {
	const files = await findStems(projectPath, savedPaths);
	return savedPaths.map((savedPath, index) => files[index]?.path ?? savedPath);
}

/**
 * Null where the source is gone, and where another computer has an older file in its place: then the project's copy
 * plays. An older file that came later than that copy was put there on purpose.
 */
export function findSourceVersion(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	look = versionOf,
): FileVersion | null {
	const source = look(sourcePath);
	if (!source) return null;
	const own = copiesOf(copies, sourcePath);
	const bouncedMs = bounceTimeOfSource(source, own);
	const isNewer = (copy: KeptCopy) => isEarlier(bouncedMs, bounceTime(copy));
	// Most sources are as new as any copy, and then nobody has to look for one.
	if (!own.some(isNewer)) return source;
	const last = findLastCopy(projectPath, copies, sourcePath, look);
	const isLeftBehind = last && isNewer(last.copy) && source.changedMs < last.version.changedMs;
	return isLeftBehind ? null : source;
}

/** A file that was copied without its time seems younger than it is, unless its audio is known from before. */
function bounceTimeOfSource(source: FileVersion, own: readonly KeptCopy[]): number {
	const known = own.find(({ sourceVersion }) => isSameVersion(sourceVersion, source));
	return known ? bounceTime(known) : source.modifiedMs;
}

export function bounceTime({ bouncedMs, sourceVersion }: KeptCopy): number {
	return bouncedMs ?? sourceVersion.modifiedMs;
}

/**
 * Whether an earlier set may have played newer audio than this source's. Where the source lay on this computer before
 * the last set came here, its time does not tell: it may have been copied without.
 */
export function mayBeOld(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	source: FileVersion,
	played: { path: string; bouncedMs: number },
): boolean {
	const own = copiesOf(copies, sourcePath);
	const isNewer = (copy: KeptCopy) =>
		copy.path !== played.path && isEarlier(played.bouncedMs, bounceTime(copy));
	if (own.some((copy) => isNewer(copy) && existsSync(join(projectPath, copy.path)))) return true;
	const isAsInLastSet = own.at(-1)?.path === played.path;
	const last = isAsInLastSet ? null : findLastCopy(projectPath, copies, sourcePath);
	return last !== null && source.changedMs < last.version.changedMs;
}

interface FoundCopy extends FoundFile {
	copy: KeptCopy;
}

function findLastCopy(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	look = versionOf,
): FoundCopy | null {
	for (const copy of copiesOf(copies, sourcePath).toReversed()) {
		const path = join(projectPath, copy.path);
		const version = look(path);
		if (version) return { path, version, copy };
	}
	return null;
}

/**
 * The copy that the project holds of a source, as long as nobody has touched either. When the source is gone, any copy
 * is better than silence.
 */
export function findKeptCopy(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	source: FileVersion | null,
): KeptCopy | null {
	if (!source) {
		const { copy, version } = findLastCopy(projectPath, copies, sourcePath) ?? {};
		if (!copy || !version) return null;
		return isLikelySame(version, copy.version) ? copy : { ...copy, audio: null };
	}
	const isUntouched = ({ path, version }: KeptCopy) =>
		isSameVersion(version, versionOf(join(projectPath, path)));
	const isCurrent = ({ sourceVersion }: KeptCopy) => isSameVersion(sourceVersion, source);
	const own = copiesOf(copies, sourcePath);
	return own.findLast((copy) => isCurrent(copy) && isUntouched(copy)) ?? null;
}

/** On another computer, all files have other numbers. */
function isLikelySame(one: FileVersion, other: FileVersion): boolean {
	return one.size === other.size && !isOtherTime(one.modifiedMs - other.modifiedMs);
}

/** The copy of a file with the same size and time, which may have been made on another computer. */
export function findCopyOfSameFile(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	source: FileVersion | null,
): KeptCopy | null {
	const isPlayable = ({ path, sourceVersion }: KeptCopy) =>
		source !== null && isLikelySame(sourceVersion, source) && existsSync(join(projectPath, path));
	return copiesOf(copies, sourcePath).findLast(isPlayable) ?? null;
}

/**
 * Copies of a file that may still hold what it holds, the latest first: all sizes are as they were, and a
 * project that was copied or unpacked has other times and numbers throughout. Only the contents tell.
 */
export function findLikelyCopies(
	projectPath: string,
	copies: CopiesBySource,
	sourcePath: string,
	source: FileVersion | null,
): string[] {
	return copiesOf(copies, sourcePath)
		.filter(({ sourceVersion }) => sourceVersion.size === source?.size)
		.map(({ path, version }) => ({ path: join(projectPath, path), version }))
		.filter(({ path, version }) => versionOf(path)?.size === version.size)
		.map(({ path }) => path)
		.reverse();
}
