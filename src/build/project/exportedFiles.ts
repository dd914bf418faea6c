import { randomUUID } from "node:crypto";
import { readdirSync, rmSync } from "node:fs";
import { basename, join, relative, resolve, sep, win32 } from "node:path";
import { digestOfEngine } from "../../analysis/engine/engineDigest.ts";
import { errorMessage } from "../../core/errorMessage.ts";
import { isRecord } from "../../core/isRecord.ts";
import { logger } from "../../core/logger.ts";
import { buildDir, gigLoomRoot, resolveWritePath } from "../../core/project/projectLayout.ts";
import { isSurround } from "../../core/text.ts";
import type { AudioMetadata, FolderEntry } from "../../import/fileRecords.ts";
import { listFilesInFolder } from "../../import/filesInFolder.ts";
import { isWithin, keepsSamplesElsewhere, STEMS_FOLDER, writeJson } from "../../import/projectFs.ts";
import { readAlsXml } from "../../live-set/setFile.ts";
import { decodeXml } from "../../live-set/tagBlocks.ts";
import { sha256, sha256File } from "../../services/digest.ts";
import { type FileVersion, versionOf } from "../../services/fileVersion.ts";
import { readProjectRecord } from "../../services/projectFiles.ts";
import { isTemporaryFile } from "../../services/safeFiles.ts";
import { workerScript } from "../../services/workers.ts";
import { listOf } from "../records/projectRecords.ts";

/** What the exports of a project have put into its folder, for the next one to build on. */
export interface ExportedFiles {
	/** The name of the set that the last export made. */
	set: string | null;
	/** Of that set as it was then. Null where an older export made it. */
	setDigest: string | null;
	/** Frames per second of the latest timecode, if a set ever had any. */
	ltcFps?: number;
	/** Whether the songs of that set were made equally loud. */
	isLoudnessMatched?: boolean;
	/** The latest last. */
	copies: KeptCopy[];
	/** Copies that an export has begun, by their paths. They are its own until a set plays them. */
	unfinished: string[];
}

/** A copy of a stem, and what tells whether it can be used again. */
export interface KeptCopy {
	/** From the project folder, with "/" on every system. */
	path: string;
	version: FileVersion;
	/** Stays as long as the copy holds the same. Older versions of the program noted none. */
	contentId?: string;
	/** In the file, one in the project folder is named from there, and goes where that goes. */
	sourcePath: string;
	sourceVersion: FileVersion;
	/** When its audio was bounced. Older versions of the program noted no more than the source's time. */
	bouncedMs?: number;
	/** Null when another version of the program has read it, which may have heard less. */
	audio: AudioMetadata | null;
}

const FILE = "exported-files.json";

/** On a shared drive, somebody else may be exporting the same project. */
const WORKING_SET = `.export-${randomUUID()}.als`;
const DAY_MS = 24 * 60 * 60 * 1000;

/** Where a new set is made, beside the last one. */
export function workingSetPath(projectPath: string): string {
	return join(projectPath, WORKING_SET);
}

/** An export may be at work still on a younger one. A clone of the template has its age, but not its last change. */
function isAbandonedSet({ name, path }: FolderEntry): boolean {
	return /^\.export.*\.als$/.test(name) && (versionOf(path)?.changedMs ?? 0) < Date.now() - DAY_MS;
}

export function readExportedFiles(projectPath: string): ExportedFiles {
	const record = readProjectRecord(projectPath, FILE) ?? {};
	const { set, setDigest, ltcFps, isLoudnessMatched, copies, unfinished, audioReader } = record;
	const isStem = (path: unknown): path is string =>
		typeof path === "string" && findStem(projectPath, path) !== null;
	const isRead = audioReader === digestOfAudio(listOf(copies));
	return {
		set: typeof set === "string" && /^[^/\\]+\.als$/i.test(set) ? set : null,
		setDigest: typeof setDigest === "string" ? setDigest : null,
		ltcFps: typeof ltcFps === "number" ? ltcFps : undefined,
		isLoudnessMatched: isLoudnessMatched === true,
		copies: listOf(copies)
			.filter(isKeptCopy)
			// Older versions of the program copied surround sound as it was.
			.filter(({ path, audio }) => isStem(path) && !isSurround(audio ?? {}))
			.map(({ sourcePath, ...copy }) => ({
				...copy,
				// Those of Windows and of other systems.
				sourcePath: win32.isAbsolute(sourcePath) ? sourcePath : join(projectPath, sourcePath),
				audio: isRead ? copy.audio : null,
			})),
		unfinished: listOf(unfinished).filter(isStem),
	};
}

/** Changes with every export. */
export function versionOfExportedFiles(projectPath: string): FileVersion | null {
	return versionOf(resolveWritePath(projectPath, FILE));
}

export function writeExportedFiles(projectPath: string, files: ExportedFiles): void {
	const copies = files.copies.map(({ sourcePath, ...copy }) => {
		const liesHere = isWithin(sourcePath, projectPath);
		return { ...copy, sourcePath: liesHere ? toProjectPath(projectPath, sourcePath) : sourcePath };
	});
	writeJson(resolveWritePath(projectPath, FILE), { ...files, copies, audioReader: digestOfAudio(copies) });
}

/** From now on, the copies of the export at work belong to the project, and the set that it made of them. */
export function finishExportedFiles(
	projectPath: string,
	made: Partial<Omit<ExportedFiles, "copies" | "unfinished">>,
): void {
	noteExportedFiles(projectPath, { ...made, unfinished: [] });
}

/** For a change to the last export's set that is no work of the user's, unless that set holds some already. */
export function changeExportedSet<Result>(
	projectPath: string,
	alsPath: string,
	change: () => Result,
): Result {
	const { set, setDigest } = readExportedFiles(projectPath);
	const isAsExported =
		set?.normalize() === basename(alsPath).normalize() && sha256File(alsPath) === setDigest;
	const result = change();
	if (isAsExported) noteExportedFiles(projectPath, { setDigest: sha256File(alsPath) });
	return result;
}

function noteExportedFiles(projectPath: string, files: Partial<ExportedFiles>): void {
	try {
		writeExportedFiles(projectPath, { ...readExportedFiles(projectPath), ...files });
	} catch (error) {
		// The next export finds the copies in the set.
		logger.warn("The exported files could not be noted.", errorMessage(error));
	}
}

/** What another version has read is read anew, and so is a damaged record: an export relies on every value in it. */
function digestOfAudio(copies: readonly unknown[]): string {
	return [sha256File(workerScript("stemCopy")), digestOfEngine(), sha256(JSON.stringify(copies))].join(" ");
}

function isKeptCopy(value: unknown): value is KeptCopy {
	return (
		isRecord(value) &&
		typeof value.path === "string" &&
		typeof value.sourcePath === "string" &&
		[value.version, value.sourceVersion].every(isRecord)
	);
}

/** The whole path of a file that lies among the project's stems; null for any other. */
export function findStem(projectPath: string, relativePath: string): string | null {
	const path = resolve(projectPath, relativePath);
	return isWithin(path, join(projectPath, STEMS_FOLDER)) ? path : null;
}

export function toProjectPath(projectPath: string, path: string): string {
	return relative(projectPath, path).split(sep).join("/");
}

/** Removes what an export made that came to no set, be it that it failed or that somebody ended it. */
export function removeUnfinishedFiles(projectPath: string): void {
	for (const path of findUnplayedCopies(projectPath)) removeFile(join(projectPath, path));
	const entries = [projectPath, buildDir(projectPath)].flatMap(listFilesInFolder);
	for (const entry of entries) {
		const { name, path } = entry;
		// The project file is the window's, which may be saving it.
		const isUnfinished = isTemporaryFile(name) && path !== join(gigLoomRoot(projectPath), name);
		if (isUnfinished || isAbandonedSet(entry)) removeFile(path);
	}
}

/**
 * The same for an export that was killed and could not do it itself. Its record may have come with the project, and
 * would then name files of the user's own where "Samples" lies elsewhere.
 */
export function removeFilesOfKilledExport(projectPath: string): void {
	if (keepsSamplesElsewhere(projectPath)) {
		writeExportedFiles(projectPath, { ...readExportedFiles(projectPath), unfinished: [] });
	}
	removeUnfinishedFiles(projectPath);
}

/** For files that nobody needs any more: no export ends because one of them stays. */
export function removeFile(path: string): void {
	try {
		rmSync(path, { force: true });
	} catch (error) {
		logger.warn(`${path} could not be removed.`, errorMessage(error));
	}
}

function findUnplayedCopies(projectPath: string): string[] {
	const { unfinished } = readExportedFiles(projectPath);
	if (unfinished.length === 0) return [];
	try {
		const played = readPlayedFiles(projectPath);
		return unfinished.filter((path) => !played.has(path.normalize()));
	} catch (error) {
		logger.warn("The copies of an unfinished export stay, for a set may play them.", errorMessage(error));
		return [];
	}
}

/** By all sets in the project folder: the user may have saved one under another name. */
function readPlayedFiles(projectPath: string): Set<string> {
	const sets = readdirSync(projectPath).filter((name) => /^[^.].*\.als$/i.test(name));
	return new Set(sets.flatMap((name) => listPlayedFiles(readAlsXml(join(projectPath, name)))));
}

/** From the project folder. */
export function listPlayedFiles(xml: string): string[] {
	const references = xml.matchAll(/<RelativePath Value="([^"]+)"/g);
	return Array.from(references, ([, path = ""]) => decodeXml(path).normalize());
}
