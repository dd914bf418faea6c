import { type Dirent, existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isAudioFile } from "../core/text.ts";
import type { FolderEntry } from "./fileRecords.ts";
import { assertSafeInputPath, sizeOf } from "./projectFs.ts";

/**
 * The folders that a project and the exports for the lighting desk fill, and the file that tells them. What else
 * lies beside them may be the stems' own.
 */
const MADE_BY_GIGLOOM = [
	{
		mark: join("GigLoom", "project.gigloom.json"),
		folders: ["GigLoom", join("Samples", "Imported"), join("Samples", "Generated")],
	},
	{ mark: join("Lightshow", "info.json"), folders: ["Lightshow"] },
	{ mark: join("CuePoints", "manifest.json"), folders: ["CuePoints"] },
];

const MAX_LISTED_FOLDERS = 10_000;

/** Folders that macOS shows as one file: what lies in them belongs to a program. */
const PACKAGE = /\.(?:app|band|logicx|fcpbundle|imovielibrary|musiclibrary|photoslibrary)$/i;
/** ".Trashes", but no song called "...And You"; the recycle bin has no dot, but Windows hides it too. */
const HIDDEN = /^(?:\.[^.]|\$RECYCLE\.BIN$)/i;

/**
 * Everything below a folder; from a dropped one, the import takes what is audio here. Links, hidden folders,
 * packages and what exports made are entries, never ways; folders that cannot be read are empty.
 */
export function listFilesInFolder(folderPath: string): FolderEntry[] {
	const root = assertSafeInputPath(folderPath);
	const entries: FolderEntry[] = [];
	const toVisit = PACKAGE.test(root) ? [] : [{ relativePath: "", depth: 0 }];
	const madeHere = new Set<string>();
	for (let visited = 0; visited < MAX_LISTED_FOLDERS; visited += 1) {
		const folder = toVisit.pop();
		if (!folder) break;
		const made = MADE_BY_GIGLOOM.filter(({ mark }) => existsSync(join(root, folder.relativePath, mark)));
		for (const name of made.flatMap(({ folders }) => folders)) madeHere.add(join(folder.relativePath, name));
		for (const entry of entriesOf(join(root, folder.relativePath))) {
			const relativePath = join(folder.relativePath, entry.name);
			const path = join(root, relativePath);
			const isDirectory = entry.isDirectory();
			const depth = isDirectory ? folder.depth + 1 : folder.depth;
			if (
				isDirectory &&
				!HIDDEN.test(entry.name) &&
				!PACKAGE.test(entry.name) &&
				!madeHere.has(relativePath)
			) {
				toVisit.push({ relativePath, depth });
			}
			entries.push({
				name: entry.name,
				path,
				relativePath,
				isAudio: isAudioEntry(entry),
				isDirectory,
				depth,
				sizeBytes: isDirectory ? 0 : sizeOf(path),
			});
		}
	}
	return entries;
}

/** Of the audio files right in a folder. */
export function listAudioNames(folder: string): string[] {
	return entriesOf(folder)
		.filter(isAudioEntry)
		.map(({ name }) => name);
}

function isAudioEntry(entry: Dirent): boolean {
	return !entry.isDirectory() && isAudioFile(entry.name) && !isMacCompanion(entry.name);
}

function entriesOf(folder: string): Dirent[] {
	try {
		return readdirSync(folder, { withFileTypes: true });
	} catch {
		return [];
	}
}

/** "._Drums.wav": what macOS leaves beside a file on foreign disks. It holds no audio. */
function isMacCompanion(name: string): boolean {
	return name.startsWith("._");
}
