import { errorMessage } from "../../core/errorMessage.ts";
import { isAudioFile } from "../../core/text.ts";
import type { FolderEntry, HeaderMetadata } from "../../import/fileRecords.ts";
import { runImportPipeline } from "../../import/importPipeline.ts";
import {
	filePathsToImportEntries,
	mapPipelineSongs,
	planImportMerge,
} from "../../planning/setlist/importedSongs.ts";
import { gigLoom } from "../bridge.ts";
import { hideNotice, showNotice } from "../notices.ts";
import { state, update } from "../store.ts";
import { errorText, t } from "../texts/texts.ts";
import { tellWhatIsSilent } from "./silentFiles.ts";

export async function openFiles(): Promise<void> {
	const paths = (await gigLoom.selectFiles?.()) ?? [];
	if (paths.length > 0) await importEntries(filePathsToImportEntries(paths));
}

export async function openFolder(): Promise<void> {
	const folderPath = await gigLoom.selectFolder?.();
	if (folderPath) await importEntries(listFolder(folderPath));
}

export async function importZipArchive(): Promise<void> {
	const zipPath = await gigLoom.selectArchive?.();
	const notUnpacked: string[] = [];
	if (zipPath) await importEntries(unpack(zipPath, notUnpacked), notUnpacked);
}

/** A dropped folder brings everything that is in it, and so does an archive. */
export async function importDroppedFiles(files: readonly File[]): Promise<void> {
	const found = await Promise.all(files.map((file) => gigLoom.getPathForFile?.(file) ?? ""));
	const paths = found.filter(Boolean);
	// Where the shell cannot tell what was dropped, the user can still choose it.
	if (paths.length === 0) return openFiles();
	const notUnpacked: string[] = [];
	const entries = paths.map((path) => {
		if (isAudioFile(path)) return filePathsToImportEntries([path]);
		return /\.zip$/i.test(path) ? unpack(path, notUnpacked) : listFolder(path);
	});
	await importEntries(
		Promise.all(entries).then((all) => all.flat()),
		notUnpacked,
	);
}

/** Into the project's folder, from where its songs play. A damaged entry costs no other its place. */
async function unpack(zipPath: string, notUnpacked: string[]): Promise<FolderEntry[]> {
	const projectPath = state.project.path ?? "";
	const answer = await gigLoom.importZip?.({ projectPath, zipPath });
	const { audioFilePaths = [], report } = answer ?? {};
	const lost = [...(report?.errors ?? []), ...(report?.blockedEntries ?? [])];
	if (!answer?.ok && audioFilePaths.length === 0) {
		throw new Error(answer?.error ?? t("import.notUnpacked", { n: lost.length }));
	}
	notUnpacked.push(...lost.flatMap(({ originalZipPath }) => originalZipPath ?? []));
	return filePathsToImportEntries(audioFilePaths);
}

async function listFolder(folderPath: string): Promise<FolderEntry[]> {
	return (await gigLoom.listFolderEntries?.({ folderPath })) ?? [];
}

/** The setlist stays lit until its songs are there: a slow disk takes a while. */
async function importEntries(
	entries: FolderEntry[] | Promise<FolderEntry[]>,
	notUnpacked: readonly string[] = [],
): Promise<void> {
	hideNotice();
	update({ filesOver: true });
	const fail = (error: unknown) => showNotice("error", t("import.failed"), errorText(errorMessage(error)));
	await addSongs(entries, notUnpacked)
		.catch(fail)
		.finally(() => update({ filesOver: false }));
}

async function addSongs(
	entries: FolderEntry[] | Promise<FolderEntry[]>,
	notUnpacked: readonly string[],
): Promise<void> {
	const projectPath = state.project.path;
	const paths = (await entries).filter(({ isAudio }) => isAudio).map(({ path }) => path);
	const headers = await readHeaders(paths);
	// Songs that took their time are for the project, not for the demo in its place.
	state.tour?.end();
	// Another project was opened meanwhile, and the songs are not for that one.
	if (state.project.path !== projectPath) return;

	const imported = runImportPipeline(paths, headers);
	const incomingSongs = mapPipelineSongs(imported, t("import.noTitle"));
	const { songs, phase, analysisMode, activeSongId } = state;
	const { action, ...setlist } = planImportMerge({
		existingSongs: songs,
		incomingSongs,
		phase,
		analysisMode,
	});
	if (action === "none") return showNotice("info", t("import.noSongs.title"), explainNoSongs());
	update({ ...setlist, activeSongId: action === "append" ? activeSongId : null });
	if (action === "append") showLastSong();
	tellWhatIsSilent(imported, incomingSongs, notUnpacked);
}

/** New songs stand at the end, and a long setlist may be scrolled elsewhere. */
export function showLastSong(): void {
	globalThis.document?.querySelector(".song:last-child")?.scrollIntoView({ block: "nearest" });
}

/** To a program without permission, macOS shows folders as empty. */
function explainNoSongs(): string {
	const isMac = navigator.userAgent.includes("Macintosh");
	return isMac ? `${t("import.noSongs.body")} ${t("import.noSongs.mac")}` : t("import.noSongs.body");
}

/** Without headers there are still songs, whose length is not known. */
export async function readHeaders(paths: string[]): Promise<Map<string, HeaderMetadata>> {
	const headers = await gigLoom.analyzeAudioHeadersFast?.({ paths }).catch((error) => {
		console.warn("[GigLoom] The headers of audio files could not be read:", error);
	});
	return new Map(headers?.map((header) => [header.path, header]));
}
