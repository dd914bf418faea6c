import { errorMessage } from "../../core/errorMessage.ts";
import { isAudioFile } from "../../core/text.ts";
import type { FolderEntry, HeaderMetadata } from "../../import/fileRecords.ts";
import { runImportPipeline } from "../../import/importPipeline.ts";
import type { ImportedArchive } from "../../import/songs/songFolders.ts";
import {
	filePathsToImportEntries,
	mapPipelineSongs,
	planImportMerge,
} from "../../planning/setlist/importedSongs.ts";
import { gigLoom } from "../bridge.ts";
import { isMac } from "../helpers/system.ts";
import { hideNotice, type NoticeLevel, showNotice } from "../notices.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import {
	describeSilentFiles,
	type FilesNotTaken,
	findPackedArchives,
	isArchive,
	type SilentFiles,
} from "./silentFiles.ts";

/** The archives that were unpacked, and what stayed in them. */
interface Unpacked extends FilesNotTaken {
	archives: ImportedArchive[];
}

const nothingUnpacked = (): Unpacked => ({ archives: [], broken: [], lost: [], packed: [] });

export async function openFiles(): Promise<void> {
	const paths = (await gigLoom.selectFiles?.({ withArchives: true })) ?? [];
	if (paths.length > 0) await importPaths(paths);
}

export async function openFolder(): Promise<void> {
	const folderPath = await gigLoom.selectFolder?.();
	if (folderPath) await importEntries(listFolder(folderPath));
}

export async function importZipArchive(): Promise<void> {
	const zipPath = await gigLoom.selectArchive?.();
	if (zipPath) await importPaths([zipPath]);
}

export async function importDroppedFiles(files: readonly File[]): Promise<void> {
	const paths = await resolveFilePathsFromFiles(files);
	// Where the shell cannot tell what was dropped, the user can still choose it.
	await (paths.length > 0 ? importPaths(paths) : openFiles());
}

async function resolveFilePathsFromFiles(files: readonly File[]): Promise<string[]> {
	const paths = await Promise.all(files.map((file) => gigLoom.getPathForFile?.(file) ?? ""));
	return paths.filter(Boolean);
}

/** A folder brings everything that is in it, and so does an archive. */
async function importPaths(paths: readonly string[]): Promise<void> {
	const unpacked = nothingUnpacked();
	const entries = paths.map((path) => {
		if (isAudioFile(path)) return filePathsToImportEntries([path]);
		return isArchive(path) ? unpack(path, unpacked) : listFolder(path);
	});
	await importEntries(
		Promise.all(entries).then((all) => all.flat()),
		unpacked,
	);
}

/** Into the project's folder, from where its songs play. What is damaged costs nothing else its place. */
async function unpack(zipPath: string, { archives, broken, lost, packed }: Unpacked): Promise<FolderEntry[]> {
	const projectPath = state.project.path ?? "";
	const answer = await gigLoom.importZip?.({ projectPath, zipPath });
	const { audioFilePaths = [], extractRoot, report } = answer ?? {};
	const faults = [...(report?.errors ?? []), ...(report?.blockedEntries ?? [])];
	if (!answer?.ok && audioFilePaths.length === 0) {
		const reason = answer?.error
			? errorText(answer.error, "archive_damaged")
			: t("import.notUnpacked", { n: faults.length });
		broken.push({ zipPath, reason });
		return [];
	}
	lost.push(...faults.flatMap(({ originalZipPath }) => originalZipPath ?? []));
	const taken = (report?.extractedFiles ?? []).flatMap(({ originalZipPath }) => originalZipPath ?? []);
	packed.push(...taken.filter(isArchive));
	if (extractRoot) archives.push({ zipPath, extractRoot });
	// The next notice takes the place of this one, but a stem without its file is named up to the export.
	const lostStems = (report?.errors ?? []).flatMap(({ originalZipPath: name }) =>
		name && isAudioFile(name) ? `${extractRoot}/${name.replaceAll("\\", "/")}` : [],
	);
	return filePathsToImportEntries([...audioFilePaths, ...lostStems]);
}

async function listFolder(folderPath: string): Promise<FolderEntry[]> {
	return (await gigLoom.listFolderEntries?.({ folderPath })) ?? [];
}

/** The setlist stays lit until its songs are there: a slow disk takes a while. */
async function importEntries(
	entries: FolderEntry[] | Promise<FolderEntry[]>,
	unpacked = nothingUnpacked(),
): Promise<void> {
	hideNotice();
	await whileReading(() => addSongs(entries, unpacked)).catch((error) =>
		showNotice("error", t("import.failed"), errorText(errorMessage(error))),
	);
}

/** Until chosen files are in the project, nobody leaves it or exports it without them. */
export function whileReading<Result>(read: () => Promise<Result>): Promise<Result> {
	update({ runningImports: state.runningImports + 1 });
	return read().finally(() => update({ runningImports: state.runningImports - 1 }));
}

async function addSongs(
	entries: FolderEntry[] | Promise<FolderEntry[]>,
	{ archives, ...notTaken }: Unpacked,
): Promise<void> {
	const found = await entries;
	const paths = found.filter(({ isAudio }) => isAudio).map(({ path }) => path);
	const headers = await readHeaders(paths);
	const imported = runImportPipeline(paths, headers, { archives });
	const incomingSongs = mapPipelineSongs(imported, t("import.noTitle"));
	const { songs, phase, analysisMode, activeSongId } = state;
	const { action, ...setlist } = planImportMerge({
		existingSongs: songs,
		incomingSongs,
		phase,
		analysisMode,
	});
	const packed = [...findPackedArchives(found), ...notTaken.packed];
	const silent = describeSilentFiles(imported, incomingSongs, { ...notTaken, packed });
	if (action === "none") return explainNoSongs(found, silent, notTaken.broken.length > 0);
	update({ ...setlist, activeSongId: action === "append" ? activeSongId : null });
	if (action === "append") showLastSong();
	if (silent.files.length > 0) showSilentFiles("info", silent.title, silent);
}

/** New songs stand at the end, and a long setlist may be scrolled elsewhere. */
export function showLastSong(): void {
	globalThis.document?.querySelector(".song:last-child")?.scrollIntoView({ block: "nearest" });
}

function showSilentFiles(level: NoticeLevel, title: string, { message, files }: SilentFiles): void {
	showNotice(level, title, message, { detail: files.join("\n") });
}

function explainNoSongs(found: readonly FolderEntry[], silent: SilentFiles, hasFailed: boolean): void {
	const title = t("import.noSongs.title");
	if (hasFailed) showSilentFiles("error", t("import.failed"), silent);
	else if (silent.files.length > 0) showSilentFiles("info", title, silent);
	else if (found.some(isProjectsOwn)) showNotice("info", title, t("import.noSongs.project"));
	else {
		// To a program without permission, macOS shows folders as empty.
		const hint = isMac() ? ` ${t("import.noSongs.mac")}` : "";
		showNotice("info", title, t("import.noSongs.body") + hint);
	}
}

function isProjectsOwn({ name, isDirectory }: FolderEntry): boolean {
	return isDirectory && name === "GigLoom";
}

/** Without headers there are still songs, whose length is not known. */
export async function readHeaders(
	paths: string[],
	projectPath: string | null = null,
): Promise<Map<string, HeaderMetadata>> {
	const headers = await gigLoom.analyzeAudioHeadersFast?.({ paths, projectPath }).catch((error) => {
		console.warn("[GigLoom] The headers of audio files could not be read:", error);
	});
	return new Map(headers?.map((header) => [header.path, header]));
}
